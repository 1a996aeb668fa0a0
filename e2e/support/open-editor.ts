import { mkdirSync } from 'node:fs';
import path from 'node:path';
import type { RecordingHandoff } from '../../src/contracts/editing/editor-launch';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import type { Lumarek, Machine } from './machine';

/** Returns a path in the folder for new recordings, where their cursor and stroke files must be, too. */
export function recordingPath(machine: Machine, fileName: string): string {
  const folder = path.join(machine.unsavedWork, 'lumarek-recordings');
  mkdirSync(folder, { recursive: true });
  return path.join(folder, fileName);
}

/** Runs `open`, which opens a recording editor. Returns the editor once it is visible and has loaded. */
export async function expectEditor(lumarek: Lumarek, open: () => Promise<unknown>): Promise<RemoteWindow> {
  const listEditors = async () => (await lumarek.desktop.windows()).filter(({ route }) => route === '/');
  const knownIds = (await listEditors()).map(({ id }) => id);
  await open();
  const editor = await until('a new editor', async () =>
    (await listEditors()).find(({ id }) => !knownIds.includes(id)),
  );
  await untilLoaded(editor);
  return editor;
}

export async function untilLoaded(editor: RemoteWindow): Promise<void> {
  await editor.waitUntilShown();
  const isLoaded = () => editor.evaluate('document.querySelector("[data-opening-media=false]") !== null');
  await until('the editor to load', async () => (await isLoaded()) || undefined);
}

/** Opens a new recording like the dock, or a saved project. */
export async function openEditor(
  lumarek: Lumarek,
  what: (Partial<RecordingHandoff> & { videoPath: string }) | { projectDir: string },
): Promise<RemoteWindow> {
  const dock = await lumarek.window('/dock');
  await until('the dock to load', async () => (await dock.evaluate('"pageBridge" in window')) || undefined);
  return expectEditor(lumarek, () => dock.request('openEditorWindow', JSON.stringify(what)));
}
