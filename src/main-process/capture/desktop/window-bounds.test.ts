/*
 * Runs the window list and the watchers against small shell scripts that stand in for the native
 * helper. Each test installs its own script in a fresh temporary resources folder, so the code
 * under test starts a real process and parses real output.
 */
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { provideHelper } from '../../testing/provide-helper';
import { temporaryFolder } from '../../testing/temporary-folder';
import { getWindowBounds, windowBounds } from './window-bounds';

const { getWindowBoundsForSession, watchWindowBounds, watchDockBounds } = windowBounds;
const editor = { id: 7, name: 'notes.txt', owner: 'Editor', x: 10, y: 20, width: 300, height: 200 };
let resources: string;

beforeEach(() => {
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  vi.spyOn(console, 'error').mockImplementation(() => {});
  resources = temporaryFolder();
  Object.assign(process, { resourcesPath: resources });
});
afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

const provide = (script: string) => provideHelper(resources, 'lumarek-window-bounds-helper', script);

test('one picker session sees one list of windows', async () => {
  const show = (windows: object[]) => writeFileSync(path.join(resources, 'windows'), JSON.stringify(windows));
  // The helper prints a file, so the test can change the windows on screen without installing
  // another script.
  provide(`cat '${resources}/windows'`);
  show([editor]);
  expect(await getWindowBoundsForSession(true)).toEqual([editor]);
  show([]);
  // The file is already empty here, yet the session still answers with the editor. Passing true
  // drops the cached list.
  expect(await getWindowBoundsForSession()).toEqual([editor]);
  expect(await getWindowBoundsForSession(true)).toEqual([]);
});

test.each(['exit 3', 'echo "no windows"', 'echo "{}"', 'true'])(
  'a helper that answers with "%s" lists nothing',
  async (script) => {
    provide(script);
    expect(await getWindowBounds()).toEqual([]);
  },
);

test('without the helper there is nothing to watch', async () => {
  expect(await getWindowBounds()).toEqual([]);
  expect(watchDockBounds(() => {})).toBeNull();
});

test('a watcher reports frames of one window, and passes over what is none', async () => {
  const frame = { x: 1, y: 2, width: 3, height: 4 };
  // The arguments go to stderr, where the log shows them under the watcher's label. Of the three
  // JSON lines, the incomplete rectangle is dropped. The final cat waits for input, which keeps
  // the helper running until the kill.
  provide(`echo "$*" >&2; echo null; echo '{"x":1}'; echo '${JSON.stringify(frame)}'; cat`);
  const reports: unknown[] = [];
  const watcher = watchWindowBounds(7, (bounds) => reports.push(bounds));
  await vi.waitFor(
    () => {
      expect(reports).toEqual([null, frame]);
      expect(console.error).toHaveBeenCalledWith('[window-bounds-watch] --watch 7');
    },
    { timeout: 10_000 },
  );
  watcher?.kill();
});
