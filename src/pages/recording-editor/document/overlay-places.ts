/* Moves overlays when an edit has changed the footage under them. */
import type { VideoTime } from '#contracts/base/time-axes';
import type { BlurOverlay, Overlay } from '#contracts/project/overlays';
import { clamp } from '#render-model/base/numbers';
import type { FootageMap, FootagePart } from '#render-model/timeline/footage-map';
import type { Span } from '#render-model/timeline/timeline-spans';
import { spansOverlap, TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { getVideoFootage } from './derived';
import { changeOverlays, SHORTEST_OVERLAY_SECONDS } from './overlay-edits';
import { changeEach, getSeconds, isSameList, isSameSpan, isSameTime, shiftSpan } from './pieces';
import type { Edit, RecordingProjectState as Project } from './recording-project';

const commonPart = <Time extends number>(a: Span<Time>, b: Span<Time>) => ({
  startTime: Math.max(a.startTime, b.startTime),
  endTime: Math.min(a.endTime, b.endTime),
});

/** Replaces a blurred area by the given parts. */
function replaceByParts(overlay: BlurOverlay, parts: readonly Span<VideoTime>[]): readonly BlurOverlay[] {
  const [first, second] = parts;
  if (first && !second && isSameTime(first.endTime - first.startTime, overlay.endTime - overlay.startTime)) {
    return [isSameSpan(first, overlay) ? overlay : { ...overlay, ...first }];
  }
  return parts.map((part, index) => ({
    ...overlay,
    ...part,
    id: index === 0 ? overlay.id : crypto.randomUUID(),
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

/** Shortens an overlay to its longest part, but to no less than the shortest allowed length. */
function keepLongestPart(
  overlay: Overlay,
  footage: FootageMap<VideoTime>,
  parts: readonly FootagePart[],
): Overlay | null {
  const [longest] = parts
    .filter(({ stretch }) => getSeconds(stretch) >= SHORTEST_OVERLAY_SECONDS - TIME_TOLERANCE_SECONDS)
    .sort((a, b) => getSeconds(b) - getSeconds(a));
  if (!longest) return null;
  const { stretch } = longest;
  const seconds = Math.max(SHORTEST_OVERLAY_SECONDS, getSeconds(longest));
  const startTime = clamp(longest.startTime, stretch.startTime, stretch.endTime - seconds);
  const range = footage.toTime({ startTime, endTime: startTime + seconds });
  return isSameSpan(range, overlay) ? overlay : { ...overlay, ...range };
}

/**
 * Keeps the times of texts and images when clips are moved. Counts only footage, because gaps and title cards move as
 * well.
 */
export function keepOverlayTimes(document: Project, previous: Project): Project {
  const [footageBefore, footage] = [getVideoFootage(previous), getVideoFootage(document)];
  const keepTimes = (overlay: Overlay) => {
    const [times] = footageBefore.findParts(overlay);
    const parts = times ? footage.stretches.map((stretch) => ({ stretch, ...commonPart(times, stretch) })) : [];
    return keepLongestPart(overlay, footage, parts);
  };
  return changeOverlays(document, (overlays, kind) => (kind === 'blur' ? overlays : changeEach(overlays, keepTimes)));
}

/**
 * Shortens texts and images to their footage, and to their longest part if a title card divides them. Deletes those of
 * which less than the shortest allowed length is left. Blurred areas keep their times even without footage, so that
 * restored footage is hidden again.
 */
export const keepOverlaysInFootage: Edit = (document) => {
  const footage = getVideoFootage(document);
  const shorten = (overlay: Overlay): Overlay | null => {
    const parts = footage.findParts(overlay);
    const secondsLeft = parts.reduce((sum, part) => sum + getSeconds(part), 0);
    return secondsLeft < SHORTEST_OVERLAY_SECONDS - TIME_TOLERANCE_SECONDS
      ? null
      : keepLongestPart(overlay, footage, parts);
  };
  /** Divides a blurred area at title cards. Each part lasts until the next one, also over the gap beside the card. */
  const divide = (overlay: BlurOverlay): Span<VideoTime>[] => {
    const borders = footage
      .findParts(overlay)
      .slice(1)
      .map((part) => footage.toTime(part).startTime);
    return [overlay.startTime, ...borders].map((startTime, index) => ({
      startTime,
      endTime: borders[index] ?? overlay.endTime,
    }));
  };
  return changeOverlays(document, (overlays, kind) =>
    kind === 'blur' ? changeBlurs(document, divide) : changeEach(overlays, shorten),
  );
};
