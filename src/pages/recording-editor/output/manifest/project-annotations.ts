import type { AnnotationBrush, AnnotationDocument, AnnotationStroke } from '#contracts/capture/annotation-document';
import { isFiniteNumber } from '#render-model/base/numbers';
import { DEFAULT_ANNOTATION_BRUSH, getAnnotationStrokeOpacity } from '#render-model/overlays/annotation-render';
import {
  type ExportTimelineProjectionEntry,
  projectEffectTimeToOutputTimes,
} from '#render-model/timeline/timeline-projection';

/** Returns the part of a freehand stroke that is drawn in one segment, in output time. Null if there is none. */
function projectStroke(
  { forceFadeStartedAt, ...stroke }: AnnotationStroke,
  entry: ExportTimelineProjectionEntry,
): AnnotationStroke | null {
  const [startMs, endMs] = [1000 * entry.effectSourceStartTime, 1000 * entry.effectSourceEndTime];
  const inside = stroke.points.filter(({ timestamp }) => timestamp >= startMs && timestamp <= endMs);
  if (inside.length === 0) return null;
  const toOutputMs = (timeMs: number): number | null => {
    const [seconds] = projectEffectTimeToOutputTimes(timeMs / 1000, [entry]);
    return seconds === undefined ? null : 1000 * seconds;
  };
  const endToOutputMs = (timeMs: unknown) => (isFiniteNumber(timeMs) ? toOutputMs(Math.min(timeMs, endMs)) : null);

  const before = stroke.points.findLast(({ timestamp }) => timestamp < startMs);
  const points = [...(before ? [{ ...before, timestamp: startMs }] : []), ...inside].map((point) => ({
    ...point,
    timestamp: toOutputMs(point.timestamp)!,
  }));
  const fadeMs = endToOutputMs(forceFadeStartedAt);
  return {
    ...stroke,
    id: `${stroke.id}:${entry.segment.id}`,
    points,
    startedAt: toOutputMs(Math.max(stroke.startedAt, startMs)) ?? points[0]!.timestamp,
    completedAt: endToOutputMs(stroke.completedAt),
    ...(fadeMs !== null && { forceFadeStartedAt: fadeMs }),
  };
}

/** Lets a stroke fade out before a time at which it would still be visible. */
function fadeBefore(stroke: AnnotationStroke, endMs: number, brush: AnnotationBrush): AnnotationStroke {
  const isVisible = getAnnotationStrokeOpacity(stroke, endMs, brush) > 0;
  return isVisible ? { ...stroke, forceFadeStartedAt: endMs - brush.fadeDurationMs } : stroke;
}

/**
 * Returns the freehand strokes in output time. A stroke is repeated for each segment in which it is drawn. One that is
 * still visible at a cut to other footage fades out before the cut, since it would go on over that footage.
 */
export function projectAnnotations(
  annotations: AnnotationDocument | null,
  projection: readonly ExportTimelineProjectionEntry[],
): AnnotationDocument | null {
  if (!annotations?.strokes.length) return null;
  const { version, coordinateSpace, brush } = annotations;
  const strokes = projection.flatMap((entry, index) => {
    const next = projection[index + 1];
    return annotations.strokes.flatMap((stroke) => {
      const projected = projectStroke(stroke, entry);
      if (!projected) return [];
      const staysVisible = !next || getAnnotationStrokeOpacity(stroke, 1000 * next.effectSourceStartTime, brush) > 0;
      return staysVisible
        ? projected
        : fadeBefore(projected, 1000 * entry.outputEndTime, brush ?? DEFAULT_ANNOTATION_BRUSH);
    });
  });
  return { version, coordinateSpace, ...(brush && { brush }), strokes };
}
