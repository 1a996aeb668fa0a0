import { open, readFile } from 'node:fs/promises';
import type { Size } from '#contracts/base/geometry';
import { fingerprintPng, PNG_FINGERPRINT_TAIL_BYTES } from '#contracts/editing/png-fingerprint';
import { readPixelsPerPoint } from '#contracts/editing/png-resolution';
import { loadSharp } from './load-sharp';

const PNG_SIGNATURE = Buffer.from('89504e470d0a1a0a', 'hex');
/** The signature, and the first chunk as far as the height. */
const HEADER_LENGTH = 24;
/** Only the display's colour profile, a few kilobytes, comes before the resolution. */
const RESOLUTION_WITHIN_BYTES = 65_536;

export const hasPngSignature = (bytes: Uint8Array): boolean =>
  PNG_SIGNATURE.equals(bytes.subarray(0, PNG_SIGNATURE.length));

/** The size in pixels, read from the start of a file; null for anything that is no PNG. */
export function readPngDimensions(bytes: Buffer): Size | null {
  const isPng = bytes.length >= HEADER_LENGTH && hasPngSignature(bytes) && bytes.toString('latin1', 12, 16) === 'IHDR';
  if (!isPng) return null;
  const [width, height] = [bytes.readUInt32BE(16), bytes.readUInt32BE(20)];
  return width > 0 && height > 0 ? { width, height } : null;
}

/** No bytes for a file that can't be read. */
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

/** The same without reading the rest of the file. Never fails. */
export const probePngDimensions = async (pngPath: string): Promise<Size | null> =>
  readPngDimensions(await readStart(pngPath, HEADER_LENGTH));

/** Pixels for each point of the screen; null for a file that doesn't tell. Never fails. */
export const probePixelsPerPoint = async (pngPath: string): Promise<number | null> =>
  readPixelsPerPoint(await readStart(pngPath, RESOLUTION_WITHIN_BYTES));

/** Null for a file that can't be read. */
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

/** The bytes of a file that begins as a PNG does. An error begins with the label. */
export async function readPngFile(filePath: string, label: string): Promise<Buffer> {
  const bytes = await readFile(filePath);
  if (bytes.length <= PNG_SIGNATURE.length) throw new Error(`${label} is empty.`);
  if (!hasPngSignature(bytes)) throw new Error(`${label} is not a PNG image.`);
  return bytes;
}

/** Fails unless the whole picture can be decoded. That happens beside the event loop, which also follows the mouse. */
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
