import type { GlobalRectangle, PageRectangle, Point } from '#contracts/base/geometry';

/** A position of the pen: in points of the screen, and in fractions of what is drawn on. */
export interface PenPosition extends Point {
  screenX: number;
  screenY: number;
}

type PointerPlace = Pick<PointerEvent, 'clientX' | 'clientY' | 'screenX' | 'screenY'>;

const pageArea = (): PageRectangle => ({ x: 0, y: 0, width: innerWidth, height: innerHeight });

/** Finds the pen on the recorded window, which is known by its place on the screen, or on the whole page. */
export class PenPositions {
  /** The recorded window, if one is recorded. It has no size while it isn't on the screen. */
  recordedWindow: GlobalRectangle | null = null;
  /** Page pixels for each point of the screen. */
  private scale = 1;
  /** The page's corner on the screen. */
  private origin: Point = { x: 0, y: 0 };
  private isCalibrated = false;

  /** The page has another size. The next event of the pointer, which has both positions, tells where it lies now. */
  recalibrate(): void {
    this.isCalibrated = false;
  }

  private calibrate({ clientX, clientY, screenX, screenY }: PointerPlace): void {
    if (innerWidth > 0 && screen.width > 0) this.scale = innerWidth / screen.width;
    this.origin = { x: screenX - clientX / this.scale, y: screenY - clientY / this.scale };
    this.isCalibrated = true;
  }

  /** Null beside what is drawn on. */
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

  /** What is drawn on, as it lies on the page. */
  get area(): PageRectangle {
    if (!this.recordedWindow) return pageArea();
    const { x, y, width, height } = this.recordedWindow;
    const { scale, origin } = this;
    return { x: (x - origin.x) * scale, y: (y - origin.y) * scale, width: width * scale, height: height * scale };
  }
}
