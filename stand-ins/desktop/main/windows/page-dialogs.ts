/** Dialogs that a page causes: `alert` and the like, file fields, and downloads. */
import { copyFile, rm, stat } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import type { Protocol } from 'devtools-protocol';
import type { PageConnection } from '../../bridge/page-connection';
import type { PageView } from '../../chromium/page-view';
import { desktop } from '../../desktop-state';

export async function answerPageDialog(
  windowId: number,
  view: PageView,
  { type, message, defaultPrompt = '' }: Protocol.Page.JavascriptDialogOpeningEvent,
): Promise<void> {
  // Lets the page close without asking, because the window's `close` event decides whether the window stays.
  if (type === 'beforeunload') return view.answerDialog(true);
  const base = { id: desktop.nextId(), windowId, title: '', message, defaultText: defaultPrompt };
  const answer = await desktop.ask({ kind: 'page', type, ...base }).catch((error: Error) => {
    console.error(error);
    return { accepted: false };
  });
  const isAccepted = 'accepted' in answer && answer.accepted;
  await view.answerDialog(isAccepted, 'text' in answer ? answer.text : undefined);
}

/**
 * Sends the paths of dropped or chosen files to the page before it gets the files, because a browser doesn't tell
 * paths.
 */
export async function announceFiles(connection: PageConnection, paths: string[]): Promise<void> {
  const files = await Promise.all(
    paths.map(async (file) => {
      const { size, mtimeMs } = await stat(file);
      return { path: file, name: path.basename(file), size, lastModified: Math.trunc(mtimeMs) };
    }),
  );
  await connection.announceFiles(files);
}

export async function chooseFiles(
  windowId: number,
  view: PageView,
  connection: PageConnection,
  { mode, backendNodeId }: Protocol.Page.FileChooserOpenedEvent,
): Promise<void> {
  if (backendNodeId === undefined) return;
  try {
    const answer = await desktop.ask({
      kind: 'open',
      id: desktop.nextId(),
      windowId,
      title: '',
      defaultPath: '',
      buttonLabel: '',
      filters: [],
      picksFiles: true,
      picksFolders: false,
      picksMany: mode === 'selectMultiple',
      showsHiddenFiles: false,
    });
    const paths = 'paths' in answer ? answer.paths : [];
    if (paths.length === 0) return;
    await announceFiles(connection, paths);
    await view.setInputFiles(paths, backendNodeId);
  } catch (error) {
    console.error('A page got no files:', error);
  }
}

/** Asks where to save a page's download, as Electron does. The saved file is also offered to the person's browser. */
export async function saveDownload(windowId: number | null, name: string, temporaryPath: string): Promise<void> {
  try {
    const answer = await desktop.ask({
      kind: 'save',
      id: desktop.nextId(),
      windowId,
      title: '',
      defaultPath: path.join(os.homedir(), 'Downloads', name),
      buttonLabel: '',
      filters: [],
    });
    const [filePath] = 'paths' in answer ? answer.paths : [];
    if (!filePath) return;
    await copyFile(temporaryPath, filePath);
    desktop.change('revealedFiles', [...desktop.state.revealedFiles, filePath]);
  } catch (error) {
    console.error('A download was not saved:', error);
  } finally {
    await rm(temporaryPath, { force: true });
  }
}
