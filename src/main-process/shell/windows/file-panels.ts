/** The file dialogs that belong to a window, if one is given. Each gives the path that was chosen, or null. */
import { setImmediate as untilNextTurn } from 'node:timers/promises';
import { type BrowserWindow, dialog, type OpenDialogOptions, type SaveDialogOptions } from 'electron';
import { isLiveWindow } from '../../app-state';

/**
 * A window that is asked to close ends its panel, even if it then stays open. macOS answers as if the person had agreed to
 * the name that stood there, which may be that of an existing file.
 */
async function unlessEndedBy<Answer>(window: BrowserWindow, asking: Promise<Answer>): Promise<Answer | null> {
  let isClosing = false;
  const handleClose = () => {
    isClosing = true;
  };
  window.once('close', handleClose).once('closed', handleClose);
  try {
    const answer = await asking;
    // The window's event comes after the answer.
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
