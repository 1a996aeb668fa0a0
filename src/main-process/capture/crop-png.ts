import { ResizeFit, Transformer } from '@napi-rs/image';
import type { Rectangle, Size } from '#contracts/geometry';

const SIGNATURE_LENGTH = 8;
/** A chunk's length, name and check sum. */
const CHUNK_FRAME_LENGTH = 12;
/** The header chunk comes first and always has this length. */
const HEADER_CHUNK_LENGTH = CHUNK_FRAME_LENGTH + 13;
const colourChunks = new Set(['cICP', 'iCCP', 'sRGB', 'gAMA', 'cHRM']);

/** What tells which colours the pixels stand for. The profile of a display is in every screenshot. */
function readColourChunks(png: Buffer): Buffer[] {
  const chunks: Buffer[] = [];
  for (let start = SIGNATURE_LENGTH; start + CHUNK_FRAME_LENGTH <= png.length; ) {
    const end = start + CHUNK_FRAME_LENGTH + png.readUInt32BE(start);
    const name = png.toString('latin1', start + 4, start + 8);
    if (name === 'IDAT') break;
    if (colourChunks.has(name)) chunks.push(png.subarray(start, end));
    start = end;
  }
  return chunks;
}

/**
 * Cuts a part out of a PNG, scaled to a size if one is given. The pixels keep their colours. All the work is done
 * beside the event loop.
 */
export async function cropPng(png: Buffer, { x, y, width, height }: Rectangle, size?: Size): Promise<Buffer> {
  const part = new Transformer(png).crop(x, y, width, height);
  // One transformer would scale first and then crop. The format between the two is not compressed.
  const cropped = await (size
    ? new Transformer(await part.tiff()).fastResize({ ...size, fit: ResizeFit.Fill }).png()
    : part.png());
  const headerEnd = SIGNATURE_LENGTH + HEADER_CHUNK_LENGTH;
  return Buffer.concat([cropped.subarray(0, headerEnd), ...readColourChunks(png), cropped.subarray(headerEnd)]);
}
