/*
 * Shows the updater's messages and questions through one shared message box. Messages have a
 * single button, so their result carries no choice. Questions resolve to a boolean, and
 * `app-updater.ts` goes on to download or restart only if it is true.
 */
import { showMessageBox } from '../windows/show-message-box';

const showMessage = (title: string, message: string) =>
  showMessageBox({ type: 'info', title, message, buttons: ['OK'], defaultId: 0 });

export const showUpToDate = () => showMessage('Lumarek is up to date', 'You’re using the latest version of Lumarek.');

export const showNeedsNewerSystem = (version: string) =>
  showMessage('Update macOS first', `Lumarek ${version} is available, but needs a newer version of macOS.`);

/**
 * An undefined `detail` also selects the default text. `app-updater.ts` relies on this and passes
 * a message only for an `InstallationError`.
 */
export const showUpdateError = (detail = 'Check your internet connection and try again.') =>
  showMessageBox({
    type: 'error',
    title: 'Couldn’t update Lumarek',
    message: 'Lumarek couldn’t complete the update.',
    detail,
    buttons: ['OK'],
    defaultId: 0,
  });

/** Shows a dialog with two buttons. Returns true for the first; Escape chooses the second. */
async function ask(title: string, message: string, detail: string, buttons: [string, string]): Promise<boolean> {
  const { response } = await showMessageBox({
    type: 'info',
    title,
    message,
    detail,
    buttons,
    defaultId: 0,
    cancelId: 1,
  });
  return response === 0;
}

/**
 * The confirming button must stay first, because `ask` returns true for index 0. If swapped, “Not
 * Now” would start the download.
 */
export const askToDownload = (version: string) =>
  ask(
    'Update available',
    `Lumarek ${version} is available.`,
    'Download it now? You can keep using Lumarek while it downloads.',
    ['Download Update', 'Not Now'],
  );

export const askToRestart = (version: string) =>
  ask(
    'Update ready',
    `Lumarek ${version} is ready to install.`,
    'Restart Lumarek now to finish installing the update.',
    ['Restart Now', 'Later'],
  );
