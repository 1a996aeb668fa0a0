import type { Rectangle, Size } from '#contracts/base/geometry';
import { clamp } from './numbers';

/** Length below which a side isn't shrunk further, so that a long strip stays visible. */
const THINNEST = 64;

/** Scales a rectangle down until it fits, keeps its shape, and moves it inside. */
export function fitInto({ x, y, width, height }: Rectangle, room: Size): Rectangle {
  const scale = Math.min(1, room.width / width, room.height / height);
  const shrink = (side: number) => Math.max(side * scale, Math.min(side, THINNEST));
  const size = { width: shrink(width), height: shrink(height) };
  return { x: clamp(x, 0, room.width - size.width), y: clamp(y, 0, room.height - size.height), ...size };
}
