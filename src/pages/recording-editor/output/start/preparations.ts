import type { AppUiError } from '#page-services/app-ui-error';
import { offeredBridge } from '#page-services/page-bridge';

/**
 * The exports and shares that this page still prepares. The main process doesn't have their jobs yet, so they would end
 * with the page, and their recording would go with it.
 */
const preparations = new Set<Promise<unknown>>();

interface ExportFailure {
  /** Null if a dialog tells it. */
  error: AppUiError | null;
}
let lastFailure: ExportFailure | null = null;

export const isPreparingExport = (): boolean => preparations.size > 0;

/** The application isn't restarted for an update meanwhile. */
const tellOfPreparation = () => offeredBridge().tellExportPreparation?.(isPreparingExport());

/** `step` is a part of the way from the user's click to the job of the main process. */
export function followPreparation<Result>(step: Promise<Result>): Promise<Result> {
  const end = () => {
    preparations.delete(step);
    tellOfPreparation();
  };
  preparations.add(step);
  tellOfPreparation();
  step.then(end, end);
  return step;
}

export async function untilExportsArePrepared(): Promise<void> {
  while (isPreparingExport()) {
    await Promise.allSettled(preparations);
    // The next step begins right after the one before it.
    await new Promise((resolve) => setTimeout(resolve));
  }
}

/** To be called for each export or share of which only this page tells that it has failed. */
export function noteExportFailure(error: AppUiError | null = null): void {
  lastFailure = { error };
}

/** Gives the function that finds the last failure since. */
export function watchExportFailures(): () => ExportFailure | null {
  const before = lastFailure;
  return () => (lastFailure === before ? null : lastFailure);
}
