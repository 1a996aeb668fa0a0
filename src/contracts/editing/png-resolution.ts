/** Value of a PNG's pHYs chunk for one pixel per point. macOS stores a screenshot's pixel density there. */
const PIXELS_PER_METRE_AT_ONE_PER_POINT = 72 / 0.0254;
const SIGNATURE_LENGTH = 8;
/** Offset after the PNG signature and the first chunk. */
const HEADER_END = 33;
/** Bytes that surround a chunk's data: its length, type and checksum. */
const CHUNK_FRAME_LENGTH = 12;
const PHYS_DATA_LENGTH = 9;

const codeOf = (type: string) => [...type].reduce((code, letter) => code * 256 + letter.charCodeAt(0), 0);
const [PHYS, IDAT] = [codeOf('pHYs'), codeOf('IDAT')];

/** Reads the pixel density from the start of a PNG, in pixels per point. Null if the file has none. */
export function readPixelsPerPoint({ buffer, byteOffset, byteLength }: Uint8Array): number | null {
  const view = new DataView(buffer, byteOffset, byteLength);
  let at = SIGNATURE_LENGTH;
  while (at + CHUNK_FRAME_LENGTH + PHYS_DATA_LENGTH <= byteLength) {
    const type = view.getUint32(at + 4);
    if (type === IDAT) return null;
    if (type === PHYS) {
      const pixelsPerPoint = Math.round((100 * view.getUint32(at + 8)) / PIXELS_PER_METRE_AT_ONE_PER_POINT) / 100;
      // Ignores values below 1, which some programs write although they have no meaning. No display has less than one
      // pixel per point.
      return pixelsPerPoint >= 1 ? pixelsPerPoint : null;
    }
    at += CHUNK_FRAME_LENGTH + view.getUint32(at);
  }
  return null;
}

function checksumOf(bytes: Uint8Array): number {
  let crc = ~0;
  for (const byte of bytes) {
    crc ^= byte;
    for (let bit = 0; bit < 8; bit++) crc = (crc >>> 1) ^ (crc & 1 ? 0xedb88320 : 0);
  }
  return ~crc >>> 0;
}

/** Adds the pixel density to a PNG that has none. */
export function addPixelsPerPoint(png: Uint8Array, pixelsPerPoint: number): Uint8Array<ArrayBuffer> {
  const chunk = new Uint8Array(CHUNK_FRAME_LENGTH + PHYS_DATA_LENGTH);
  const view = new DataView(chunk.buffer);
  const pixelsPerMetre = Math.round(pixelsPerPoint * PIXELS_PER_METRE_AT_ONE_PER_POINT);
  view.setUint32(0, PHYS_DATA_LENGTH);
  view.setUint32(4, PHYS);
  view.setUint32(8, pixelsPerMetre);
  view.setUint32(12, pixelsPerMetre);
  view.setUint8(16, 1);
  view.setUint32(17, checksumOf(chunk.subarray(4, 17)));

  const resolved = new Uint8Array(png.length + chunk.length);
  resolved.set(png.subarray(0, HEADER_END));
  resolved.set(chunk, HEADER_END);
  resolved.set(png.subarray(HEADER_END), HEADER_END + chunk.length);
  return resolved;
}
