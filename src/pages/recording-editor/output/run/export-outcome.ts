import type { ExportJobSnapshot } from '#contracts/export/export-job';
import type { ProgressMeter } from './progress-meter';

export type ExportOutcome =
  /** `filePath` is null if the browser has downloaded the video. */
  | { status: 'completed'; filePath: string | null; engine: string }
  | { status: 'failed'; cause: unknown; detail: string | undefined }
  | { status: 'cancelled' };

/** Used by a running export to report its progress, and to learn that it was cancelled. */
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
