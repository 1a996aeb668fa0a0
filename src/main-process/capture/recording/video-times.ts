import type { PictureTimes } from '#contracts/capture/recording';
import { firstIndexWhere } from '#render-model/base/search';
import { loadMediabunny, readVideoTrack } from '../../read-video';

/** Seconds of the recorded video whose frame times are compared with those that the page has seen. */
const FIRST_SECONDS = 15;
/** Largest difference between two times of the same frame. Two different frames are almost always further apart. */
const SAME_PICTURE_MS = 0.5;

/** Returns the duration of a video according to its timestamps. */
export const readVideoSeconds = (filePath: string): Promise<number> =>
  readVideoTrack(filePath, (track) => track.computeDuration());

/** Returns the times of the first frames in milliseconds. */
const readFirstPictures = (filePath: string): Promise<number[]> =>
  readVideoTrack(filePath, async (track) => {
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
 * Fraction of the best match that another possible start time of the video must reach. Frames that only the recorder or
 * only the page has received reduce a match slightly.
 */
const GOOD_FIT = 0.75;
/**
 * Longest delivery time of a frame on a busy machine. Frames captured shortly before the recorder's start are in the
 * video, too.
 */
const LONGEST_DELIVERY_MS = 250;
/**
 * Fraction of the best match before the recorder's start that a later start time of the video must reach to be
 * preferred.
 */
const ALIKE = 0.9;

/**
 * Calculates when a video began, by matching the times of its frames with the times at which a page saw frames. A
 * camera's frame rate is slightly irregular, so usually only one start time matches. At a perfectly regular rate, the
 * earliest possible start is used.
 */
export function findVideoStart(videoTimes: readonly number[], { startedAtEpochMs, takenAtEpochMs }: PictureTimes) {
  // Limits the possible start times. The page starts watching after the recorder, so the video's first frame is the
  // first one that the page has seen, or an earlier one.
  const [first = startedAtEpochMs] = takenAtEpochMs;
  const last = takenAtEpochMs.at(-1) ?? startedAtEpochMs;
  const earliest = Math.min(startedAtEpochMs, first) - LONGEST_DELIVERY_MS;
  const possible = takenAtEpochMs
    .flatMap((moment) => videoTimes.map((time) => Math.round(4 * (moment - time)) / 4))
    .filter((start) => start >= earliest && start <= first + SAME_PICTURE_MS);
  const starts = [...new Set(possible)].sort((one, other) => one - other);

  // Sorts the times for a binary search: there may be thousands of start times to try, and the main process is blocked
  // until the end.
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

/** Returns when the first frame of a page's recording was captured, in milliseconds since the Unix epoch. */
export const readVideoStart = async (filePath: string, pictureTimes: PictureTimes): Promise<number> =>
  findVideoStart(await readFirstPictures(filePath), pictureTimes);
