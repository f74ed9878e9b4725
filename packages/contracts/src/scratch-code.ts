/** The longest scratch code, in UTF-16 units. */
export const SCRATCH_CODE_CHAR_CAP = 20_000;
