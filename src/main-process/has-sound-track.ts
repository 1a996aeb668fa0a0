import { open } from 'node:fs/promises';

const LONG_BOX_HEAD_BYTES = 16;
/** The box that tells a track's kind, as MP4 and QuickTime files have it. */
const SOUND_HANDLERS = ['hdlr\0\0\0\0\0\0\0\0soun', 'hdlr\0\0\0\0mhlrsoun'];

/** WebM and MKV files list their tracks before the pictures, each with the name of its codec. */
const MATROSKA_SIGNATURE = '1a45dfa3';
const MATROSKA_SOUND_CODEC = /A_(AAC|AC3|EAC3|FLAC|MPEG|OPUS|PCM|VORBIS)/;
const MATROSKA_HEAD_BYTES = 64 * 1024;

/** Whether a video file has sound. In MP4 and QuickTime files, the tracks are listed in the "moov" box, before or after the pictures. */
export async function hasSoundTrack(filePath: string): Promise<boolean> {
  const file = await open(filePath);
  try {
    const { size: fileBytes } = await file.stat();
    const { buffer: start } = await file.read({ buffer: Buffer.alloc(MATROSKA_HEAD_BYTES), position: 0 });
    if (start.toString('hex', 0, 4) === MATROSKA_SIGNATURE) return MATROSKA_SOUND_CODEC.test(start.toString('latin1'));
    for (let position = 0; position < fileBytes; ) {
      const { buffer: head } = await file.read({ buffer: Buffer.alloc(LONG_BOX_HEAD_BYTES), position });
      const boxBytes = head.readUInt32BE(0) === 1 ? Number(head.readBigUInt64BE(8)) : head.readUInt32BE(0);
      if (boxBytes < 8 || position + boxBytes > fileBytes) return false;
      if (head.toString('latin1', 4, 8) === 'moov') {
        const { buffer: tracks } = await file.read({ buffer: Buffer.alloc(boxBytes), position });
        return SOUND_HANDLERS.some((handler) => tracks.includes(handler));
      }
      position += boxBytes;
    }
    return false;
  } finally {
    await file.close();
  }
}
