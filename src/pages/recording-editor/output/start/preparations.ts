import { offeredBridge } from '#page-services/page-bridge';

/**
 * The exports and shares that this page still prepares. The main process doesn't know of them yet, so they would end
 * with the page, and their recording would go with it.
 */
const preparations = new Set<Promise<boolean>>();

export const isPreparingExport = (): boolean => preparations.size > 0;

/** The application isn't restarted for an update meanwhile. */
const tellOfPreparation = () => offeredBridge().tellExportPreparation?.(isPreparingExport());

/** `step` is a part of the way from the user's click to the job of the main process. */
export function followPreparation<Result>(step: Promise<Result>, signal?: AbortSignal): Promise<Result> {
  const outcome = step
    .then(
      () => true,
      () => signal?.aborted === true,
    )
    .finally(() => {
      preparations.delete(outcome);
      tellOfPreparation();
    });
  preparations.add(outcome);
  tellOfPreparation();
  return step;
}

/** Resolves once nothing is prepared any more: to false when something has failed. */
export async function untilExportsArePrepared(): Promise<boolean> {
  let haveSucceeded = true;
  while (isPreparingExport()) {
    const outcomes = await Promise.all(preparations);
    haveSucceeded &&= outcomes.every(Boolean);
    // The next step begins right after the one before it.
    await new Promise((resolve) => setTimeout(resolve));
  }
  return haveSucceeded;
}
