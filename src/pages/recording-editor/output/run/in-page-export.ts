import type { ExportInput } from '../start/export-scene';
import type { ExportOutcome, ExportRun } from './export-outcome';

export async function exportInPage(_input: ExportInput, _run: ExportRun): Promise<ExportOutcome> {
  throw new Error('Exports need the desktop app.');
}
