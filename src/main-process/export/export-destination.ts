/** Asks where to save an exported recording, and shows the file in its folder. */
import { BrowserWindow, shell, type WebContents } from 'electron';
import { buildDefaultExportPath } from '../library/default-paths';
import { registerOutputPath } from '../shell/files/managed-folders';
import { assertAbsolutePath } from '../shell/ipc/argument-validators';
import { registerIpc } from '../shell/ipc/register-ipc';
import { choosePathToSave } from '../shell/windows/file-panels';

/**
 * Accepts "gif" and "..GIF", but not "gifv". The value comes from a page, so anything other than a
 * string counts as no GIF.
 */
const isGif = (extension: unknown) => typeof extension === 'string' && /^\.*gif$/i.test(extension);

/** Asks where to save an export. Returns null if the user cancels. */
async function chooseOutputPath(page: WebContents, wantedExtension: unknown): Promise<string | null> {
  const extension = isGif(wantedExtension) ? 'gif' : 'mp4';
  const filePath = await choosePathToSave(BrowserWindow.fromWebContents(page), {
    title: 'Export recording',
    defaultPath: await buildDefaultExportPath(extension),
    filters: [{ name: extension.toUpperCase(), extensions: [extension] }],
  });
  // Must be finished before the path is returned, because the page may begin to write as soon as
  // it has the answer. A cancelled dialog registers nothing.
  if (filePath !== null) await registerOutputPath(filePath);
  return filePath;
}

export function registerExportDestination(): void {
  registerIpc('export:choose-output-path', ({ sender }, extension) => chooseOutputPath(sender, extension));
  // A relative path throws here, which rejects the page's request before the shell sees the path.
  registerIpc('export:reveal-path', (_event, filePath) => {
    shell.showItemInFolder(assertAbsolutePath(filePath, 'filePath'));
  });
}
