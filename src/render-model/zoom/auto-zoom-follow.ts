import type { Point } from '#contracts/base/geometry';
import type { RecordingTimeMs } from '#contracts/base/time-axes';
import { easeZoomConnectedMotion } from '../base/easing';
import { clamp } from '../base/numbers';
import { rememberFor } from '../base/remember';
import { distanceBetween, mix } from '../base/vectors';
import { type CursorPath, findLastAtOrBefore, getCursorPath, getCursorPositions } from '../cursor/cursor-track';
import { FollowPath, type FollowRequest } from './auto-zoom-path';

/** Limit for planned positions of the zoomed view in memory: 16 MB, or more than two hours of zooms. */
const MAX_REMEMBERED_STEPS = 1_000_000;
/** Time beyond which a cut affects neither the smoothed cursor in a zoom nor the view that follows the cursor. */
const CUT_REACH_MS = 6000;
const BRIDGE_MS = 360;
/** Shortest distance for which a jump of the cursor track gets a transition. Smaller jumps aren't visible. */
const BRIDGE_DISTANCE = 0.012;
const BEFORE_JUMP_MS = 8;

/**
 * Planned paths of the zoomed view for each recording, least recently used first. The key is the cursor track's list of
 * times, which stays the same when an editor cuts the recording.
 */
const followPaths = rememberFor((_: CursorPath['times']) => ({ byKey: new Map<string, FollowPath>(), stepCount: 0 }));

/** Returns a text that identifies everything in a cursor track that affects the path of the zoomed view. */
const signatureOf = ({ rawData, pathData }: FollowRequest): string => {
  if (rawData === pathData) return '';
  const positions = getCursorPositions(rawData);
  return `${positions.length}:${positions[0]?.timestamp ?? 0}:${positions.at(-1)?.timestamp ?? 0}`;
};

/**
 * Returns the cuts that affect the zoom. A cut changes everything between the samples around it, however far apart they
 * are.
 */
const findCutsInReach = ({ pathData, rawData, window }: FollowRequest): Float64Array => {
  const { times } = getCursorPath(rawData);
  const { cuts } = getCursorPath(pathData);
  const from = times[findLastAtOrBefore(times, window.start - CUT_REACH_MS) - 1] ?? Number.NEGATIVE_INFINITY;
  const to = times[findLastAtOrBefore(times, window.end + CUT_REACH_MS) + 2] ?? Number.POSITIVE_INFINITY;
  return cuts.slice(findLastAtOrBefore(cuts, from) + 1, findLastAtOrBefore(cuts, to) + 1);
};

const getFollowPath = (request: FollowRequest): FollowPath => {
  const { pathData, zoomLevel, window, crop } = request;
  const view = [zoomLevel, crop?.x, crop?.y, crop?.width, crop?.height];
  const key = [...view, window.start, window.end, signatureOf(request), ...findCutsInReach(request)].join(' ');
  const remembered = followPaths(getCursorPath(pathData).times);
  const { byKey } = remembered;
  const path = byKey.get(key) ?? new FollowPath(request);
  if (!byKey.delete(key)) remembered.stepCount += path.stepCount;
  for (const [oldKey, { stepCount }] of byKey) {
    if (remembered.stepCount <= MAX_REMEMBERED_STEPS) break;
    byKey.delete(oldKey);
    remembered.stepCount -= stepCount;
  }
  byKey.set(key, path);
  return path;
};

/** Returns the position of the zoomed view while it moves across a jump of the cursor track, or null at other times. */
const bridgeJump = (
  { times, cuts }: CursorPath,
  follow: FollowPath,
  time: RecordingTimeMs,
  { start, end }: FollowRequest['window'],
): Point | null => {
  const jump = cuts[findLastAtOrBefore(cuts, Math.min(time, end))];
  if (jump === undefined || jump < start || time - jump > BRIDGE_MS) return null;
  const bridgeEnd = Math.min(end, jump + BRIDGE_MS);
  const bridgeStart = Math.max(times[0]!, jump - BEFORE_JUMP_MS);
  if (bridgeEnd <= jump || time > bridgeEnd || bridgeStart >= jump) return null;
  const from = follow.at(bridgeStart);
  const to = follow.at(bridgeEnd);
  if (distanceBetween(from, to) < BRIDGE_DISTANCE) return null;
  return mix(from, to, easeZoomConnectedMotion((time - jump) / Math.max(bridgeEnd - jump, 1)));
};

/**
 * Returns the centre of an auto zoom in fractions of the crop. The first call for a zoom plans the whole path of the
 * view, which takes longer than a frame for long zooms: call it in idle time before the zoom plays.
 */
export const resolveAutoZoomCenter = (request: FollowRequest, timeMs: RecordingTimeMs, bridging: boolean): Point => {
  const path = getCursorPath(request.pathData);
  if (path.times.length === 0) return { x: 0.5, y: 0.5 };
  const time = clamp(timeMs, path.times[0]!, path.times.at(-1)!);
  const follow = getFollowPath(request);
  const center = (bridging && bridgeJump(path, follow, time, request.window)) || follow.at(time);
  return { x: clamp(center.x, 0, 1), y: clamp(center.y, 0, 1) };
};
