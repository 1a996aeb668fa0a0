import { recordEditorPerformanceSample } from '#page-services/diagnostics/editor-performance';

type Milestone = 'metadata' | 'first-frame';

export type OpenMetrics = ReturnType<typeof createOpenMetrics>;

/** Measures how long opening takes. Each milestone counts once for each start. */
export function createOpenMetrics() {
  let startedAtMs = 0;
  let awaited = new Set<Milestone>();
  return {
    start(): void {
      startedAtMs = performance.now();
      awaited = new Set(['metadata', 'first-frame']);
    },
    mark(milestone: Milestone): void {
      if (!awaited.delete(milestone)) return;
      const metric = `project-open-${milestone}`;
      performance.mark(metric);
      recordEditorPerformanceSample({ metric, durationMs: performance.now() - startedAtMs });
    },
  };
}
