import type { SourceTime } from '#contracts/base/time-axes';
import { readBytes } from './read-bytes';

const BOX_HEAD_BYTES = 8;
const LONG_BOX_HEAD_BYTES = 16;

const readType = (data: DataView, position: number): string =>
  String.fromCharCode(...[0, 1, 2, 3].map((index) => data.getUint8(position + index)));

/**
 * Reads the box with the list of tracks, which may be before or after the media data. Null in containers other than MP4
 * and MOV.
 */
async function readMovieBox(url: string): Promise<DataView | null> {
  for (let position = 0; ; ) {
    const { data: head, fileBytes } = await readBytes(url, position, LONG_BOX_HEAD_BYTES);
    const isLong = head.getUint32(0) === 1;
    const length = isLong ? Number(head.getBigUint64(8)) : head.getUint32(0);
    const headBytes = isLong ? LONG_BOX_HEAD_BYTES : BOX_HEAD_BYTES;
    if (length < headBytes) return null;
    if (readType(head, 4) === 'moov') return (await readBytes(url, position + headBytes, length - headBytes)).data;
    position += length;
    if (!(position + LONG_BOX_HEAD_BYTES <= fileBytes)) return null;
  }
}

function findBoxes(data: DataView, type: string): DataView[] {
  const found: DataView[] = [];
  for (let position = 0; position + BOX_HEAD_BYTES <= data.byteLength; ) {
    const length = data.getUint32(position);
    if (length < BOX_HEAD_BYTES) break;
    const contentStart = data.byteOffset + position + BOX_HEAD_BYTES;
    if (readType(data, position + 4) === type)
      found.push(new DataView(data.buffer, contentStart, length - BOX_HEAD_BYTES));
    position += length;
  }
  return found;
}

const findBox = (data: DataView | undefined, [type, ...inside]: readonly string[]): DataView | undefined =>
  data && type ? findBox(findBoxes(data, type)[0], inside) : data;

/** A part of a video file that is played. Its edit list can leave out other parts. */
interface PlayedStretch {
  start: SourceTime;
  end: SourceTime;
  /** Difference in seconds between a time in the played video and in the file. */
  shiftSeconds: number;
}

const WHOLE_FILE: readonly PlayedStretch[] = [{ start: 0, end: Infinity, shiftSeconds: 0 }];

function readEdits(list: DataView, timescale: number, mediaTimescale: number) {
  const isLong = list.getUint8(0) === 1;
  const [timeBytes, entryBytes] = isLong ? [8, 20] : [4, 12];
  return Array.from({ length: list.getUint32(4) }, (_, index) => {
    const start = 8 + index * entryBytes;
    const mediaTime = isLong ? Number(list.getBigInt64(start + timeBytes)) : list.getInt32(start + timeBytes);
    return {
      seconds: (isLong ? Number(list.getBigUint64(start)) : list.getUint32(start)) / timescale,
      mediaStart: mediaTime < 0 ? null : mediaTime / mediaTimescale,
      rate: list.getInt32(start + 2 * timeBytes) / 0x10000,
    };
  });
}

const readTimescale = (header: DataView): number => header.getUint32(header.getUint8(0) === 1 ? 20 : 12);

/**
 * Reads the edit list of an MP4 or MOV, which says which parts play. Lossless cutting tools leave removed parts in the
 * file. Returns null for a list that changes the speed.
 */
export async function readPlayedStretches(url: string): Promise<readonly PlayedStretch[] | null> {
  const movie = await readMovieBox(url);
  const header = movie && findBox(movie, ['mvhd']);
  const track =
    movie &&
    findBoxes(movie, 'trak').find((each) => {
      const handler = findBox(each, ['mdia', 'hdlr']);
      return handler && readType(handler, 8) === 'vide';
    });
  const [list, mediaHeader] = track ? [findBox(track, ['edts', 'elst']), findBox(track, ['mdia', 'mdhd'])] : [];
  if (!header || !list || !mediaHeader) return WHOLE_FILE;

  const stretches: PlayedStretch[] = [];
  let time = 0;
  let firstMediaStart: number | null = null;
  for (const { seconds, mediaStart, rate } of readEdits(list, readTimescale(header), readTimescale(mediaHeader))) {
    if (mediaStart !== null) {
      if (rate !== 1) return null;
      firstMediaStart ??= mediaStart - time;
      // Plays the rest of the file if there is no duration, as in fragmented files.
      const end = seconds > 0 ? time + seconds : Infinity;
      stretches.push({ start: time, end, shiftSeconds: mediaStart - firstMediaStart - time });
    }
    time += seconds;
  }
  return stretches.length > 0 ? stretches : WHOLE_FILE;
}
