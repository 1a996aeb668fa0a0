/** Opens file dialogs for pages. The dialogs aren't attached to a window. */
import { dialog, type OpenDialogOptions, type SaveDialogOptions, type WebContents } from 'electron';
import type { DirectoryPickerAnswer, OpenDialogAnswer, SaveDialogAnswer } from '#contracts/application/file-dialogs';
import { isJsonObject } from '#contracts/base/json';
import { getDefaultRecordingRoot } from '../../library/default-paths';
import { sanitizeOptionalAbsoluteDirectory } from '../ipc/argument-validators';
import { registerIpc } from '../ipc/register-ipc';
import { showInFront } from '../windows/show-in-front';
import { registerOutputPath } from './managed-folders';

/**
 * A page can send anything, so a request that isn't a JSON object counts as one without options,
 * and the dialog still opens.
 */
const optionsOf = (value: unknown) => (isJsonObject(value) ? value : {});

async function showOpenDialog(sender: WebContents, request: unknown): Promise<OpenDialogAnswer> {
  // Takes nothing but `filters` from the page, so a request can't turn this into a dialog for
  // folders or several files.
  const { filters } = optionsOf(request) as OpenDialogOptions;
  const { canceled, filePaths } = await showInFront(
    () =>
      dialog.showOpenDialog({
        properties: ['openFile'],
        defaultPath: getDefaultRecordingRoot(),
        ...(filters && { filters }),
      }),
    sender,
  );
  // After a cancel the list is empty and `filePath` is undefined. The answer then leaves the
  // property out instead of carrying an undefined value.
  const [filePath] = filePaths;
  return filePath === undefined ? { canceled } : { canceled, filePath };
}

async function showSaveDialog(sender: WebContents, request: unknown): Promise<SaveDialogAnswer> {
  // Unlike the other two dialogs, this one receives the page's options unchanged.
  const answer = await showInFront(() => dialog.showSaveDialog(optionsOf(request) as SaveDialogOptions), sender);
  // Gives the page access to the path before answering, because the page writes the file as soon as it has the path.
  if (!answer.canceled && answer.filePath) await registerOutputPath(answer.filePath);
  return answer;
}

async function showDirectoryPicker(sender: WebContents, request: unknown): Promise<DirectoryPickerAnswer> {
  const options = optionsOf(request);
  // Without a usable start folder, `defaultPath` is left out of the options altogether, and the
  // choice of folder falls to the dialog.
  const defaultPath = sanitizeOptionalAbsoluteDirectory(options.defaultPath);
  const { canceled, filePaths } = await showInFront(
    () =>
      dialog.showOpenDialog({
        title: typeof options.title === 'string' ? options.title : 'Choose folder',
        properties: ['openDirectory', 'createDirectory'],
        ...(defaultPath && { defaultPath }),
      }),
    sender,
  );
  // A cancelled choice gives null here, whereas the open dialog omits the path.
  return { canceled, filePath: filePaths[0] ?? null };
}

/**
 * From the event, the handlers pass on just the sender, which `showInFront` needs besides the
 * function that opens the dialog.
 */
export function registerFileDialogHandlers(): void {
  registerIpc('show-open-dialog', ({ sender }, request) => showOpenDialog(sender, request));
  registerIpc('show-save-dialog', ({ sender }, request) => showSaveDialog(sender, request));
  registerIpc('show-directory-picker', ({ sender }, request) => showDirectoryPicker(sender, request));
}
