/*
 * Crashes an editor's page process or the whole application on request, to try out recovery and
 * crash reports. Both ways ask for confirmation first and then send the signal after a short
 * delay.
 */
import { BrowserWindow, dialog, type MessageBoxOptions } from 'electron';
import { isLiveWindow } from '../../app-state';
import { getPreferredEditorWindow } from '../windows/active-editor-window';

/** Time for the dialog to close before the process crashes. */
const CRASH_DELAY_MS = 50;

const crashSoon = (processId: number) => {
  setTimeout(() => process.kill(processId, 'SIGTRAP'), CRASH_DELAY_MS).unref();
};

/**
 * Cancel is both the default and the answer to a closed dialog, so a hasty key press crashes
 * nothing. The buttons come after `question`, which therefore can't replace them.
 */
async function confirmCrash(parent: BrowserWindow | null, question: MessageBoxOptions, button: string) {
  const options: MessageBoxOptions = {
    type: 'warning',
    ...question,
    buttons: [button, 'Cancel'],
    defaultId: 1,
    cancelId: 1,
  };
  const { response } = await (isLiveWindow(parent)
    ? dialog.showMessageBox(parent, options)
    : dialog.showMessageBox(options));
  return response === 0;
}

export async function crashActiveEditorRendererForTesting(): Promise<void> {
  const editor = getPreferredEditorWindow();
  if (!editor) {
    dialog.showErrorBox('No Editor Open', 'Open a recording or capture editor before testing a renderer crash.');
    return;
  }
  const question = {
    title: 'Test Editor Crash',
    message: 'Crash the active editor renderer?',
    detail:
      'This intentionally terminates the editor process to test checkpoint recovery and the local crash report flow.',
  };
  // Checks the window again, because it may have closed while the dialog was open.
  if (!(await confirmCrash(editor, question, 'Crash Editor')) || !isLiveWindow(editor)) return;
  const processId = editor.webContents.getOSProcessId();
  // Signalling process 0 would reach the whole process group on POSIX systems, and the own id
  // would end the application instead of the editor.
  if (processId > 0 && processId !== process.pid) crashSoon(processId);
}

export async function crashMainProcessForTesting(): Promise<void> {
  const question = {
    title: 'Test Full App Crash',
    message: 'Crash Lumarek completely?',
    detail:
      'The app will close immediately. Reopen it manually to test launch-time recovery and main-process crash reporting.',
  };
  const parent = getPreferredEditorWindow() ?? BrowserWindow.getFocusedWindow();
  if (await confirmCrash(parent, question, 'Crash Lumarek')) crashSoon(process.pid);
}
