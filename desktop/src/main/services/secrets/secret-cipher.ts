/** Turns a text into the bytes that are stored. Both ways either succeed or throw. */
export interface SecretCipher {
  readonly kind: "safe-storage" | "file-key";
  encrypt(text: string): Promise<Uint8Array>;
  /** `shouldReEncrypt` asks the caller to encrypt the text again and to store the new bytes. */
  decrypt(bytes: Uint8Array): Promise<{ text: string; shouldReEncrypt: boolean }>;
  /** What the user should know about this storage's weakness. */
  warning(): Promise<string | null>;
}
