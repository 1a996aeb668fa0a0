/*
 * Checks access to files that may lie outside the managed roots: PNG files, files of recents, and
 * videos that are copied when a page names them. One folder is registered as a root, while the
 * chosen folder stays outside and one video in it belongs to a recent. The tests share these files
 * and the counter of list calls, so their order matters: the last one deletes the recent's video
 * and expects the first list call.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import type { DashboardReceipt } from '#contracts/library/dashboard';
import { app } from '../../testing/electron-double';
import { provideTool } from '../../testing/provide-helper';
import { providePartialServices } from '../../testing/provide-partial-services';
import { sharedTemporaryFolder } from '../../testing/temporary-folder';
import { getTempAssetRoot } from './managed-folders';
import { registerManagedRoot } from './managed-paths';
import {
  assertDashboardReceiptReadPath,
  assertManagedPngReadPath,
  copyIntoManagedTempIfNeeded,
} from './readable-files';

const home = sharedTemporaryFolder();
const at = (...names: string[]) => path.join(home, ...names);
let lookUps = 0;

beforeAll(async () => {
  app.paths.userData = at('data');
  for (const folder of ['root/folder.png', 'chosen', 'data']) mkdirSync(at(folder), { recursive: true });
  for (const file of [
    'root/shot.PNG',
    'root/photo.jpg',
    'chosen/video.mp4',
    'chosen/neighbour.mp4',
    'chosen/notes.txt',
  ]) {
    // Each file contains its own relative name, so a copy can be traced to its source.
    writeFileSync(at(file), file);
  }
  symlinkSync(at('root/photo.jpg'), at('root/disguised.png'));
  symlinkSync(at('chosen/notes.txt'), at('chosen/disguised.mp4'));
  mkdirSync(at('chosen/folder.mp4'));
  await registerManagedRoot(at('root'));

  providePartialServices({
    receipts: {
      // Compares the exact text, so a path is only recognized after "." and ".." were resolved.
      ownsFile: (file) => file === at('chosen/video.mp4'),
      list: async (): Promise<DashboardReceipt[]> => {
        lookUps++;
        return [];
      },
    },
  });
});

test('a PNG is told by its real path and must be a file', async () => {
  await expect(assertManagedPngReadPath(at('root/shot.PNG'), 'pngPath')).resolves.toBe(at('root/shot.PNG'));
  // The link's name ends in ".png", but its real path ends in ".jpg", and that decides.
  await expect(assertManagedPngReadPath(at('root/disguised.png'), 'pngPath')).rejects.toThrow(
    'pngPath must be a PNG file.',
  );
  // A folder passes both the root check, which accepts folders, and the extension check, so only
  // the last check refuses it.
  await expect(assertManagedPngReadPath(at('root/folder.png'), 'pngPath')).rejects.toThrow('pngPath must be a file.');
});

test("a recent's own file is readable outside the roots, its neighbour is not", async () => {
  await expect(assertDashboardReceiptReadPath(`${home}/chosen/./video.mp4`, 'assetPath')).resolves.toBe(
    at('chosen/video.mp4'),
  );
  await expect(assertDashboardReceiptReadPath(at('chosen/neighbour.mp4'), 'assetPath')).rejects.toThrow(
    'assetPath is outside managed readable roots.',
  );
  expect(lookUps).toBe(0);
});

test("a way back through a link leads to the recent's file, not to another of its name", async () => {
  mkdirSync(at('private/inner'), { recursive: true });
  writeFileSync(at('private/video.mp4'), 'private');
  symlinkSync(at('private/inner'), at('chosen/link'));
  // On disk, the link leads to "private/inner", so ".." after it means "private", which has a
  // video of the same name. As text, the path is "chosen/video.mp4", which the recent owns, and
  // that one must be returned.
  await expect(assertDashboardReceiptReadPath(`${home}/chosen/link/../video.mp4`, 'filePath')).resolves.toBe(
    at('chosen/video.mp4'),
  );
});

test('a file that pages may read is used in place, a video elsewhere is copied', async () => {
  // The extension matters only for copying, so a JPEG inside a root is accepted although a video
  // was asked for.
  await expect(copyIntoManagedTempIfNeeded(at('root/photo.jpg'), 'videoPath[0]')).resolves.toBe(at('root/photo.jpg'));

  const copy = await copyIntoManagedTempIfNeeded(at('chosen/neighbour.mp4'), 'videoPath[0]');
  expect(path.dirname(copy)).toBe(getTempAssetRoot());
  expect(path.basename(copy)).toMatch(/^\d+-[0-9a-z]+-neighbour\.mp4$/);
  expect(readFileSync(copy, 'utf8')).toBe('chosen/neighbour.mp4');
});

// The three cases fail for different reasons: a wrong extension, a link whose real path has a
// wrong extension, and a folder named like a video.
test.each(['notes.txt', 'disguised.mp4', 'folder.mp4'])('%s outside the roots is never copied', async (name) => {
  await expect(copyIntoManagedTempIfNeeded(at('chosen', name), 'videoPath[0]')).rejects.toThrow(
    'videoPath[0] must be a video file',
  );
});

test('on macOS a video is cloned, once for all who ask meanwhile, and copied where that fails', async () => {
  vi.stubEnv('LUMAREK_PLATFORM', 'darwin');
  onTestFinished(() => void vi.unstubAllEnvs());
  const source = at('chosen/neighbour.mp4');
  const copy = () => copyIntoManagedTempIfNeeded(source, 'videoPath[0]');
  // Logs the option and the source of each call before copying, so the log shows how often cp ran.
  provideTool(home, 'cp', `echo "$1 $2" >> '${home}/clones'; /bin/cp "$2" "$3"`);
  // The second request finds the first one's promise by source path and waits for it. Both get the
  // same path, and the log has one line.
  const [first, second] = await Promise.all([copy(), copy()]);
  expect(second).toBe(first);
  expect(readFileSync(at('clones'), 'utf8')).toBe(`-c ${source}\n`);
  expect(readFileSync(first, 'utf8')).toBe('chosen/neighbour.mp4');

  provideTool(home, 'cp', 'echo "clonefile failed: Operation not supported" >&2; exit 1');
  // A finished copy is forgotten, so this call starts a new one. The failed clone must still end
  // in a complete copy.
  expect(readFileSync(await copy(), 'utf8')).toBe('chosen/neighbour.mp4');

  const before = readdirSync(getTempAssetRoot());
  // Leaves a partial file behind and fails for lack of space. This error must reach the caller,
  // and the partial file must be deleted.
  provideTool(home, 'cp', 'echo half > "$3"; echo "cp: $3: No space left on device" >&2; exit 1');
  await expect(copy()).rejects.toThrow('No space left');
  expect(readdirSync(getTempAssetRoot())).toEqual(before);
});

test("a recent's file that is gone fails with ENOENT, and the recents are looked through", async () => {
  // The recent still owns the path, so the refusal is dropped and the second lookup of the real
  // path fails. That failure starts the list call counted below.
  rmSync(at('chosen/video.mp4'));
  await expect(assertDashboardReceiptReadPath(at('chosen/video.mp4'), 'assetPath')).rejects.toMatchObject({
    code: 'ENOENT',
  });
  expect(lookUps).toBe(1);
});
