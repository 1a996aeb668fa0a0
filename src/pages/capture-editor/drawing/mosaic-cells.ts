import type { Rectangle } from '#contracts/base/geometry';
import { clamp } from '#render-model/base/numbers';

export type Pixels = Pick<ImageData, 'data' | 'width' | 'height'>;

/** Returns the first and last pixel of a mosaic cell on one axis. Each cell has at least one pixel. */
function spanOfCell(index: number, count: number, start: number, length: number, limit: number) {
  const from = clamp(Math.round(start + (index * length) / count), 0, limit - 1);
  return [from, clamp(Math.round(start + ((index + 1) * length) / count), from + 1, limit)] as const;
}

/**
 * Sets each pixel of `cells` to the mean colour of its part of the box, as seen on the editor's dark background. The
 * pixel is opaque, unless its part of the box is empty. Shrinking the picture with a canvas instead would take longer
 * than a frame.
 */
export function averageIntoCells({ data, width, height }: Pixels, box: Rectangle, cells: Pixels): void {
  const spans = Array.from({ length: cells.width }, (_, at) => spanOfCell(at, cells.width, box.x, box.width, width));
  let cell = 0;
  for (let row = 0; row < cells.height; row++) {
    const [top, bottom] = spanOfCell(row, cells.height, box.y, box.height, height);
    for (const [left, right] of spans) {
      let red = 0;
      let green = 0;
      let blue = 0;
      let alpha = 0;
      for (let y = top; y < bottom; y++) {
        for (let at = 4 * (y * width + left), end = 4 * (y * width + right); at < end; at += 4) {
          const opacity = data[at + 3]! / 255;
          red += data[at]! * opacity;
          green += data[at + 1]! * opacity;
          blue += data[at + 2]! * opacity;
          alpha ||= opacity;
        }
      }
      const count = (right - left) * (bottom - top);
      cells.data[cell++] = red / count;
      cells.data[cell++] = green / count;
      cells.data[cell++] = blue / count;
      cells.data[cell++] = alpha ? 255 : 0;
    }
  }
}
