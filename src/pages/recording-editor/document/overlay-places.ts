/* Moves overlays when an edit has changed the footage under them. */
import type { VideoTime } from '#contracts/base/time-axes';
import type { BlurOverlay, Overlay } from '#contracts/project/overlays';
import { clamp } from '#render-model/base/numbers';
import type { Span } from '#render-model/timeline/timeline-spans';
import { spansOverlap, TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { derive, getTimeMaps } from './derived';
import { changeOverlays, getVideoSpans, SHORTEST_OVERLAY_SECONDS } from './overlay-edits';
import { changeEach, isSameList, isSameSpan, isSameTime, shiftSpan } from './pieces';
import type { Edit, RecordingProjectState as Project } from './recording-project';

const commonPart = (a: Span<VideoTime>, b: Span<VideoTime>): Span<VideoTime> => ({
  startTime: Math.max(a.startTime, b.startTime),
  endTime: Math.min(a.endTime, b.endTime),
});

/**
 * Replaces a blurred area by the given parts. They don't fade, because the hidden content would be visible for a moment
 * beside each cut.
 */
function replaceByParts(overlay: BlurOverlay, parts: readonly Span<VideoTime>[]): readonly BlurOverlay[] {
  const [first, second] = parts;
  if (first && !second && isSameTime(first.endTime - first.startTime, overlay.endTime - overlay.startTime)) {
    return [isSameSpan(first, overlay) ? overlay : { ...overlay, ...first }];
  }
  return parts.map((part, index) => ({
    ...overlay,
    ...part,
    id: index === 0 ? overlay.id : crypto.randomUUID(),
    animationStyle: 'none',
  }));
}

const changeBlurs = (document: Project, getParts: (overlay: BlurOverlay) => readonly Span<VideoTime>[]) => {
  const blurOverlays = document.blurOverlays.flatMap((overlay) => replaceByParts(overlay, getParts(overlay)));
  return isSameList(blurOverlays, document.blurOverlays) ? document.blurOverlays : blurOverlays;
};

/**
 * Moves blurred areas with the footage that they hide. `footage` lists the clips in their new order, with the times
 * from before the move.
 */
export const moveBlurs = <Footage extends Span<VideoTime>>(
  document: Project,
  footage: readonly Footage[],
  getShift: (stretch: Footage) => number,
) =>
  changeBlurs(document, (overlay) => {
    const parts: Span<VideoTime>[] = [];
    for (const stretch of footage.filter((other) => spansOverlap(overlay, other))) {
      const part = shiftSpan(commonPart(overlay, stretch), getShift(stretch));
      const last = parts.at(-1);
      if (last && isSameTime(last.endTime, part.startTime)) last.endTime = part.endTime;
      else parts.push(part);
    }
    return parts;
  });

const getSeconds = ({ startTime, endTime }: Span): number => endTime - startTime;

/** A part of an overlay, with the span of the video that holds it. */
interface OverlayPart extends Span<VideoTime> {
  span: Span<VideoTime>;
}

/** Shortens an overlay to its longest part, but to no less than the shortest allowed length. */
function keepLongestPart(overlay: Overlay, parts: readonly OverlayPart[]): Overlay | null {
  const [longest] = parts
    .filter(({ span }) => getSeconds(span) >= SHORTEST_OVERLAY_SECONDS - TIME_TOLERANCE_SECONDS)
    .sort((a, b) => getSeconds(b) - getSeconds(a));
  if (!longest) return null;
  const { span } = longest;
  const seconds = Math.max(SHORTEST_OVERLAY_SECONDS, getSeconds(longest));
  const startTime = Math.max(span.startTime, Math.min(longest.startTime, span.endTime - seconds));
  const range = { startTime, endTime: Math.min(startTime + seconds, span.endTime) };
  return isSameSpan(range, overlay) ? overlay : { ...overlay, ...range };
}

/** Returns the part of each span that plays between two moments, which are counted in seconds of footage. */
function findFootage(spans: readonly Span<VideoTime>[], from: number, to: number): OverlayPart[] {
  let played = 0;
  return spans.map((span) => {
    const toVideoTime = span.startTime - played;
    played += getSeconds(span);
    return { span, ...commonPart(span, { startTime: from + toVideoTime, endTime: to + toVideoTime }) };
  });
}

/**
 * Keeps the times of texts and images when clips are moved. Counts only footage, because gaps and title cards move as
 * well.
 */
export function keepOverlayTimes(document: Project, previous: Project): Project {
  const [spansBefore, spans] = [getVideoSpans(previous), getVideoSpans(document)];
  const countFootage = (until: VideoTime) =>
    spansBefore.reduce((sum, span) => sum + clamp(until - span.startTime, 0, getSeconds(span)), 0);
  const keepTimes = (overlay: Overlay) =>
    keepLongestPart(overlay, findFootage(spans, countFootage(overlay.startTime), countFootage(overlay.endTime)));
  return changeOverlays(document, (overlays, kind) => (kind === 'blur' ? overlays : changeEach(overlays, keepTimes)));
}

/** Returns the cuts that contain title cards, each from the footage before the card to the footage after it. */
const getCardCuts = derive(['videoSegments', 'fillerBlocks'], (pieces) => {
  const { sortedSegments, validFillerBlocks } = getTimeMaps(pieces);
  const slots = new Set(validFillerBlocks.map(({ sequenceIndex }) => sequenceIndex));
  return sortedSegments.flatMap(({ startTime }, slot): Span<VideoTime>[] => {
    const previous = sortedSegments[slot - 1];
    return previous && slots.has(slot) ? [{ startTime: previous.endTime, endTime: startTime }] : [];
  });
});

/** Divides a range at the cuts that have footage of the range on both sides. */
function divideAt({ startTime, endTime }: Span<VideoTime>, cuts: readonly Span<VideoTime>[]): Span<VideoTime>[] {
  const inside = cuts.flatMap((cut) =>
    cut.startTime > startTime + TIME_TOLERANCE_SECONDS && cut.endTime < endTime - TIME_TOLERANCE_SECONDS
      ? [cut.endTime]
      : [],
  );
  return [startTime, ...inside].map((start, index) => ({ startTime: start, endTime: inside[index] ?? endTime }));
}

/**
 * Shortens texts and images to their footage, and to their longest part if a gap or title card divides them. Deletes
 * those of which less than the shortest allowed length is left. Blurred areas keep their times even without footage, so
 * that restored footage is hidden again.
 */
export const keepOverlaysInSpans: Edit = (document) => {
  const spans = getVideoSpans(document);
  const shorten = (overlay: Overlay): Overlay | null => {
    const parts = spans
      .filter((span) => spansOverlap(overlay, span))
      .map((span) => ({ span, ...commonPart(overlay, span) }));
    const secondsLeft = parts.reduce((sum, part) => sum + getSeconds(part), 0);
    return secondsLeft < SHORTEST_OVERLAY_SECONDS - TIME_TOLERANCE_SECONDS ? null : keepLongestPart(overlay, parts);
  };
  const divide = (overlay: BlurOverlay) => divideAt(overlay, getCardCuts(document));
  return changeOverlays(document, (overlays, kind) =>
    kind === 'blur' ? changeBlurs(document, divide) : changeEach(overlays, shorten),
  );
};
