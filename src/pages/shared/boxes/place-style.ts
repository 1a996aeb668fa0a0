import type { CSSProperties } from 'react';
import type { CropRegion, Point, Rectangle } from '#contracts/base/geometry';

const percent = (fraction: number) => `${fraction * 100}%`;

export const pointStyle = ({ x, y }: Point): CSSProperties => ({ left: percent(x), top: percent(y) });

/** Returns the style that places an element by fractions of its parent. */
export const placeStyle = (box: Rectangle): CSSProperties => ({
  ...pointStyle(box),
  width: percent(box.width),
  height: percent(box.height),
});

/** Returns the style that places a complete picture so that its crop fills the parent. */
export const uncroppedStyle = ({ x, y, width, height }: CropRegion): CSSProperties =>
  placeStyle({ x: -x / width, y: -y / height, width: 1 / width, height: 1 / height });
