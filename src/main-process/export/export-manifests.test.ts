/*
 * Sends manifest requests through the Electron double as a page would, then looks at the files on
 * disk. Every test shares one window, one temporary folder and one registration of the handlers.
 * The path that a write returns is the only handle on a manifest, so it is passed on to the append
 * and hash requests.
 */
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test, vi } from 'vitest';
import { isManagedReadPath } from '../shell/files/managed-paths';
import { markTrustedWindow } from '../shell/ipc/trusted-senders';
import { BrowserWindow, ipcMain } from '../testing/electron-double';
import { sharedTemporaryFolder } from '../testing/temporary-folder';
import { registerExportManifests } from './export-manifests';

const window = new BrowserWindow();
markTrustedWindow(window as never);
const ask = (channel: string, ...args: unknown[]) => ipcMain.request(window.webContents, `export:${channel}`, args);
const writeManifest = (request: unknown) => ask('write-manifest', request);

const folder = sharedTemporaryFolder();
// Must be set before the first write, so that the manifest folder lies inside the test's own
// folder.
vi.stubEnv('TMPDIR', folder);
registerExportManifests();

// In the first case, trimming and replacing give "Trip--Rome--day-2", and merging the dashes gives
// "Trip-Rome-day-2". Dots survive, but slashes become dashes, so "../../evil" can't leave the
// folder.
test.each([
  [' Trip: Rome, day 2 ', 'Trip-Rome-day-2'],
  ['a'.repeat(90), 'a'.repeat(80)],
  ['../../evil', '..-..-evil'],
  ['  ', 'export'],
  [undefined, 'export'],
])('the manifest of the export %j is a file of its own', async (jobIdHint, name) => {
  const { manifestPath } = (await writeManifest({ jobIdHint, manifestJson: '{"frames": "für"}' })) as {
    manifestPath: string;
  };
  expect(path.dirname(manifestPath)).toBe(path.join(folder, 'lumarek-export-manifests'));
  expect(path.basename(manifestPath).replace(/^\d+-[a-z0-9]{1,8}-/, '')).toBe(`${name}.json`);
  expect(readFileSync(manifestPath, 'utf8')).toBe('{"frames": "für"}');
  expect(await isManagedReadPath(manifestPath)).toBe(true);
});

test('a manifest that comes in pieces is one file, and its hash that of the whole', async () => {
  const { manifestPath } = (await writeManifest({ manifestJson: '{"für"' })) as { manifestPath: string };
  // Sends one piece after the other, because a piece carries no position and lands at the current
  // end of the file.
  for (const piece of [':[1', ',2]', '}']) await ask('append-manifest', manifestPath, piece);
  expect(readFileSync(manifestPath, 'utf8')).toBe('{"für":[1,2]}');
  expect(await ask('hash-manifest', manifestPath)).toBe(createHash('sha256').update('{"für":[1,2]}').digest('hex'));
  rmSync(manifestPath);
  await expect(ask('append-manifest', manifestPath, '}')).rejects.toThrow('ENOENT');
  expect(existsSync(manifestPath)).toBe(false);
});

test('pieces go to manifests only', async () => {
  const other = path.join(folder, 'other.json');
  writeFileSync(other, '');
  for (const channel of ['append-manifest', 'hash-manifest']) {
    // The text is valid, so it is the path that gets refused: the file lies beside the manifest
    // folder, not in it.
    await expect(ask(channel, other, '{}')).rejects.toThrow('manifestPath is outside its required root.');
  }
  expect(readFileSync(other, 'utf8')).toBe('');
});

test('a manifest is a text', async () => {
  await expect(writeManifest({ manifestJson: {} })).rejects.toThrow('manifestJson must be a string.');
});
