import type { SourceTime, VideoTime } from '#contracts/base/time-axes';
import { findFrameBefore, findFrameNear } from '#export-engine/decode/frame-times';
import { getSegmentSourceIndex } from '#render-model/timeline/segment-sources';
import type { PreviewInputs } from '../preview-inputs';
import { getSourceTime, getVideoTarget, INTO_FRAME_SECONDS, locateTime } from './preview-position';

/** Pictures that last longer show a screen that stood still, so their start is ignored. */
const LONGEST_PICTURE_US = 100_000;
const ROUNDING_ERROR_SECONDS = 0.000002;

/**
 * Returns the start of the picture that the preview shows at a time of a video. Null for a screen that stands still.
 * @param sourceFramesUs the times at which the frames of the video begin.
 * @param playedFramesUs those of the file that the preview plays, which may be a lighter copy. Its frames begin at other
 * times.
 */
export function findPictureStart(
  time: SourceTime,
  sourceFramesUs: readonly number[],
  playedFramesUs: readonly number[],
): SourceTime | null {
  const timeUs = (time + INTO_FRAME_SECONDS) * 1e6;
  const playedUs = playedFramesUs[findFrameBefore(playedFramesUs, timeUs)];
  if (playedUs === undefined || sourceFramesUs.length === 0) return null;
  const startUs = findFrameNear(sourceFramesUs, playedUs);
  if (timeUs - startUs >= LONGEST_PICTURE_US) return null;
  // Times are rounded to microseconds. Half a microsecond later, the frame has certainly begun.
  const start = (startUs + 0.5) / 1e6;
  return Math.abs(time - start) < ROUNDING_ERROR_SECONDS ? time : start;
}

/** Finds the starts of pictures, for which it reads the frame times of the videos in the background. */
export function createPictureStarts(getInputs: () => PreviewInputs) {
  /** Frame times in microseconds. Empty until they have been read. */
  const framesByUrl = new Map<string, readonly number[]>();
  const getFrames = (url = '') => framesByUrl.get(url) ?? [];

  async function readVideo(url: string): Promise<void> {
    const { readFrameTimes } = await import('#export-engine/decode/read-frame-times');
    framesByUrl.set(url, await readFrameTimes(url));
  }

  return {
    /** Call this when the editor plays other files than before. */
    readVideos(): void {
      const { document, proxyUrls } = getInputs();
      for (const url of [...document.videoSources, ...proxyUrls]) {
        if (!url || framesByUrl.has(url)) continue;
        framesByUrl.set(url, []);
        // Ignores files that can't be read, such as those of deleted clips.
        requestIdleCallback(() => readVideo(url).catch(() => {}));
      }
    },

    /** Returns the start of the picture at a video time. Null if it is unknown, and at the end of a clip. */
    find(time: VideoTime): VideoTime | null {
      const inputs = getInputs();
      const { videoSources } = inputs.document;
      const position = locateTime(inputs.maps, time, null);
      if (position?.time !== time) return null;
      const { segment } = position;
      const sourceTime = getSourceTime(position);
      const sourceUrl = videoSources[getSegmentSourceIndex(segment, videoSources.length)];
      const playedUrl = getVideoTarget(inputs, position).url;
      const start = findPictureStart(sourceTime, getFrames(sourceUrl), getFrames(playedUrl));
      return start === null ? null : Math.max(segment.startTime, position.time - sourceTime + start);
    },
  };
}
