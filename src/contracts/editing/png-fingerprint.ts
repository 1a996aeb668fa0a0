/** Length of a PNG's end that contains the checksum of all pixels and that of the last chunk. */
export const PNG_FINGERPRINT_TAIL_BYTES = 32;

/** Identifies a PNG without reading all of it. `ending` is the whole file, or at least its last bytes. */
export const fingerprintPng = (ending: Uint8Array, byteLength = ending.byteLength): string =>
  `${byteLength}:${ending.subarray(-PNG_FINGERPRINT_TAIL_BYTES).join('.')}`;
