import type { InputVideoTrack } from 'mediabunny';
import type { PictureTimes } from '#contracts/capture/recording';
import { firstIndexWhere } from '#render-model/base/search';

/** A page tells of pictures of its first seconds. A busy machine's encoder takes some of them to start. */
const FIRST_SECONDS = 15;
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

/** Of the best fit: pictures that only the recorder or only the page has got make a difference, but a small one. */
const GOOD_FIT = 0.75;
/** A picture that is on its way when the recorder starts is in the video, too. A busy machine takes long to deliver it. */
const LONGEST_DELIVERY_MS = 250;
/** An even rhythm fits starts before the recorder's as well, with a picture more or less. That proves nothing. */
const ALIKE = 0.9;

/**
 * When a video began, from the times of its pictures and the moments at which pictures were taken. The rhythm of a camera
 * is never quite even, so that both fit together in one way only. If it is, the video begins as soon as it can.
 */
export function findVideoStart(videoTimes: readonly number[], { startedAtEpochMs, takenAtEpochMs }: PictureTimes) {
  // The page begins to watch after the recorder, which therefore has the first picture seen or an earlier one.
  const [first = startedAtEpochMs] = takenAtEpochMs;
  const last = takenAtEpochMs.at(-1) ?? startedAtEpochMs;
  const earliest = Math.min(startedAtEpochMs, first) - LONGEST_DELIVERY_MS;
  const possible = takenAtEpochMs
    .flatMap((moment) => videoTimes.map((time) => Math.round(4 * (moment - time)) / 4))
    .filter((start) => start >= earliest && start <= first + SAME_PICTURE_MS);
  const starts = [...new Set(possible)].sort((one, other) => one - other);

  // A busy machine leaves thousands of starts to try, and the whole application waits meanwhile.
  const moments = takenAtEpochMs.toSorted((one, other) => one - other);
  const isSeen = (moment: number) => {
    const next = moments[firstIndexWhere(moments, (one) => one > moment - SAME_PICTURE_MS)];
    return next !== undefined && next < moment + SAME_PICTURE_MS;
  };
  const fits = starts.map((start) => {
    const watched = videoTimes.map((time) => start + time).filter((moment) => moment > first - 1 && moment < last + 1);
    const seen = watched.filter(isSeen).length;
    return { start, seen, share: seen / watched.length };
  });

  const earlier = fits.filter(({ start }) => start < startedAtEpochMs);
  const later = fits.filter(({ start }) => start >= startedAtEpochMs);
  const mostSeen = Math.max(0, ...earlier.map(({ seen }) => seen));
  if (!later.some(({ seen }) => seen >= ALIKE * mostSeen)) {
    return earlier.findLast(({ seen }) => seen === mostSeen)?.start ?? startedAtEpochMs;
  }
  const bestShare = Math.max(...later.map(({ share }) => share));
  return later.find(({ share }) => share > GOOD_FIT * bestShare)?.start ?? startedAtEpochMs;
}

/** When the first picture of a page's recording was taken, in milliseconds since the Unix epoch. */
export const readVideoStart = async (filePath: string, pictureTimes: PictureTimes): Promise<number> =>
  findVideoStart(await readFirstPictures(filePath), pictureTimes);
