import type { SourceTime, VideoTime } from '#contracts/base/time-axes';
import { findFrameBefore } from '#export-engine/decode/frame-times';
import type { PreviewInputs } from '../preview-inputs';
import { getOriginalTarget, getSourceTime, INTO_FRAME_SECONDS, locateTime } from './preview-position';

/** Pictures that last longer show a screen that stood still, so their start is ignored. */
const LONGEST_PICTURE_US = 100_000;
const ROUNDING_ERROR_SECONDS = 0.000002;

/**
 * Returns the start of the picture that the preview shows at a time of a video, whose frames begin at the given times.
 * Null for a screen that stands still.
 */
export function findPictureStart(time: SourceTime, frameTimesUs: readonly number[]): SourceTime | null {
  const timeUs = (time + INTO_FRAME_SECONDS) * 1e6;
  const startUs = frameTimesUs[findFrameBefore(frameTimesUs, timeUs)];
  if (startUs === undefined || timeUs - startUs >= LONGEST_PICTURE_US) return null;
  // Times are rounded to microseconds. Half a microsecond later, the frame has certainly begun.
  const start = (startUs + 0.5) / 1e6;
  return Math.abs(time - start) < ROUNDING_ERROR_SECONDS ? time : start;
}

/** Finds the starts of pictures, for which it reads the frame times of the videos in the background. */
export function createPictureStarts(getInputs: () => PreviewInputs) {
  /** Frame times in microseconds. Empty until they have been read. */
  const framesByUrl = new Map<string, readonly number[]>();

  /** Reads the times in a worker, because a WebM file has no table of them and must be read completely. */
  function readVideo(url: string): void {
    const worker = new Worker(new URL('./frame-times.worker.ts', import.meta.url), { type: 'module' });
    worker.onmessage = ({ data }: MessageEvent<readonly number[]>) => {
      framesByUrl.set(url, data);
      worker.terminate();
    };
    worker.postMessage(url);
  }

  return {
    /** Call this when the editor may have other videos than before. */
    readVideos(): void {
      for (const url of getInputs().document.videoSources) {
        if (!url || framesByUrl.has(url)) continue;
        framesByUrl.set(url, []);
        requestIdleCallback(() => readVideo(url));
      }
    },

    /** Returns the start of the picture at a video time. Null if it is unknown, and at the end of a clip. */
    find(time: VideoTime): VideoTime | null {
      const inputs = getInputs();
      const position = locateTime(inputs.maps, time, null);
      if (position?.time !== time) return null;
      const { segment } = position;
      const sourceTime = getSourceTime(position);
      const start = findPictureStart(sourceTime, framesByUrl.get(getOriginalTarget(inputs, position).url) ?? []);
      return start === null ? null : Math.max(segment.startTime, position.time - sourceTime + start);
    },
  };
}
