import { recordEditorPerformanceSample } from '#page-services/diagnostics/editor-performance';

type Milestone = 'metadata' | 'first-frame';

export type OpenMetrics = ReturnType<typeof createOpenMetrics>;

/** Measures how long it takes to open a project. Each milestone is recorded only once after `start`. */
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
