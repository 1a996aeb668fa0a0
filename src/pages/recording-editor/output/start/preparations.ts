import type { AppUiError } from '#page-services/app-ui-error';
import { offeredBridge } from '#page-services/page-bridge';

/**
 * Exports and shares that this page is still preparing. The main process has no jobs for them yet, so closing the page
 * would end them and lose their recording.
 */
const preparations = new Set<Promise<unknown>>();

interface ExportFailure {
  /** Null if a dialog already shows the error. */
  error: AppUiError | null;
}
let lastFailure: ExportFailure | null = null;

export const isPreparingExport = (): boolean => preparations.size > 0;

/** Tells the main process whether it may restart the application for an update. */
const reportPreparation = () => offeredBridge().tellExportPreparation?.(isPreparingExport());

/** Registers a step between the user's click and the start of an export or share in the main process. */
export function trackPreparation<Result>(step: Promise<Result>): Promise<Result> {
  const end = () => {
    preparations.delete(step);
    reportPreparation();
  };
  preparations.add(step);
  reportPreparation();
  step.then(end, end);
  return step;
}

export async function untilExportsArePrepared(): Promise<void> {
  while (isPreparingExport()) {
    await Promise.allSettled(preparations);
    // Waits a moment, because another step may begin right after the last one.
    await new Promise((resolve) => setTimeout(resolve));
  }
}

/** Records the failure of an export or share that only this page knows of. */
export function rememberExportFailure(error: AppUiError | null = null): void {
  lastFailure = { error };
}

/** Starts to watch for failures. The returned function returns the last failure since then, or null. */
export function watchExportFailures(): () => ExportFailure | null {
  const before = lastFailure;
  return () => (lastFailure === before ? null : lastFailure);
}
