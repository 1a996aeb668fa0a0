/** Shows file dialogs, attached to a window if one is given. Returns the chosen path or null. */
import { setImmediate as untilNextTurn } from 'node:timers/promises';
import { type BrowserWindow, dialog, type OpenDialogOptions, type SaveDialogOptions } from 'electron';
import { isLiveWindow } from '../../app-state';

/**
 * Returns the dialog's answer, or null if the dialog was ended because its window was asked to close. macOS then
 * answers as if the user had confirmed the present name, which may be that of an existing file.
 */
async function unlessEndedBy<Answer>(window: BrowserWindow, asking: Promise<Answer>): Promise<Answer | null> {
  let isClosing = false;
  const handleClose = () => {
    isClosing = true;
  };
  window.once('close', handleClose).once('closed', handleClose);
  try {
    const answer = await asking;
    // Waits for the window's "close" event, which comes after the dialog's answer.
    await untilNextTurn();
    return isClosing ? null : answer;
  } finally {
    window.off('close', handleClose).off('closed', handleClose);
  }
}

export async function choosePathToSave(
  parent: BrowserWindow | null,
  options: SaveDialogOptions,
): Promise<string | null> {
  const answer = await (isLiveWindow(parent)
    ? unlessEndedBy(parent, dialog.showSaveDialog(parent, options))
    : dialog.showSaveDialog(options));
  return (!answer?.canceled && answer?.filePath) || null;
}

export async function choosePathToOpen(
  parent: BrowserWindow | null,
  options: OpenDialogOptions,
): Promise<string | null> {
  const answer = await (isLiveWindow(parent)
    ? unlessEndedBy(parent, dialog.showOpenDialog(parent, options))
    : dialog.showOpenDialog(options));
  return (!answer?.canceled && answer?.filePaths[0]) || null;
}
