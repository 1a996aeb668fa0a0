import type { SourceTime } from '#contracts/base/time-axes';
import { abortable, throwIfAborted } from '#export-engine/abort';
import { isCompleteMatroska } from '#export-engine/sources/is-complete-matroska';
import { endsWithin } from '#export-engine/waiting';
import { getSegmentSourceIndex } from '#render-model/timeline/segment-sources';
import { buildExportTimelineProjection } from '#render-model/timeline/timeline-projection';
import { formatMinutesSeconds } from '../../timeline/time-labels';
import type { ExportInput } from './export-scene';

/** So much may be missing at the end of a clip: a recording that was cut off ends in the middle of a picture. */
const TOLERATED_SECONDS = 1;
const PRECISION_SECONDS = 0.25;
/** What takes longer is slow, not damaged. */
const SEEK_TIMEOUT_MS = 10_000;
const PICTURE_WAIT_MS = 1000;

/** An element has its picture a moment after it says that it was found. */
async function hasPictureOf(video: HTMLVideoElement, time: SourceTime): Promise<boolean> {
  for (const deadlineMs = performance.now() + PICTURE_WAIT_MS; performance.now() < deadlineMs; ) {
    try {
      const frame = new VideoFrame(video);
      const { timestamp, duration } = frame;
      frame.close();
      if (timestamp + (duration ?? 0) >= 1_000_000 * time) return true;
    } catch {
      // It has none yet.
    }
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
  return false;
}

/** True also for a file that can't be opened at all, of which the export tells more. */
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
    // Where the rest of a file is missing, the element has ended, which it may tell only after the seek. It has ended, too,
    // after a last picture that stays for long, if the container doesn't say for how long.
    return !video.error && ((await hasPictureOf(video, time)) || !video.ended || (await isCompleteMatroska(url)));
  } finally {
    video.removeAttribute('src');
    video.load();
  }
}

/**
 * Fails for a damaged video of which more than the end can't be read, and says where that begins. Each engine would show
 * its last good picture from there on, in silence.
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
