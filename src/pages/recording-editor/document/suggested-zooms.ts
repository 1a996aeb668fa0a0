/* Suggests zooms for a recording, where the user clicks or moves the cursor with a purpose. */
import type { CropRegion, Point } from '#contracts/base/geometry';
import type { RecordingTime } from '#contracts/base/time-axes';
import type { CursorData, CursorPoint } from '#contracts/capture/cursor-data';
import { clamp, lerp } from '#render-model/base/numbers';
import { isInVideo } from '#render-model/cursor/cursor-track';
import type { Span } from '#render-model/timeline/timeline-spans';
import { findSegmentIndexAtTime, spansOverlap, TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';

export interface SuggestedZoom extends Span<RecordingTime> {
  zoomLevel: number;
}

/**
 * No zooms are suggested for the way to the stop button, nor for the first click, which focuses the recorded window.
 */
const IGNORED_END_SECONDS = 0.5;
const FOCUS_CLICK_MS = 5000;
const DOUBLE_CLICK = { ms: 300, distance: 0.02 };
/**
 * Distances here and below are in the units of cursor positions, where 0.5 is the middle of the
 * video.
 */
const CLICK_GROUP = { ms: 2500, distance: 0.15, leadSeconds: 0.4, tailSeconds: 1.8 };
const WIGGLE = { ms: 150, reversals: 2, longestPath: 0.99 };
const MOVEMENT = { restingStep: 0.0001, anchorDistance: 0.1, windowMs: 1500, step: 0.02, sum: 0.08 };
const MOVEMENT_ZOOM = { leadSeconds: 0.3, tailSeconds: 1.5, highestLevel: 1.75 };
const LOWEST_LEVEL = 1.5;
const MERGE_GAP_SECONDS = 3;
const SHORTEST_ZOOM_SECONDS = 3.5;

const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y);
const hasLength = ({ startTime, endTime }: Span) => endTime - startTime > TIME_TOLERANCE_SECONDS;

/** Returns a higher zoom level for actions within a smaller area. */
const getLevel = (highest: number, spread: number) => lerp(highest, LOWEST_LEVEL, clamp((spread - 0.04) / 0.14, 0, 1));

/**
 * Measures the diagonal of the box around the points, which is 0 for a single point. An empty list
 * gives Infinity, which has no effect in `findClickZooms`, because there are no groups to rate
 * then.
 */
function getSpread(points: readonly Point[]): number {
  const extent = (values: number[]) => Math.max(...values) - Math.min(...values);
  return Math.hypot(extent(points.map(({ x }) => x)), extent(points.map(({ y }) => y)));
}

/** Returns the times at which the cursor is inside the cropped video. */
function findShownSpans(positions: readonly CursorPoint[], crop: CropRegion | null): Span[] {
  const stretches: Span[] = [];
  // Counts the time before the first sample as shown, unless that sample is outside the video.
  let startTime: number | null = 0;
  for (const point of positions) {
    const time = point.timestamp / 1000;
    if (isInVideo(point, crop)) {
      startTime ??= time;
    } else if (startTime !== null) {
      stretches.push({ startTime, endTime: time });
      startTime = null;
    }
  }
  // A stretch that is still open has no end of its own. `findRegions` limits it to the span and to
  // the usable end.
  return startTime === null ? stretches : [...stretches, { startTime, endTime: Infinity }];
}

/** Returns the footage that shows the cursor, divided where the cursor track jumps. */
function findRegions(
  { positions, discontinuityTimestamps = [] }: CursorData,
  spans: readonly Span[],
  crop: CropRegion | null,
): Span[] {
  // Needs sorted positions and at least one of them, which `suggestZoomsFromCursorData` ensures.
  const usableEnd = Math.max(0, positions.at(-1)!.timestamp / 1000 - IGNORED_END_SECONDS);
  const jumps = discontinuityTimestamps.map((ms) => ms / 1000).sort((a, b) => a - b);
  const stretches = findShownSpans(positions, crop);
  const shownSpans = spans.flatMap((span) =>
    stretches
      .filter((stretch) => spansOverlap(stretch, span))
      .map(({ startTime, endTime }) => ({
        startTime: Math.max(span.startTime, startTime),
        endTime: Math.min(span.endTime, endTime),
      })),
  );
  return shownSpans.flatMap((span) => {
    const [start, end] = [clamp(span.startTime, 0, usableEnd), clamp(span.endTime, 0, usableEnd)];
    // Ignores jumps at the edges, which wouldn't divide anything. Jumps at 10 and 12 s divide a
    // span of 0–29.48 s into 0–10, 10–12 and 12–29.48 s.
    const inside = jumps.filter((time) => time > start + TIME_TOLERANCE_SECONDS && time < end - TIME_TOLERANCE_SECONDS);
    return [start, ...inside]
      .map((startTime, index) => ({ startTime, endTime: inside[index] ?? end }))
      .filter(hasLength);
  });
}

