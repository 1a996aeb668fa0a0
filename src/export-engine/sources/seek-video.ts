import type { SourceTime } from '#contracts/base/time-axes';
import { abortable } from '../abort';
import { endsWithin } from '../waiting';

const SAME_TIME_SECONDS = 0.003;
const SEEK_TIMEOUT_MS = 15_000;
/**
 * Seeks this far into a frame. At its exact start, rounding could show the frame before; WebM rounds to milliseconds.
 */
const INSIDE_FRAME_SECONDS = 0.0006;
/** Distance in seconds that seeking keeps from a cut, because video elements round their times. */
const BEFORE_CUT_SECONDS = 0.0001;
const PICTURE_WAIT_MS = 250;

const hasPicture = (video: HTMLVideoElement) =>
  !video.seeking && video.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA;

async function seekExportVideo(video: HTMLVideoElement, time: SourceTime, signal: AbortSignal | undefined) {
  if (hasPicture(video) && Math.abs(video.currentTime - time) <= SAME_TIME_SECONDS) return;
  const listening = new AbortController();
  const sought = new Promise((resolve, reject) => {
    const fail = () => reject(new Error(`Video seek to ${time}s failed.`));
    if (video.error) fail();
    video.addEventListener('seeked', resolve, { signal: listening.signal });
    video.addEventListener('error', fail, { signal: listening.signal });
    video.currentTime = time;
  });
  try {
    if (!(await endsWithin(abortable(sought, signal), SEEK_TIMEOUT_MS))) {
      throw new Error(`Video seek to ${time}s timed out.`);
    }
  } finally {
    listening.abort();
  }
}

/**
 * Returns when the picture that a canvas would get from the element starts, and whether it belongs to the given time.
 */
function inspectPicture(video: HTMLVideoElement, time: SourceTime): { startUs: number; isOfTime: boolean } {
  const frame = new VideoFrame(video);
  const { timestamp: startUs, duration } = frame;
  frame.close();
  const timeUs = 1_000_000 * time;
  return { startUs, isOfTime: timeUs >= startUs && timeUs < startUs + (duration ?? 0) };
}

/** For each element, the start of a picture that is shown beyond its duration: the last one, or one before a gap. */
const lastingPictures = new WeakMap<HTMLVideoElement, number>();

/** Seeks the video element to the frame of this time. Frames from `clipEndTime` on belong to another clip. */
export async function showVideoFrame(
  video: HTMLVideoElement,
  time: SourceTime,
  clipEndTime: SourceTime,
  signal?: AbortSignal,
): Promise<void> {
  const before = hasPicture(video) ? inspectPicture(video, time).startUs : null;
  await seekExportVideo(video, Math.min(time + INSIDE_FRAME_SECONDS, clipEndTime - BEFORE_CUT_SECONDS), signal);
  // Waits until the element has the new picture, which arrives from another thread, sometimes after the event that ends
  // the seek.
  for (const deadlineMs = performance.now() + PICTURE_WAIT_MS; ; ) {
    const { startUs, isOfTime } = inspectPicture(video, video.currentTime);
    if (isOfTime || (before !== null && startUs !== before) || lastingPictures.get(video) === startUs) return;
    if (performance.now() >= deadlineMs) return void lastingPictures.set(video, startUs);
    await new Promise((resolve) => setTimeout(resolve, 1));
  }
}
