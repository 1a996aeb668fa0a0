import { createAppUiError } from '#page-services/app-ui-error';

const error = (title: string, message: string, detail: string) =>
  createAppUiError(title, message, { detail, actionLabel: 'Dismiss' });

export const RECORDING_OPEN_ERROR = error(
  "Couldn't open recording",
  "The recording couldn't be loaded into the editor.",
  'Try opening it again. If it keeps failing, the recording file may be missing or unreadable.',
);
