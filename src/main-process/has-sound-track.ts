import { open } from 'node:fs/promises';

const LONG_BOX_HEAD_BYTES = 16;
/** Start of the box that marks a sound track, in MP4 and QuickTime files. */
const SOUND_HANDLERS = ['hdlr\0\0\0\0\0\0\0\0soun', 'hdlr\0\0\0\0mhlrsoun'];

/**
 * First bytes of WebM and MKV files. Their tracks are listed before the video data, each with the name of its codec.
 */
const MATROSKA_SIGNATURE = '1a45dfa3';
const MATROSKA_SOUND_CODEC = /A_(AAC|AC3|EAC3|FLAC|MPEG|OPUS|PCM|VORBIS)/;
const MATROSKA_HEAD_BYTES = 64 * 1024;

/**
 * Whether a video file has sound. In MP4 and QuickTime files, the "moov" box lists the tracks, either before or after
 * the video data.
 */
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
