import type { ExportTelemetrySummary } from '#contracts/export/export-job';

const RENDERER_NAMES = new Map([
  ['worker-webcodecs', 'Worker WebCodecs'],
  ['main-thread-webcodecs', 'Main-thread WebCodecs'],
]);

/** Returns the name of the renderer that an export used last. It is null for a video made entirely in one worker. */
export function describeLastExportPath(summary: ExportTelemetrySummary | null | undefined): string | null {
  const renderer = summary?.events.findLast(({ event }) => event === 'render_renderer_selected')?.details.renderer;
  if (typeof renderer !== 'string' || !renderer) return null;
  return `Last export path - ${RENDERER_NAMES.get(renderer) ?? renderer}`;
}
