import type { SourceTime } from '#contracts/base/time-axes';
import { abortable } from '../abort';
import { endsWithin } from '../waiting';

const SAME_TIME_SECONDS = 0.003;
const SEEK_TIMEOUT_MS = 15_000;
/** Sent exactly to the start of a frame, an element shows the one before whenever the time was rounded down. */
const INSIDE_FRAME_SECONDS = 0.0001;

async function seekExportVideo(video: HTMLVideoElement, time: SourceTime, signal: AbortSignal | undefined) {
  const hasPicture = !video.seeking && video.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA;
  if (hasPicture && Math.abs(video.currentTime - time) <= SAME_TIME_SECONDS) return;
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

/** Has the element show the frame of this time. */
export const showVideoFrame = (video: HTMLVideoElement, time: SourceTime, signal?: AbortSignal): Promise<void> =>
  seekExportVideo(video, time + INSIDE_FRAME_SECONDS, signal);