/**
 * Creates a function that returns the index of the region that contains a cursor sample, or -1. It checks the last
 * region first, because samples are sorted by time.
 */
function createRegionLookup(regions: readonly Span[]): (point: CursorPoint) => number {
  let index = -1;
  /** Start of the next region, after a sample outside all regions. */
  let nextStart = 0;
  return ({ timestamp }) => {
    const [time, last] = [timestamp / 1000, regions[index]];
    const isStillInside = last && time >= last.startTime && time < last.endTime - TIME_TOLERANCE_SECONDS;
    // Before `nextStart`, the index is still the -1 of the last search. This only holds while
    // times don't go back, so every pass over the samples needs a lookup of its own.
    if (isStillInside || time < nextStart - TIME_TOLERANCE_SECONDS) return index;
    index = findSegmentIndexAtTime(regions, time);
    if (index < 0) {
      // Stays Infinity if no region follows, so the remaining samples need no search.
      nextStart = regions.reduce(
        (earliest, { startTime }) => (startTime > time ? Math.min(earliest, startTime) : earliest),
        Infinity,
      );
    }
    return index;
  };
}

type Click = CursorPoint & { region: number };

function findClicks(positions: readonly CursorPoint[], regions: readonly Span[]): Click[] {
  const getRegion = createRegionLookup(regions);
  // Finds the beginnings of presses before it looks at regions. A button that is already held when
  // the cursor enters a region is therefore no click.
  const presses = positions
    .filter((point, index) => point.pressed && !positions[index - 1]?.pressed)
    .filter(({ controlKey, button }) => !controlKey && (button ?? 'left') === 'left')
    .map((point) => ({ ...point, region: getRegion(point) }))
    .filter(({ region }) => region >= 0);
  if (presses[0] && presses[0].timestamp <= FOCUS_CLICK_MS) presses.shift();

  const clicks: Click[] = [];
  for (const press of presses) {
    const last = clicks.at(-1);
    // Compares with the last click that was kept, not with the last press. Of three presses on one
    // spot at 0, 200 and 400 ms, the second is dropped, but the third counts as a new click.
    const isDoubleClick =
      last?.region === press.region &&
      press.timestamp - last.timestamp <= DOUBLE_CLICK.ms &&
      distance(press, last) <= DOUBLE_CLICK.distance;
    if (!isDoubleClick) clicks.push(press);
  }
  return clicks;
}

function findClickZooms(clicks: readonly Click[]): SuggestedZoom[] {
  // Clicks all over the video lower the highest level: it is 2 up to a spread of 0.25, 1.875 at
  // 0.4, and 1.75 from 0.55.
  const highestLevel = 2 - 0.25 * clamp((getSpread(clicks) - 0.25) / 0.3, 0, 1);
  const groups: Click[][] = [];
  for (const click of clicks) {
    const isNear = (other: Click) =>
      click.timestamp - other.timestamp < CLICK_GROUP.ms && distance(click, other) < CLICK_GROUP.distance;
    // One near member is enough, so groups can grow like a chain. Clicks on one spot at 10, 12 and
    // 14 s form one group, although the first and last are 4 s apart.
    const group = groups.find((members) => members[0]!.region === click.region && members.some(isNear));
    if (group) group.push(click);
    else groups.push([click]);
  }
  return groups.map((members) => ({
    startTime: members[0]!.timestamp / 1000 - CLICK_GROUP.leadSeconds,
    endTime: members.at(-1)!.timestamp / 1000 + CLICK_GROUP.tailSeconds,
    zoomLevel: getLevel(highestLevel, getSpread(members)),
  }));
}

function isWiggle(points: readonly Point[]): boolean {
  let reversals = 0;
  let path = 0;
  for (let index = 1; index < points.length; index += 1) {
    const [before, point, after] = [points[index - 1]!, points[index]!, points[index + 1]];
    path += distance(before, point);
    // The product is negative if the direction turns by more than 90 degrees between two steps.
    if (after && (point.x - before.x) * (after.x - point.x) + (point.y - before.y) * (after.y - point.y) < 0) {
      reversals += 1;
    }
  }
  return reversals >= WIGGLE.reversals && path < WIGGLE.longestPath;
}

/**
 * Walks through the samples once and suggests a zoom at each sample that ends a large enough move.
 * A run holds what is known about the current movement, and never reaches across a jump or a
 * region's edge.
 */
