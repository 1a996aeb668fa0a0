import type { InputVideoTrack } from 'mediabunny';
import type { PictureTimes } from '#contracts/capture/recording';

/** A page tells of pictures of its first seconds. */
const FIRST_SECONDS = 5;
/** Two times of one picture differ by less, those of two pictures hardly ever. */
const SAME_PICTURE_MS = 0.5;

/** Loaded for the first recording that needs it: the application starts sooner without. */
const loadMediabunny = () => import('mediabunny');

async function withPictures<Result>(
  filePath: string,
  read: (track: InputVideoTrack) => Promise<Result>,
): Promise<Result> {
  const { ALL_FORMATS, FilePathSource, Input } = await loadMediabunny();
  const input = new Input({ source: new FilePathSource(filePath), formats: ALL_FORMATS });
  try {
    const track = await input.getPrimaryVideoTrack();
    if (!track) throw new Error(`"${filePath}" has no pictures.`);
    return await read(track);
  } finally {
    input.dispose();
  }
}

/** The length of a video by its own time stamps. */
export const readVideoSeconds = (filePath: string): Promise<number> =>
  withPictures(filePath, (track) => track.computeDuration());

/** Milliseconds into the video. */
const readFirstPictures = (filePath: string): Promise<number[]> =>
  withPictures(filePath, async (track) => {
    const { EncodedPacketSink } = await loadMediabunny();
    const packets = new EncodedPacketSink(track).packets(undefined, undefined, { metadataOnly: true });
    const times: number[] = [];
    for await (const { timestamp } of packets) {
      if (timestamp > FIRST_SECONDS) break;
      times.push(timestamp * 1000);
    }
    return times;
  });

/**
 * When a video began, from the times of its pictures and the moments at which pictures were taken. The rhythm of a camera
 * is never quite even, so that both fit together in one way only. If it is, the video begins as soon as it can.
 */
export function findVideoStart(videoTimes: readonly number[], { startedAtEpochMs, takenAtEpochMs }: PictureTimes) {
  const isInVideo = (time: number) => videoTimes.some((one) => Math.abs(one - time) < SAME_PICTURE_MS);
  const starts = takenAtEpochMs
    .flatMap((moment) => videoTimes.map((time) => moment - time))
    .filter((start) => start >= startedAtEpochMs)
    .sort((one, other) => one - other);
  let best = { start: startedAtEpochMs, count: 0 };
  for (const start of starts) {
    const count = takenAtEpochMs.filter((moment) => isInVideo(moment - start)).length;
    if (count > best.count) best = { start, count };
  }
  return best.start;
}

/** When the first picture of a page's recording was taken, in milliseconds since the Unix epoch. */
export const readVideoStart = async (filePath: string, pictureTimes: PictureTimes): Promise<number> =>
  findVideoStart(await readFirstPictures(filePath), pictureTimes);
