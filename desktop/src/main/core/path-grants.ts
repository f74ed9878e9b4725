/** Paths that the user picked or dropped a moment ago: each may be read once. */
export interface PathGrants {
  grant(path: string): void;
  /** True for a live grant, which is then used up. */
  consume(path: string): boolean;
  has(path: string): boolean;
}
