import type { RecordingTimeMs } from '#contracts/base/time-axes';
import type { AnnotationDocument } from '#contracts/capture/annotation-document';
import { followEvents } from '#page-services/follow-events';
import { getPageBridge } from '#page-services/page-bridge';
import { DEFAULT_ANNOTATION_BRUSH, renderAnnotations } from '#render-model/overlays/annotation-render';
import { AnnotationStrokes } from '#render-model/overlays/annotation-strokes';
import { type PenPosition, PenPositions } from './pen-positions';

const { fadeDurationMs, lerp, minDistance } = DEFAULT_ANNOTATION_BRUSH;
const MAIN_BUTTON = 0;
const ignore = () => {};

const createStrokeId = (timeMs: number) =>
  `stroke-${timeMs.toFixed(3)}-${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`;

const approach = (from: PenPosition, to: PenPosition): PenPosition => ({
  x: from.x + (to.x - from.x) * lerp,
  y: from.y + (to.y - from.y) * lerp,
  screenX: from.screenX + (to.screenX - from.screenX) * lerp,
  screenY: from.screenY + (to.screenY - from.screenY) * lerp,
});

/**
 * Lets the user draw on the live screen. Strokes fade out after the last one. The main process receives each point, to
 * save drawings on a recorded window.
 */
export class ScreenDrawing {
  private readonly bridge = getPageBridge();
  private readonly context: CanvasRenderingContext2D;
  private readonly positions = new PenPositions();
  private readonly strokes = new AnnotationStrokes();
  private readonly openedAtMs = performance.now();
  private color = '#FF0000';
  /** Position of the pointer, which the pen follows with a delay for smoother lines. */
  private pointer: PenPosition | null = null;
  private pen: PenPosition | null = null;
  /** Last point of the current stroke. */
  private tip: PenPosition | null = null;
  private strokeId: string | null = null;
  private isFinishing = false;
  /** ID of the requested animation frame, or 0 if no stroke is visible. */
  private nextFrame = 0;
  private closeTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly canvas: HTMLCanvasElement) {
    this.context = canvas.getContext('2d')!;
  }

  /** Starts to listen to events. Returns a function that stops this. */
  open(): () => void {
    const { bridge, canvas, positions } = this;
    const listening = new AbortController();
    const { signal } = listening;
    canvas.addEventListener('pointerdown', this.begin, { signal });
    // Listens on the window, because the button may be released outside of the canvas.
    addEventListener('pointermove', this.follow, { signal });
    addEventListener('pointerup', this.lift, { signal });
    addEventListener('keydown', this.askToClose, { signal });
    addEventListener('resize', this.fitCanvas, { signal });
    const subscriptions = [
      followEvents(bridge.getDrawColor, bridge.onDrawColor, (color) => {
        this.color = color;
      }),
      bridge.onDrawTargetBounds((bounds) => {
        positions.recordedWindow = bounds;
      }),
      bridge.onDrawFinish(this.finish),
    ];
    this.fitCanvas();
    const ready = requestAnimationFrame(() => bridge.drawOverlayReady());

    return () => {
      listening.abort();
      for (const unsubscribe of subscriptions) unsubscribe();
      cancelAnimationFrame(ready);
      cancelAnimationFrame(this.nextFrame);
      clearTimeout(this.closeTimer);
    };
  }

  private now = (): RecordingTimeMs => performance.now() - this.openedAtMs;

  private fitCanvas = (): void => {
    this.positions.recalibrate();
    this.canvas.width = innerWidth * devicePixelRatio;
    this.canvas.height = innerHeight * devicePixelRatio;
    this.context.scale(devicePixelRatio, devicePixelRatio);
  };

  private follow = (event: PointerEvent): void => {
    this.pointer = this.positions.find(event) ?? this.pointer;
  };

  private begin = (event: PointerEvent): void => {
    if (event.button !== MAIN_BUTTON || this.isFinishing) return;
    const pen = this.positions.find(event);
    if (!pen) return;
    const now = this.now();
    const id = createStrokeId(now);
    const { color } = this;
    this.pointer = pen;
    this.pen = pen;
    this.tip = pen;
    this.strokeId = id;
    this.strokes.begin(id, color, { x: pen.x, y: pen.y, timestamp: now });
    this.bridge.drawAnnotationStart({ id, color, screenX: pen.screenX, screenY: pen.screenY });
    if (!this.nextFrame) this.nextFrame = requestAnimationFrame(this.drawFrame);
  };

  private lift = (event: PointerEvent): void => {
    const id = this.strokeId;
    if (event.button !== MAIN_BUTTON || id === null) return;
    // Moves the pen to the pointer. Otherwise a quick stroke would end too early.
    this.follow(event);
    this.pen = this.pointer;
    this.extendStroke();
    this.strokeId = null;
    this.strokes.end(id, this.now());
    this.bridge.drawAnnotationEnd(id);
  };

  /** Adds the pen's position to the current stroke, unless it is too close to the last point. */
  private extendStroke(): void {
    const { strokeId: id, pen, tip } = this;
    if (id === null || !pen || !tip) return;
    const { width, height } = this.positions.area;
    if (Math.hypot((pen.x - tip.x) * width, (pen.y - tip.y) * height) < minDistance) return;
    this.tip = pen;
    this.strokes.extend(id, { x: pen.x, y: pen.y, timestamp: this.now() });
    this.bridge.drawAnnotationPoint({ id, screenX: pen.screenX, screenY: pen.screenY });
  }

  private drawFrame = (): void => {
    const { context, strokes, positions } = this;
    const now = this.now();
    if (this.strokeId !== null) {
      if (this.pen && this.pointer) this.pen = approach(this.pen, this.pointer);
      this.extendStroke();
      strokes.holdVisible(now);
    }
    strokes.forgetFaded(now);

    const { area } = positions;
    const document: AnnotationDocument = {
      version: 1,
      coordinateSpace: 'video-normalized',
      brush: DEFAULT_ANNOTATION_BRUSH,
      sourceWidth: area.width,
      sourceHeight: area.height,
      strokes: strokes.drawn,
    };
    context.clearRect(0, 0, innerWidth, innerHeight);
    renderAnnotations(context, document, now, area);
    this.nextFrame = strokes.drawn.length > 0 ? requestAnimationFrame(this.drawFrame) : 0;
  };

  private close = (): void => {
    this.bridge.closeDrawOverlay().catch(ignore);
  };

  private askToClose = (event: KeyboardEvent): void => {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    this.bridge.requestCloseDrawing().catch(this.close);
  };

  /** Fades all pen strokes out and closes the window. */
  private finish = (): void => {
    if (this.isFinishing) return;
    this.isFinishing = true;
    this.strokeId = null;
    if (this.strokes.drawn.length === 0) {
      this.close();
      return;
    }
    this.strokes.fadeAll(this.now());
    this.bridge.drawAnnotationFinish().catch(ignore);
    this.closeTimer = setTimeout(this.close, fadeDurationMs);
  };
}
