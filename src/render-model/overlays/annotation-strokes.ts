import type { RecordingTimeMs } from '#contracts/base/time-axes';
import type { AnnotationPoint, AnnotationStroke } from '#contracts/capture/annotation-document';
import { getAnnotationStrokeOpacity } from './annotation-render';

interface RecordedStroke extends AnnotationStroke {
  points: AnnotationPoint[];
}

const isOpen = ({ completedAt, forceFadeStartedAt }: AnnotationStroke) =>
  completedAt === null && forceFadeStartedAt === undefined;

function forceFade(stroke: RecordedStroke, time: RecordingTimeMs): void {
  stroke.completedAt = null;
  stroke.forceFadeStartedAt = time;
}

/**
 * The pen strokes that a person draws on the live screen. The same data is shown on the screen and stored with the
 * recording.
 */
export class AnnotationStrokes {
  #strokes: RecordedStroke[] = [];

  get drawn(): readonly AnnotationStroke[] {
    return this.#strokes;
  }

  #findOpen(id: unknown): RecordedStroke | null {
    const stroke = this.#strokes.find((each) => each.id === id);
    return stroke && isOpen(stroke) ? stroke : null;
  }

  /** Keeps all pen strokes visible while the person is drawing. */
  holdVisible(time: RecordingTimeMs): void {
    for (const stroke of this.#strokes) {
      const { completedAt, forceFadeStartedAt } = stroke;
      if (completedAt === null || forceFadeStartedAt !== undefined) continue;
      if (getAnnotationStrokeOpacity(stroke, time) > 0) stroke.completedAt = time;
    }
  }

  forgetFaded(time: RecordingTimeMs): void {
    this.#strokes = this.#strokes.filter((stroke) => isOpen(stroke) || getAnnotationStrokeOpacity(stroke, time) > 0);
  }

  begin(id: string, color: string, point: AnnotationPoint): void {
    this.holdVisible(point.timestamp);
    this.#strokes.push({ id, color, points: [point], startedAt: point.timestamp, completedAt: null });
  }

  extend(id: unknown, point: AnnotationPoint): void {
    const stroke = this.#findOpen(id);
    if (!stroke) return;
    this.holdVisible(point.timestamp);
    stroke.points.push(point);
  }

  end(id: unknown, time: RecordingTimeMs): void {
    const stroke = this.#findOpen(id);
    if (!stroke) return;
    stroke.completedAt = time;
    this.holdVisible(time);
  }

  /** Ends pen strokes without a pen-up event, and fades them out. */
  fadeOpen(time: RecordingTimeMs): void {
    for (const stroke of this.#strokes) if (isOpen(stroke)) forceFade(stroke, time);
  }

  /** Fades out all pen strokes when the drawing mode ends. */
  fadeAll(time: RecordingTimeMs): void {
    for (const stroke of this.#strokes) {
      const isStill = stroke.forceFadeStartedAt === undefined && getAnnotationStrokeOpacity(stroke, time) === 1;
      if (isStill) forceFade(stroke, time);
    }
  }
}
