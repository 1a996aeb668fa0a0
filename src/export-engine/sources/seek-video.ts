import type { SourceTime } from '#contracts/base/time-axes';
import { abortable } from '../abort';
import { endsWithin } from '../waiting';

const SAME_TIME_SECONDS = 0.003;
const SEEK_TIMEOUT_MS = 15_000;
/**
 * Sent exactly to the start of a frame, an element shows the one before whenever a time was rounded. WebM rounds to whole
 * milliseconds.
 */
const INSIDE_FRAME_SECONDS = 0.0006;
/** An element rounds the times that it is given. */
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

/** The picture that a canvas would get from the element now: when it starts, and whether it is that of a time. */
function inspectPicture(video: HTMLVideoElement, time: SourceTime): { startUs: number; isOfTime: boolean } {
  const frame = new VideoFrame(video);
  const { timestamp: startUs, duration } = frame;
  frame.close();
  const timeUs = 1_000_000 * time;
  return { startUs, isOfTime: timeUs >= startUs && timeUs < startUs + (duration ?? 0) };
}

/** By element, a picture that has stayed beyond its stated length: the last one, or one before a gap in the file. */
const lastingPictures = new WeakMap<HTMLVideoElement, number>();

/** Has the element show the frame of this time, in a clip that ends before the frames from `clipEndTime` on. */
export async function showVideoFrame(
  video: HTMLVideoElement,
  time: SourceTime,
  clipEndTime: SourceTime,
  signal?: AbortSignal,
): Promise<void> {
  const before = hasPicture(video) ? inspectPicture(video, time).startUs : null;
  await seekExportVideo(video, Math.min(time + INSIDE_FRAME_SECONDS, clipEndTime - BEFORE_CUT_SECONDS), signal);
  // The new picture comes from another thread, and on a busy machine later than the event that ends the seek.
  for (const deadlineMs = performance.now() + PICTURE_WAIT_MS; ; ) {
    const { startUs, isOfTime } = inspectPicture(video, video.currentTime);
    if (isOfTime || (before !== null && startUs !== before) || lastingPictures.get(video) === startUs) return;
    if (performance.now() >= deadlineMs) return void lastingPictures.set(video, startUs);
    await new Promise((resolve) => setTimeout(resolve, 1));
  }
}
