/** The end of a PNG holds the checksum of all its pixels, and that of its last chunk. */
export const PNG_FINGERPRINT_TAIL_BYTES = 32;

/** Tells one PNG from another without reading all of it. `ending` is the whole file, or at least its tail. */
export const fingerprintPng = (ending: Uint8Array, byteLength = ending.byteLength): string =>
  `${byteLength}:${ending.subarray(-PNG_FINGERPRINT_TAIL_BYTES).join('.')}`;
