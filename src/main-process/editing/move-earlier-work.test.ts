/*
 * Checks the move of unsaved work with real files in a temporary folder, from a first attempt, in
 * which one entry is blocked, to a second that completes it. The recovery manager then opens the
 * moved session, which shows that the paths in its files lead to the new places.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterEach, expect, test, vi } from 'vitest';
import { getLocalFileUrl } from '../local-file-url';
import { getEditorRecoveryRoot } from '../shell/files/managed-folders';
import { app } from '../testing/electron-double';
import { temporaryFolder } from '../testing/temporary-folder';
import { moveEarlierWork } from './move-earlier-work';
import { EditorRecoveryManager } from './recovery/recovery-manager';

afterEach(() => vi.unstubAllEnvs());

test('the work of an earlier version is offered with its files, which no longer lie where macOS deletes them', async () => {
  const folder = temporaryFolder();
  const at = (...names: string[]) => path.join(folder, ...names);
  const writeJson = (filePath: string, content: unknown) => {
    mkdirSync(path.dirname(filePath), { recursive: true });
    writeFileSync(filePath, JSON.stringify(content));
  };
  app.paths.userData = at('Application Support');
  // Recreates the temporary folder of macOS: a symbolic link whose target path starts with "/private".
  mkdirSync(at('private/var'), { recursive: true });
  symlinkSync(at('private/var'), at('var'));
  // `os.tmpdir()` reads this variable, so the code under test gets the path of the link, not the
  // real one.
  vi.stubEnv('TMPDIR', at('var'));
  const video = 'lumarek-recordings/sck-17.mp4';
  const picture = 'lumarek-export-assets/sky.png';
  // Writes its own name into a file, so that its content identifies it after the move.
  for (const name of [video, picture, 'lumarek-share-exports/job/export.mp4']) writeJson(at('var', name), name);
  const session = path.join(getEditorRecoveryRoot(), 'session');
  const now = new Date().toISOString();
  // Names the video once through the link and once by its real path, since both forms must be
  // replaced.
  writeJson(path.join(session, 'session.json'), {
    schemaVersion: 1,
    sessionId: 'session',
    kind: 'recording',
    title: 'Walk',
    status: 'recoverable',
    createdAtIso: now,
    updatedAtIso: now,
    launchPayload: JSON.stringify({ videoPath: at('var', video) }),
    failedGenerations: [],
    ownedPaths: [at('private/var', video)],
  });
  writeJson(path.join(session, 'current.json'), { picture: getLocalFileUrl(at('var', picture)) });

  // Adds a file that can't be moved, which must not block the others.
  const taken = 'lumarek-recordings/taken/file';
  // A folder can't be renamed onto one that isn't empty, so having `taken` in both places blocks
  // its move.
  for (const root of [at('var'), path.join(app.paths.userData, 'unsaved-work')])
    writeJson(path.join(root, taken), root);

  await expect(moveEarlierWork()).rejects.toThrow('ENOTEMPTY');
  expect(readdirSync(at('var/lumarek-recordings'))).toEqual(['taken']);
  // Clears the obstacle, so that the second attempt can also remove the old folder.
  rmSync(at('var/lumarek-recordings/taken'), { recursive: true });
  await moveEarlierWork();
  expect(existsSync(at('var/lumarek-recordings'))).toBe(false);
  const manager = new EditorRecoveryManager();
  await manager.initialize();
  const launch = (await manager.openLatest())!;
  const { videoPath } = JSON.parse(launch.launchPayload);
  const pictureUrl: string = JSON.parse(launch.checkpointJson!).picture;
  expect(readFileSync(videoPath, 'utf8')).toContain(video);
  // `replace` changes only the first match, the start of the URL's scheme, and leaves the folder
  // name `lumarek-export-assets` intact.
  expect(readFileSync(fileURLToPath(pictureUrl.replace('lumarek-', '')), 'utf8')).toContain(picture);
  expect([...manager.getLeasedPaths()]).toEqual([videoPath]);
  expect(existsSync(path.join(app.paths.userData, 'unsaved-work/lumarek-share-exports/job/export.mp4'))).toBe(true);
});
