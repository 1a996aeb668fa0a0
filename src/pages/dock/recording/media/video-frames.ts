import { isSteady, medianOf } from './frame-rhythm';
import { HiddenVideo } from './hidden-video';

const VIDEO_READY_LIMIT_MS = 1500;

/** Waits for the first frame of a stream, up to a time limit. */
export function waitForVideoReady(stream: MediaStream): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer);
      video.end();
      resolve();
    };
    const video = new HiddenVideo(stream, end);
    const timer = setTimeout(end, VIDEO_READY_LIMIT_MS);
    video.element.addEventListener('error', end);
  });
}

interface CameraSettleResult {
  settled: boolean;
  frames: number;
  medianIntervalMs: number | null;
}

/** Waits until a camera has a stable frame rate. At first, it still adjusts to the light. */
export function probeCameraSettle(stream: MediaStream, limitMs: number): Promise<CameraSettleResult> {
  return new Promise((resolve) => {
    const times: number[] = [];
    const intervals: number[] = [];
    const end = (settled: boolean) => {
      clearTimeout(timer);
      video.end();
      resolve({ settled, frames: times.length, medianIntervalMs: medianOf(intervals) });
    };
    const video = new HiddenVideo(stream, (time) => {
      const previous = times.at(-1);
      if (previous !== undefined) intervals.push(time - previous);
      times.push(time);
      if (isSteady(intervals)) end(true);
    });
    const timer = setTimeout(() => end(false), limitMs);
    video.element.addEventListener('error', () => end(false));
  });
}
