import { composeFrame } from '#render-model/compose/compose-frame';

/** Composes frames and measures the time, for the export's telemetry. */
export class TimedComposer {
  readonly spent = { drawMs: 0, motionBlurMs: 0 };

  /** Composes a frame. Returns false if the canvas didn't have to change. */
  compose(...frame: Parameters<typeof composeFrame>): boolean {
    const startedAtMs = performance.now();
    const { isDrawn, motionBlurMs } = composeFrame(...frame);
    this.spent.drawMs += performance.now() - startedAtMs - motionBlurMs;
    this.spent.motionBlurMs += motionBlurMs;
    return isDrawn;
  }

  draw(paint: () => void): void {
    const startedAtMs = performance.now();
    paint();
    this.spent.drawMs += performance.now() - startedAtMs;
  }
}
