import type { GlobalRectangle, PageRectangle, Point } from '#contracts/base/geometry';

/** Position of the pen, in screen coordinates and as fractions of the drawing area. */
export interface PenPosition extends Point {
  screenX: number;
  screenY: number;
}

type PointerPlace = Pick<PointerEvent, 'clientX' | 'clientY' | 'screenX' | 'screenY'>;

const pageArea = (): PageRectangle => ({ x: 0, y: 0, width: innerWidth, height: innerHeight });

/** Converts pointer positions into pen positions on the recorded window, or on the whole page. */
export class PenPositions {
  /** Position of the recorded window, or null if no window is recorded. Its size is 0 while it isn't visible. */
  recordedWindow: GlobalRectangle | null = null;
  /** CSS pixels per point of the screen. */
  private scale = 1;
  /** Screen coordinates of the page's top left corner. */
  private origin: Point = { x: 0, y: 0 };
  private isCalibrated = false;

  /** Makes the next pointer event update the conversion of positions. Must be called after resizing the page. */
  recalibrate(): void {
    this.isCalibrated = false;
  }

  private calibrate({ clientX, clientY, screenX, screenY }: PointerPlace): void {
    if (innerWidth > 0 && screen.width > 0) this.scale = innerWidth / screen.width;
    this.origin = { x: screenX - clientX / this.scale, y: screenY - clientY / this.scale };
    this.isCalibrated = true;
  }

  /** Converts a pointer position into a pen position. Returns null outside the drawing area. */
  find(pointer: PointerPlace): PenPosition | null {
    if (!this.isCalibrated) this.calibrate(pointer);
    const { clientX, clientY, screenX, screenY } = pointer;
    const [area, at] = this.recordedWindow
      ? [this.recordedWindow, { x: screenX, y: screenY }]
      : [pageArea(), { x: clientX, y: clientY }];
    if (area.width <= 0 || area.height <= 0) return null;
    const x = (at.x - area.x) / area.width;
    const y = (at.y - area.y) / area.height;
    const isInside = x >= 0 && x <= 1 && y >= 0 && y <= 1;
    return isInside ? { x, y, screenX, screenY } : null;
  }

  /** The drawing area in CSS pixels. */
  get area(): PageRectangle {
    if (!this.recordedWindow) return pageArea();
    const { x, y, width, height } = this.recordedWindow;
    const { scale, origin } = this;
    return { x: (x - origin.x) * scale, y: (y - origin.y) * scale, width: width * scale, height: height * scale };
  }
}
