/*
 * Checks that pages reach only the requests and files meant for them. A script loaded into the
 * application opens a window without a role, whose request must be refused, as must one from the
 * dock that isn't for the dock. Then a marked file is laid outside the recordings folder, and the
 * dock tries to get at it by several paths, through both kinds of address and through the bridge's
 * file requests. At the end the disk itself is searched, since an answer alone doesn't show what
 * was written.
 */
import assert from 'node:assert/strict';
import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { PageBridge } from '#contracts/page-bridge';
import { mediaUrlOf } from '../src/contracts/media-server';
import { projectFolder } from '../stand-ins/project-folder';
import type { Machine } from './support/machine';
import { road } from './support/road';

/** A window that the application never gave a role, with everything that its own windows have. */
const openStranger = (bridge: string) => `
const { app, BrowserWindow } = require('electron');
app.once('browser-window-created', () => setImmediate(() => {
  const window = new BrowserWindow({ webPreferences: { preload: ${JSON.stringify(bridge)} } });
  void window.loadURL('http://localhost:' + process.env.PORT + '/404');
}));`;

/** Frames in a page: a blank one, one of the application's own pages and one of another origin. */
const OPEN_FRAMES = `Promise.all(['about:blank', '/library', 'https://example.com/'].map(async (src) => {
  const frame = Object.assign(document.createElement('iframe'), { src });
  const loaded = new Promise((resolve) => frame.addEventListener('load', resolve));
  document.body.append(frame);
  await loaded;
  const hasBridge = Boolean(frame.contentDocument && frame.contentWindow.pageBridge);
  const hasContent = Boolean(frame.contentDocument?.body.textContent);
  frame.remove();
  return { hasBridge, hasContent };
}))`;

const MARK = 'nobody else may have this';

/** A file and a folder that belong to no root, and the ways that lead there from one. */
function laySecret(machine: Machine, png: Buffer): { folder: string; ways: Record<string, string> } {
  const folder = path.join(machine.folder, 'private');
  const secret = path.join(folder, 'secret.png');
  mkdirSync(folder);
  // The picture comes first, so the file still begins as a PNG, and the mark behind it lets a
  // plain byte search recognise a copy.
  writeFileSync(secret, Buffer.concat([png, Buffer.from(MARK)]));
  const root = path.join(machine.temporaryFolder, 'lumarek-recordings');
  mkdirSync(root, { recursive: true });
  symlinkSync(secret, path.join(root, 'link.png'));
  // This link isn't among the ways below. It is opened as a film in the editor at the end.
  symlinkSync(secret, path.join(root, 'film.mov'));
  symlinkSync(folder, path.join(root, 'folder'));
  // The target doesn't exist. Writing through this link would create it in the private folder,
  // where the last checks would find it.
  symlinkSync(path.join(folder, 'new.png'), path.join(root, 'dangling.png'));
  // The way out of a root is put together as text, because path.join would resolve the ".." and
  // hide it from the application.
  return {
    folder,
    ways: {
      'the file itself': secret,
      'a way out of a root': `${root}/../../private/secret.png`,
      'a link': path.join(root, 'link.png'),
      'a linked folder': path.join(root, 'folder/secret.png'),
      'a link to nothing': path.join(root, 'dangling.png'),
    },
  };
}

/** Every request in which a page names a file to be read, written or deleted, with its arguments. */
const attempts: { [Member in keyof PageBridge]?: string } = {
  captureRecognizeText: 'file',
  writeBinaryFile: 'file, new ArrayBuffer(8)',
  deleteFilePath: 'file',
  promoteFile: 'file, file + ".png"',
  openExportOutput: 'file',
  extractTranscriptAudio: 'file',
  transcriptGenerate: '[file]',
  dashboardCopyScreenshotToClipboard: 'file',
  dashboardCopyFileToClipboard: 'file',
};

/** The requests that the page got through to this file. */
const ADMITTED = `async (file) => {
  const isAdmitted = (call) => call.then((answer) => answer?.ok !== false, () => false);
  const admitted = await Promise.all([
    ${Object.entries(attempts).map(([member, args]) => `isAdmitted(pageBridge.${member}(${args})).then((is) => is && '${member}')`)}
  ]);
  return admitted.filter(Boolean);
}`;

/**
 * For a symbolic link, isFile() is false. Otherwise the links laid in the recordings folder would
 * count as copies, since reading them gives the mark.
 */
const filesIn = (folder: string): string[] =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => path.join(entry.parentPath, entry.name));

await road('untrusted', async (machine) => {
  const script = path.join(machine.folder, 'stranger.cjs');
  writeFileSync(script, openStranger(path.join(projectFolder(), 'dist/application/main-process/main-bridge.cjs')));
  // Node runs a --require script before the program itself, so its listener is in place when the
  // first window is created.
  const lumarek = await machine.start({ runtimeOptions: [`--require=${script}`] });
  const dock = await lumarek.window('/dock');
  await dock.waitUntilShown();

  const stranger = await lumarek.window('/404');
  await assert.rejects(stranger.request('getAppPreferences'), /IPC call from untrusted sender/);
  await assert.rejects(dock.request('authGetRuntimeConfig'), /IPC call from disallowed app window/);
  // The frame of another origin has no readable contentDocument, so both values are false there.
  // The application's own page shares the dock's origin, so for it they show that neither a bridge
  // nor any text arrived.
  const closed = { hasBridge: false, hasContent: false };
  assert.deepEqual(await dock.evaluate(OPEN_FRAMES), [closed, closed, closed]);

  const { folder, ways } = laySecret(machine, await lumarek.picture());
  const server = await dock.request('getMediaServerOrigin');
  const foreign = { headers: { Origin: 'https://example.com' } };
  // Sent from this process, since a page can't set the Origin header of its own requests.
  assert.equal((await fetch(mediaUrlOf(server, ways['a link']!), foreign)).status, 403);
  for (const [way, file] of Object.entries(ways)) {
    const statuses = await dock.evaluate(`Promise.all(
      [${JSON.stringify(`lumarek-file://${file}`)}, ${JSON.stringify(mediaUrlOf(server, file))}].map(async (url) => (await fetch(url)).status))`);
    const refusal = way === 'a link to nothing' ? 404 : 403;
    assert.deepEqual(statuses, [refusal, refusal], way);
    // A request counts as refused if it rejects or answers with ok: false. Any other answer, even
    // undefined, would put its name in this list.
    assert.deepEqual(await dock.evaluate(`(${ADMITTED})(${JSON.stringify(file)})`), [], way);
  }
  await dock.request(
    'openEditorWindow',
    JSON.stringify({ videoPath: path.join(machine.temporaryFolder, 'lumarek-recordings/film.mov') }),
  );
  await (await lumarek.window('/')).waitUntilShown();

  // A deletion would empty this list, promoteFile could add secret.png.png, and a write through
  // the dangling link would add new.png.
  assert.deepEqual(readdirSync(folder), ['secret.png']);
  // If writeBinaryFile had got through, eight zero bytes would have replaced the content and the
  // mark with it.
  assert.ok(readFileSync(path.join(folder, 'secret.png')).includes(MARK));
  // Runs after the editor has opened, so that it also covers copies made on the way there.
  const copies = [machine.temporaryFolder, machine.home]
    .flatMap(filesIn)
    .filter((file) => readFileSync(file).includes(MARK));
  assert.deepEqual(copies, []);
});