function findMovementZooms(positions: readonly CursorPoint[], regions: readonly Span[]): SuggestedZoom[] {
  const getRegion = createRegionLookup(regions);
  const zooms: SuggestedZoom[] = [];
  const startRun = () => ({
    anchor: null as Point | null,
    recent: [] as CursorPoint[],
    steps: [] as { timestamp: number; length: number }[],
  });
  let run = startRun();
  let region = getRegion(positions[0]!);

  for (let index = 1; index < positions.length; index += 1) {
    const [previous, point, previousRegion] = [positions[index - 1]!, positions[index]!, region];
    const { timestamp } = point;
    region = getRegion(point);
    // After a restart, the next sample takes this one as its anchor. The distance across a jump is
    // therefore never measured.
    if (timestamp <= previous.timestamp || region < 0 || region !== previousRegion) {
      run = startRun();
      continue;
    }
    run.anchor ??= previous;
    const length = distance(previous, point);
    if (length <= MOVEMENT.restingStep) continue;

    // Only samples that moved are kept, so a rest between two steps doesn't hide a reversal.
    run.recent.push(point);
    while (timestamp - run.recent[0]!.timestamp > WIGGLE.ms) run.recent.shift();
    // The anchor stays until the cursor is far enough away from it. Small steps can thus add up to
    // a move, while trembling on one spot doesn't.
    if (distance(point, run.anchor) < MOVEMENT.anchorDistance || isWiggle(run.recent)) continue;

    run.anchor = point;
    // Stores the length of the last step, not the distance from the anchor. A slow drift of 0.005
    // per 20 ms therefore gets at most four steps into the window, a sum of 0.02, and causes no
    // zoom.
    run.steps.push({ timestamp, length });
    while (timestamp - run.steps[0]!.timestamp > MOVEMENT.windowMs) run.steps.shift();
    const sum = run.steps.reduce((total, step) => total + step.length, 0);
    if (length < MOVEMENT.step && sum < MOVEMENT.sum) continue;
    zooms.push({
      startTime: timestamp / 1000 - MOVEMENT_ZOOM.leadSeconds,
      endTime: timestamp / 1000 + MOVEMENT_ZOOM.tailSeconds,
      zoomLevel: getLevel(MOVEMENT_ZOOM.highestLevel, sum),
    });
  }
  return zooms;
}

/**
 * Cuts the zooms at the edges of the regions, and then merges what lies close together, also
 * across those edges. Zooms at 7.6–9.8 and 12.6–14.8 s are 2.8 s apart and become one of 7.6–14.8
 * s with the higher level.
 */
function cutAndMerge(candidates: readonly SuggestedZoom[], regions: readonly Span[]): SuggestedZoom[] {
  const pieces: SuggestedZoom[] = [];
  for (const zoom of candidates) {
    for (const region of regions) {
      const [startTime, endTime] = [Math.max(zoom.startTime, region.startTime), Math.min(zoom.endTime, region.endTime)];
      if (endTime - startTime > TIME_TOLERANCE_SECONDS) pieces.push({ ...zoom, startTime, endTime });
    }
  }
  const merged: SuggestedZoom[] = [];
  // Merging only looks at the last result, so the pieces must be sorted by start. They are copies,
  // which is why `last` can be changed without touching the candidates.
  for (const piece of pieces.sort((a, b) => a.startTime - b.startTime)) {
    const last = merged.at(-1);
    if (last && piece.startTime <= last.endTime + MERGE_GAP_SECONDS) {
      last.endTime = Math.max(last.endTime, piece.endTime);
      last.zoomLevel = Math.max(last.zoomLevel, piece.zoomLevel);
    } else {
      merged.push(piece);
    }
  }
  // Checks the length after merging. A single click gives only 2.2 s and a single move 1.8 s, so a
  // zoom needs several actions close together.
  return merged.filter(({ startTime, endTime }) => endTime - startTime >= SHORTEST_ZOOM_SECONDS);
}

/** Returns the suggested zooms, sorted by time. `spans` are the parts of the recording that play without a cut. */
export function suggestZoomsFromCursorData(
  cursorData: CursorData | null,
  spans: readonly Span<RecordingTime>[],
  crop: CropRegion | null,
): SuggestedZoom[] {
  if (!cursorData || cursorData.positions.length < 2) return [];
  // Sorts a copy, so the caller's data keeps its order. The region lookup, the search for presses
  // and the time windows all rely on sorted samples.
  const positions = cursorData.positions.toSorted((a, b) => a.timestamp - b.timestamp);
  const regions = findRegions({ ...cursorData, positions }, spans, crop);
  return cutAndMerge(
    [...findClickZooms(findClicks(positions, regions)), ...findMovementZooms(positions, regions)],
    regions,
  );
}
