import { readBytes } from './read-bytes';

const HEADER_ID = 0x1a45dfa3;
const SEGMENT_ID = 0x18538067;
const ID_BYTES = 4;
const MAX_SIZE_BYTES = 8;
/** Number of bytes to read: enough for the file's header and the start of the segment element. */
const START_BYTES = 256;

/** Returns where a Matroska element ends, or infinity if the element doesn't state its size. */
function findEnd(data: DataView, position: number): number {
  const first = data.getUint8(position + ID_BYTES);
  // Number of bytes in which the element states its size. The leading zeros of the first byte tell it.
  const sizeBytes = Math.clz32(first) - 23;
  let size = first & (0xff >> sizeBytes);
  for (let index = 1; index < sizeBytes; index++) size = size * 256 + data.getUint8(position + ID_BYTES + index);
  const isUnknown = size >= 2 ** (7 * sizeBytes) - 1;
  return isUnknown ? Number.POSITIVE_INFINITY : position + ID_BYTES + sizeBytes + size;
}

/**
 * Whether a file is an MKV or WebM with everything that its segment element announces. False if the element doesn't
 * state its size, as in recordings of a browser.
 */
export async function isCompleteMatroska(url: string): Promise<boolean> {
  const { data, fileBytes } = await readBytes(url, 0, START_BYTES);
  if (data.getUint32(0) !== HEADER_ID) return false;
  const segment = findEnd(data, 0);
  if (segment + ID_BYTES + MAX_SIZE_BYTES > data.byteLength) return false;
  return data.getUint32(segment) === SEGMENT_ID && findEnd(data, segment) <= fileBytes;
}
