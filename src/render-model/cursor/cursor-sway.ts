import type { CursorSettings } from '#contracts/project/cursor-settings';
import type { DrawingContext } from '../base/canvas';
import { clamp } from '../base/numbers';

const MOST_TILT = Math.PI / 10;
/** Longest pause between two frames after which the cursor's speed is still known. */
const LONGEST_FRAME_MS = 160;
const DECAY = 0.78;
const INERTIA = 0.76;
const TILT_PER_SPEED = 1.1;

interface Sway {
  x: number;
  y: number;
  timeMs: number;
  rotation: number;
}

/** The cursor's tilt on each canvas, because the preview and each export draw at their own pace. */
const sways = new WeakMap<DrawingContext, Sway>();

const tilt = (sway: Sway, x: number, y: number, timeMs: number, strength: number): number => {
  const elapsed = timeMs - sway.timeMs;
  if (!(elapsed > 0 && elapsed <= LONGEST_FRAME_MS && strength > 0)) return DECAY * sway.rotation;
  const [dx, dy] = [x - sway.x, y - sway.y];
  const sideways = Math.abs(dx) >= 0.45 * Math.abs(dy) ? dx : 0.65 * dx;
  const wanted = (sideways * TILT_PER_SPEED * clamp(strength, 0.2, 1)) / elapsed;
  return INERTIA * sway.rotation + (1 - INERTIA) * clamp(wanted, -MOST_TILT, MOST_TILT);
};

/** Returns the cursor's tilt in radians, clockwise when it moves right. Call this once per frame of a context. */
export const computeCursorSwayRotation = (
  context: DrawingContext,
  x: number,
  y: number,
  timeMs: number,
  { swayEnabled, swayStrength }: Pick<CursorSettings, 'swayEnabled' | 'swayStrength'>,
): number => {
  if (!swayEnabled) {
    sways.delete(context);
    return 0;
  }
  if (!Number.isFinite(timeMs)) return 0;
  const last = sways.get(context);
  let rotation = last ? tilt(last, x, y, timeMs, swayStrength) : 0;
  if (swayStrength <= 0.001) rotation *= DECAY;
  if (Math.abs(rotation) < 1e-4) rotation = 0;
  sways.set(context, { x, y, timeMs, rotation });
  return rotation;
};
