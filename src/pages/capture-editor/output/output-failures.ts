/*
 * Provides the errors that the user sees when a screenshot can't be exported, saved or read back
 * with its edits. The fixed ones are created once, when the module loads, and are shared by their
 * callers. An error that names the screenshot's path can't be prepared, so the function at the end
 * builds it after a failure.
 */
import { type AppUiError, createAppUiError } from '#page-services/app-ui-error';
import { type CaptureSource, canReadSource } from '../source/capture-bitmap';

const TRY_EXPORTING = { detail: 'Check free disk space and folder permissions, then try exporting again.' };
/**
 * Shared by both project errors, since the advice is the same whether or not an export has
 * finished before.
 */
const TRY_SAVING_PROJECT = {
  detail: 'Your work is still open in the editor. Check free disk space and folder permissions, then try saving again.',
};

export const OUTPUT_FAILURES = {
  exportWrite: createAppUiError(
    "Couldn't export image",
    "The image couldn't be written to the selected location.",
    TRY_EXPORTING,
  ),
  export: createAppUiError("Couldn't export image", "The image couldn't be exported.", TRY_EXPORTING),
  tooLarge: createAppUiError("Couldn't export image", 'The image is too large at this scale.', {
    detail: 'Choose a smaller output scale in the export settings, then try exporting again.',
  }),
  save: createAppUiError("Couldn't save image", "The screenshot couldn't be updated.", {
    detail:
      'Your edits are still open in the editor. Check free disk space and folder permissions, then try saving again.',
  }),
  project: createAppUiError(
    "Couldn't save project",
    "The capture project couldn't be saved to disk.",
    TRY_SAVING_PROJECT,
  ),
  projectAfterExport: createAppUiError(
    "Couldn't save project",
    "The export finished, but the capture project couldn't be saved to disk.",
    TRY_SAVING_PROJECT,
  ),
  damagedManifest: createAppUiError(
    "Couldn't read the saved edits",
    'The edits in this project are damaged, so its screenshot was opened without them.',
    { detail: 'The project stays as it is until you save it.' },
  ),
};

/** Returns the error to show. If the screenshot's file is gone, the error says so instead of blaming the disk space. */
export async function explainOutputFailure(failure: AppUiError, source: CaptureSource): Promise<AppUiError> {
  // The disk is checked only now, after the failure. A readable source returns the very same error
  // object. Otherwise the title stays, such as "Couldn't save image", so the user still sees which
  // action failed, while the message and the advice are replaced.
  if (await canReadSource(source)) return failure;
  return createAppUiError(failure.title, `"${source.pngPath}" can't be found on the disk any more.`, {
    detail: 'Your edits are still open in the editor. Put the screenshot back to where it was, then try again.',
  });
}
