import type { Point } from '#contracts/base/geometry';
import type { RecordingTimeMs } from '#contracts/base/time-axes';
import type { CursorData } from '#contracts/capture/cursor-data';
import { easeZoomConnectedMotion } from '../base/easing';
import { clamp } from '../base/numbers';
import { rememberFor } from '../base/remember';
import { distanceBetween, mix } from '../base/vectors';
import { type CursorPath, findLastAtOrBefore, getCursorPath, getCursorPositions } from '../cursor/cursor-track';
import { FollowPath, type FollowRequest } from './auto-zoom-path';

const MAX_REMEMBERED_PATHS = 32;
const BRIDGE_MS = 360;
/** A jump that moves the camera by less doesn't show. */
const BRIDGE_DISTANCE = 0.012;
const BEFORE_JUMP_MS = 8;

const followPaths = rememberFor((_: CursorData) => new Map<string, FollowPath>());

/** Tells tracks apart as far as a path depends on them. */
const signatureOf = (cursorData: CursorData, pathData: CursorData): string => {
  if (cursorData === pathData) return '';
  const positions = getCursorPositions(cursorData);
  return `${positions.length}:${positions[0]?.timestamp ?? 0}:${positions.at(-1)?.timestamp ?? 0}`;
};

const getFollowPath = (request: FollowRequest): FollowPath => {
  const { pathData, clickData, intentData, zoomLevel, window } = request;
  const signatures = [signatureOf(clickData, pathData), signatureOf(intentData, pathData)];
  const key = [zoomLevel, window.start, window.end, ...signatures].join(' ');
  const remembered = followPaths(pathData);
  let path = remembered.get(key);
  if (!path) {
    path = new FollowPath(request);
    remembered.set(key, path);
    if (remembered.size > MAX_REMEMBERED_PATHS) remembered.delete(remembered.keys().next().value!);
  }
  return path;
};

/** The glide over a jump of the track that has just happened, or null. */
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
 * The centre of an auto zoom, in fractions of the frame. The camera's way through a zoom is planned when it is first
 * asked for, which takes longer than a frame for long zooms: ask in idle time for each zoom before it plays.
 */
export const resolveAutoZoomCenter = (
  pathData: CursorData,
  timeMs: RecordingTimeMs,
  zoomLevel: number,
  windowStartMs: RecordingTimeMs,
  windowEndMs: RecordingTimeMs,
  clickData: CursorData,
  intentData: CursorData,
  bridging: boolean,
): Point => {
  const path = getCursorPath(pathData);
  if (path.times.length === 0) return { x: 0.5, y: 0.5 };
  const time = clamp(timeMs, path.times[0]!, path.times.at(-1)!);
  const window = { start: windowStartMs, end: windowEndMs };
  const follow = getFollowPath({ pathData, clickData, intentData, zoomLevel, window });
  const center = (bridging && bridgeJump(path, follow, time, window)) || follow.at(time);
  return { x: clamp(center.x, 0, 1), y: clamp(center.y, 0, 1) };
};
