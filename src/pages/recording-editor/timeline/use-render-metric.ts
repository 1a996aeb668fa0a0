import { useLayoutEffect, useRef } from 'react';
import { recordEditorPerformanceSample } from '#page-services/diagnostics/editor-performance';
import { isEditorPerformanceCaptureActive } from '#page-services/diagnostics/performance-capture';
import { isSameList } from '../document/pieces';

type Causes = Partial<
  Record<
    'playback' | 'layout-scroll' | 'interaction' | 'selection' | 'timeline-ui' | 'timeline-data',
    readonly unknown[]
  >
>;

/** Current render. Parts that render together count as one, which is recorded once all of them are done. */
let render: { startedAtMs: number; causes: Set<string> } | null = null;

function record(): void {
  if (!render) return;
  const causes = render.causes.size > 0 ? [...render.causes] : ['parent-render'];
  const durationMs = performance.now() - render.startedAtMs;
  recordEditorPerformanceSample({ metric: 'timeline-render', durationMs, details: { causes } });
  render = null;
}

/** During a performance capture, records how long a part of the timeline took to render and what caused it. */
export function useRenderMetric(causes: Causes): void {
  const startedAtMs = performance.now();
  const last = useRef<Record<string, readonly unknown[]>>(null);
  useLayoutEffect(() => {
    const before = last.current;
    last.current = causes;
    if (!isEditorPerformanceCaptureActive()) return;
    if (!render) queueMicrotask(record);
    render ??= { startedAtMs, causes: new Set() };
    render.startedAtMs = Math.min(render.startedAtMs, startedAtMs);
    if (!before) render.causes.add('mount');
    for (const [cause, values] of Object.entries(causes)) {
      if (before && !isSameList(values, before[cause])) render.causes.add(cause);
    }
  });
}
