import type { SourceTime } from '#contracts/base/time-axes';
import { abortable, throwIfAborted } from '#export-engine/abort';
import { isCompleteMatroska } from '#export-engine/sources/is-complete-matroska';
import { endsWithin } from '#export-engine/waiting';
import { getSegmentSourceIndex } from '#render-model/timeline/segment-sources';
import { buildExportTimelineProjection } from '#render-model/timeline/timeline-projection';
import { formatMinutesSeconds } from '../../timeline/time-labels';
import type { ExportInput } from './export-scene';

/** Seconds that may be missing at the end of a clip. An interrupted recording ends in the middle of a frame. */
const TOLERATED_SECONDS = 1;
const PRECISION_SECONDS = 0.25;
/** Longest wait for a seek. A file that takes longer is slow, not damaged. */
const SEEK_TIMEOUT_MS = 10_000;
const PICTURE_WAIT_MS = 1000;

/** Whether the element shows a frame for the given time. The frame may appear a moment after the seek. */
async function hasPictureOf(video: HTMLVideoElement, time: SourceTime): Promise<boolean> {
  for (const deadlineMs = performance.now() + PICTURE_WAIT_MS; performance.now() < deadlineMs; ) {
    try {
      const frame = new VideoFrame(video);
      const { timestamp, duration } = frame;
      frame.close();
      if (timestamp + (duration ?? 0) >= 1_000_000 * time) return true;
    } catch {
      // The video element has no frame yet.
    }
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
  return false;
}

/**
 * Whether a video can be played at a time. Also true for a file that can't be opened at all, since the export reports a
 * better error.
 */
async function canPlayAt(url: string, time: SourceTime, signal: AbortSignal | undefined): Promise<boolean> {
  const video = Object.assign(document.createElement('video'), {
    crossOrigin: 'anonymous',
    muted: true,
    preload: 'auto',
  });
  const until = (event: string) =>
    new Promise((resolve) => {
      for (const type of [event, 'error']) video.addEventListener(type, resolve, { once: true });
    });
  try {
    const opened = until('loadedmetadata');
    video.src = url;
    if (!(await endsWithin(abortable(opened, signal), SEEK_TIMEOUT_MS)) || video.error) return true;
    const sought = until('seeked');
    video.currentTime = time;
    if (!(await endsWithin(abortable(sought, signal), SEEK_TIMEOUT_MS))) return true;
    // A video that has ended without a frame for this time lacks the rest of its file. Only a complete file may end
    // early, within a long last frame whose duration the container doesn't store.
    return !video.error && ((await hasPictureOf(video, time)) || !video.ended || (await isCompleteMatroska(url)));
  } finally {
    video.removeAttribute('src');
    video.load();
  }
}

/**
 * Throws if a video is damaged before its last second, and says where. From there on, every engine would silently show
 * the last good frame.
 */
export async function assertClipsReadable(input: ExportInput, signal?: AbortSignal): Promise<void> {
  const clips = buildExportTimelineProjection(input.videoSegments, input.fillerBlocks)
    .map((entry) => ({ ...entry, source: input.videoSources[getSegmentSourceIndex(entry.segment)] ?? input.videoSrc }))
    .map((clip) => ({ ...clip, lastNeeded: clip.sourceEndTime - TOLERATED_SECONDS }))
    .filter(({ sourceStartTime, lastNeeded }) => lastNeeded > sourceStartTime);
  for (const source of new Set(clips.map((clip) => clip.source))) {
    const ofSource = clips.filter((clip) => clip.source === source);
    let unreadable = Math.max(...ofSource.map(({ lastNeeded }) => lastNeeded));
    if (await canPlayAt(source, unreadable, signal)) continue;
    for (let readable = 0; unreadable - readable > PRECISION_SECONDS; ) {
      throwIfAborted(signal);
      const middle = (readable + unreadable) / 2;
      if (await canPlayAt(source, middle, signal)) readable = middle;
      else unreadable = middle;
    }
    const damaged = ofSource.find(({ lastNeeded }) => lastNeeded >= unreadable)!;
    const secondsIntoClip = Math.max(0, unreadable - PRECISION_SECONDS - damaged.sourceStartTime) / damaged.speed;
    const time = formatMinutesSeconds(damaged.outputStartTime + secondsIntoClip);
    throw new Error(
      `The video can't be read from ${time} on, because its file is damaged. Split it there and delete the rest, then export again.`,
    );
  }
}
