import type { AnnotationDocument, AnnotationStroke } from '#contracts/capture/annotation-document';
import { isFiniteNumber } from '#render-model/base/numbers';
import {
  type ExportTimelineProjectionEntry,
  projectEffectTimeToOutputTimes,
} from '#render-model/timeline/timeline-projection';

/** Returns the part of a freehand stroke that is visible in one segment, in output time. Null if there is none. */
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

/** Returns the freehand strokes in output time. A stroke is repeated for each segment that shows it. */
export function projectAnnotations(
  annotations: AnnotationDocument | null,
  projection: readonly ExportTimelineProjectionEntry[],
): AnnotationDocument | null {
  if (!annotations?.strokes.length) return null;
  const { version, coordinateSpace, brush } = annotations;
  const strokes = projection.flatMap((entry) =>
    annotations.strokes.flatMap((stroke) => projectStroke(stroke, entry) ?? []),
  );
  return { version, coordinateSpace, ...(brush && { brush }), strokes };
}
