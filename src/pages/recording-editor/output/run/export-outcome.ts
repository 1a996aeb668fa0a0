import type { ExportJobSnapshot } from '#contracts/export/export-job';
import type { ProgressMeter } from './progress-meter';

/** How an export has ended. */
export type ExportOutcome =
  /** The path is null for a video that the browser has downloaded. */
  | { status: 'completed'; filePath: string | null; engine: string }
  | { status: 'failed'; cause: unknown; detail: string | undefined }
  | { status: 'cancelled' };

/** What the work of an export is given: where it reports, and what cancels it. */
export interface ExportRun {
  meter: ProgressMeter;
  signal: AbortSignal;
}

export function formatExportEngineLabel({
  engine,
  lastExportPathLabel,
}: Pick<ExportJobSnapshot, 'engine' | 'lastExportPathLabel'>): string {
  if (engine === 'native-helper') return 'Native helper';
  const label = lastExportPathLabel?.replace(/^Last export path -/, '').trim();
  return label ? `Renderer (${label})` : 'Renderer';
}
