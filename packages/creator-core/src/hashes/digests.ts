/**
 * SHA-1 and SHA-256 of a text's UTF-8 bytes, as lower-case hexadecimal.
 * In plain code, since the window has no digest that answers at once.
 */

const encoder = new TextEncoder();

/**
 * The callback adds to h0 to h4 in the enclosing scope, so each block starts from what the block
 * before it left. The words are signed 32-bit numbers until hex makes them unsigned.
 */
export function sha1Hex(text: string): string {
  const w = new Int32Array(80);
  let h0 = 0x67452301;
  let h1 = 0xefcdab89 | 0;
  let h2 = 0x98badcfe | 0;
  let h3 = 0x10325476;
  let h4 = 0xc3d2e1f0 | 0;
  forEachBlock(text, (view, offset) => {
    // DataView reads big-endian by default, as SHA-1 needs. The array is reused for each block,
    // but every later word is built from earlier ones, so leftovers are overwritten before they
    // are read.
    for (let t = 0; t < 16; t++) w[t] = view.getInt32(offset + t * 4);
    for (let t = 16; t < 80; t++) {
      const mixed = w[t - 3]! ^ w[t - 8]! ^ w[t - 14]! ^ w[t - 16]!;
      w[t] = (mixed << 1) | (mixed >>> 31);
    }
    let a = h0;
    let b = h1;
    let c = h2;
    let d = h3;
    let e = h4;
    for (let t = 0; t < 80; t++) {
      const f =
        t < 20
          ? ((b & c) | (~b & d)) + 0x5a827999
          : t < 40
            ? (b ^ c ^ d) + 0x6ed9eba1
            : t < 60
              ? ((b & c) | (b & d) | (c & d)) + 0x8f1bbcdc
              : (b ^ c ^ d) + 0xca62c1d6;
      // This must come before e to a move along, since it reads their old values. The sum stays
      // far below 2^53, so it is exact and one cut to 32 bits at the end is enough.
      const next = (((a << 5) | (a >>> 27)) + f + e + w[t]!) | 0;
      e = d;
      d = c;
      c = (b << 30) | (b >>> 2);
      b = a;
      a = next;
    }
    h0 = (h0 + a) | 0;
    h1 = (h1 + b) | 0;
    h2 = (h2 + c) | 0;
    h3 = (h3 + d) | 0;
    h4 = (h4 + e) | 0;
  });
  return hex([h0, h1, h2, h3, h4]);
}

export function sha256Hex(text: string): string {
  const w = new Int32Array(64);
  // A copy, since the blocks add to it in place and the next call needs the start values
  // unchanged.
  const state = Int32Array.from(SHA256_START);
  forEachBlock(text, (view, offset) => {
    for (let t = 0; t < 16; t++) w[t] = view.getInt32(offset + t * 4);
    for (let t = 16; t < 64; t++) {
      const x = w[t - 15]!;
      const y = w[t - 2]!;
      const s0 = ((x >>> 7) | (x << 25)) ^ ((x >>> 18) | (x << 14)) ^ (x >>> 3);
      const s1 = ((y >>> 17) | (y << 15)) ^ ((y >>> 19) | (y << 13)) ^ (y >>> 10);
      w[t] = (w[t - 16]! + s0 + w[t - 7]! + s1) | 0;
    }
    let a = state[0]!;
    let b = state[1]!;
    let c = state[2]!;
    let d = state[3]!;
    let e = state[4]!;
    let f = state[5]!;
    let g = state[6]!;
    let h = state[7]!;
    for (let t = 0; t < 64; t++) {
      const s1 = ((e >>> 6) | (e << 26)) ^ ((e >>> 11) | (e << 21)) ^ ((e >>> 25) | (e << 7));
      const t1 = (h + s1 + ((e & f) ^ (~e & g)) + SHA256_ROUNDS[t]! + w[t]!) | 0;
      const s0 = ((a >>> 2) | (a << 30)) ^ ((a >>> 13) | (a << 19)) ^ ((a >>> 22) | (a << 10));
      const t2 = (s0 + ((a & b) ^ (a & c) ^ (b & c))) | 0;
      h = g;
      g = f;
      f = e;
      e = (d + t1) | 0;
      d = c;
      c = b;
      b = a;
      a = (t1 + t2) | 0;
    }
    // Storing into an Int32Array wraps to 32 bits, so these sums need no `| 0`.
    state[0]! += a;
    state[1]! += b;
    state[2]! += c;
    state[3]! += d;
    state[4]! += e;
    state[5]! += f;
    state[6]! += g;
    state[7]! += h;
  });
  return hex(state);
}

/**
 * Visits the text's bytes in blocks of 64. The last block or two also hold a one bit and the length,
 * as both digests want it.
 */
function forEachBlock(text: string, visit: (view: DataView, offset: number) => void): void {
  const bytes = encoder.encode(text);
  const whole = bytes.length - (bytes.length % 64);
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  for (let offset = 0; offset < whole; offset += 64) visit(view, offset);

  const rest = bytes.length - whole;
  // The one bit's byte and the length take nine bytes: 55 left-over bytes just fit into 64, while
  // 56 need a second block.
  const last = new Uint8Array(rest < 56 ? 64 : 128);
  last.set(bytes.subarray(whole));
  last[rest] = 0x80;
  const lastView = new DataView(last.buffer);
  // The length is in bits, as two words. Bytes divided by 2^29 give the upper one; setUint32 wraps
  // the lower one, even if the shift made it negative. For "abc" they are 0 and 24.
  lastView.setUint32(last.length - 8, Math.floor(bytes.length / 0x20000000));
  lastView.setUint32(last.length - 4, bytes.length << 3);
  for (let offset = 0; offset < last.length; offset += 64) visit(lastView, offset);
}

function hex(words: Iterable<number>): string {
  let text = "";
  // Without `>>> 0` a word with its top bit set would print a minus sign: -1 becomes ffffffff, and
  // 10 becomes 0000000a.
  for (const word of words) text += (word >>> 0).toString(16).padStart(8, "0");
  return text;
}

const PRIMES: number[] = [];
for (let n = 2; PRIMES.length < 64; n++) {
  if (PRIMES.every((prime) => n % prime !== 0)) PRIMES.push(n);
}

/** The standard defines its constants as the first 32 bits of the primes' roots' fractions. */
function fractionBits(root: number): number {
  // For 2 the root is 1.41421356…, and its fraction times 2^32 is cut to 0x6a09e667.
  return ((root - Math.floor(root)) * 0x100000000) | 0;
}

const SHA256_START = PRIMES.slice(0, 8).map((prime) => fractionBits(Math.sqrt(prime)));
const SHA256_ROUNDS = Int32Array.from(PRIMES, (prime) => fractionBits(Math.cbrt(prime)));
