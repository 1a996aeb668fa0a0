import { open, readFile } from 'node:fs/promises';
import type { Size } from '#contracts/base/geometry';
import { fingerprintPng, PNG_FINGERPRINT_TAIL_BYTES } from '#contracts/editing/png-fingerprint';
import { readPixelsPerPoint } from '#contracts/editing/png-resolution';
import { loadSharp } from './load-sharp';

const PNG_SIGNATURE = Buffer.from('89504e470d0a1a0a', 'hex');
/** Number of bytes up to the picture's height, in the first chunk after the signature. */
const HEADER_LENGTH = 24;
/** Number of bytes that always include the resolution, which only the colour profile of a few kilobytes precedes. */
const RESOLUTION_WITHIN_BYTES = 65_536;

export const hasPngSignature = (bytes: Uint8Array): boolean =>
  PNG_SIGNATURE.equals(bytes.subarray(0, PNG_SIGNATURE.length));

/** Returns a picture's size in pixels from the start of its file, or null if it isn't a PNG. */
export function readPngDimensions(bytes: Buffer): Size | null {
  const isPng = bytes.length >= HEADER_LENGTH && hasPngSignature(bytes) && bytes.toString('latin1', 12, 16) === 'IHDR';
  if (!isPng) return null;
  const [width, height] = [bytes.readUInt32BE(16), bytes.readUInt32BE(20)];
  return width > 0 && height > 0 ? { width, height } : null;
}

/** Returns the first bytes of a file, or an empty buffer if it can't be read. */
async function readStart(filePath: string, length: number): Promise<Buffer> {
  const file = await open(filePath).catch(() => null);
  try {
    const { buffer, bytesRead } = await file!.read(Buffer.alloc(length), 0, length, 0);
    return buffer.subarray(0, bytesRead);
  } catch {
    return Buffer.alloc(0);
  } finally {
    await file?.close();
  }
}

/** Returns a PNG file's size in pixels without reading the whole file, or null if that fails. */
export const probePngDimensions = async (pngPath: string): Promise<Size | null> =>
  readPngDimensions(await readStart(pngPath, HEADER_LENGTH));

/** Returns a picture's number of pixels per screen point, or null if unknown. Never rejects. */
export const probePixelsPerPoint = async (pngPath: string): Promise<number | null> =>
  readPixelsPerPoint(await readStart(pngPath, RESOLUTION_WITHIN_BYTES));

/** Returns the fingerprint by which an editor recognises a PNG, or null if the file can't be read. */
export async function probePngFingerprint(pngPath: string): Promise<string | null> {
  const file = await open(pngPath).catch(() => null);
  try {
    const { size } = await file!.stat();
    const tail = Buffer.alloc(Math.min(size, PNG_FINGERPRINT_TAIL_BYTES));
    await file!.read(tail, 0, tail.length, size - tail.length);
    return fingerprintPng(tail, size);
  } catch {
    return null;
  } finally {
    await file?.close();
  }
}

/** Reads a PNG file and checks its signature. Error messages begin with the label. */
export async function readPngFile(filePath: string, label: string): Promise<Buffer> {
  const bytes = await readFile(filePath);
  if (bytes.length <= PNG_SIGNATURE.length) throw new Error(`${label} is empty.`);
  if (!hasPngSignature(bytes)) throw new Error(`${label} is not a PNG image.`);
  return bytes;
}

/**
 * Throws unless the whole picture can be decoded. Decoding runs outside the event loop, which must stay responsive to
 * the mouse.
 */
export async function assertPngDecodes(bytes: Buffer, label: string): Promise<void> {
  const sharp = await loadSharp();
  try {
    await sharp(bytes).resize(1, 1).raw().toBuffer();
  } catch (error) {
    throw new Error(`${label} could not be decoded.`, { cause: error });
  }
}

export async function assertReadablePngFile(filePath: string, label: string): Promise<void> {
  await assertPngDecodes(await readPngFile(filePath, label), label);
}
