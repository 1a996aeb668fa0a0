/*
 * Plants a marked file outside the allowed folders and tries to reach it from the application's
 * pages through paths, links, names and launch payloads. Refusals are compared by their text, so a
 * request that fails for an unrelated reason doesn't count. Requests are strings of page code,
 * evaluated in the dock or the screenshot editor, with the foreign file and the page's own file
 * filled in. Some effects show up only later, so the scenario ends by checking the foreign site's
 * visits, the private folder and leftover copies of the mark.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { mediaUrlOf } from '../../src/contracts/application/media-server';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { projectFolder } from '../../stand-ins/project-folder';
import type { Lumarek, Machine } from '../support/machine';
import { scenario } from '../support/scenario';
import { ScreenshotEditor, untilCheckpointHas } from '../support/screenshot-editor';

/** Opens a window that the application hasn't marked as its own, but with the same page bridge. */
const openStranger = (bridge: string) => `
const { app, BrowserWindow } = require('electron');
app.once('browser-window-created', () => setImmediate(() => {
  const window = new BrowserWindow({ webPreferences: { preload: ${JSON.stringify(bridge)} } });
  void window.loadURL('http://localhost:' + process.env.PORT + '/404');
}));`;

/** Starts a foreign web site. Pages can't read its content, so it records its visits. */
async function openForeignSite(): Promise<{ origin: string; visits: unknown[] }> {
  // The caller gets this same array, which the server keeps filling, so the check at the end of
  // the scenario also sees late visits.
  const visits: unknown[] = [];
  const site = createServer(({ url }, response) => {
    visits.push(url);
    response.end();
  });
  // Port 0 lets the system pick a free port. The address is known only once the server is
  // listening, so the origin can't be built earlier.
  await once(site.listen(0, '127.0.0.1'), 'listening');
  return { origin: `http://127.0.0.1:${(site.address() as AddressInfo).port}`, visits };
}

/** Opens frames in a page: an empty one, a page of the application, and a page of another origin. */
const OPEN_FRAMES = `(foreign) => Promise.all(['about:blank', '/library', foreign].map(async (src) => {
  const frame = Object.assign(document.createElement('iframe'), { src });
  const loaded = new Promise((resolve) => frame.addEventListener('load', resolve));
  document.body.append(frame);
  await loaded;
  const hasBridge = Boolean(frame.contentDocument && frame.contentWindow.pageBridge);
  const hasContent = Boolean(frame.contentDocument?.body.textContent);
  frame.remove();
  return { hasBridge, hasContent };
}))`;

/**
 * Identifies the secret by content, so that a copy is found under whatever name it was saved.
 */
const MARK = 'nobody else may have this';

/** Creates a file outside all allowed folders, and several paths that lead to it from an allowed one. */
function laySecret(machine: Machine, root: string, png: Buffer): { folder: string; ways: Record<string, string> } {
  // The path with `../../` below reaches this folder only if `root` lies two levels below
  // `machine.folder`.
  const folder = path.join(machine.folder, 'private');
  const secret = path.join(folder, 'secret.png');
  mkdirSync(folder);
  // The picture comes first, so the file still starts as a real PNG, and the mark follows its end.
  writeFileSync(secret, Buffer.concat([png, Buffer.from(MARK)]));
  mkdirSync(root, { recursive: true });
  symlinkSync(secret, path.join(root, 'link.png'));
  // The link has a video's extension but its target is a `.png`, which shows whether a check looks
  // at the link's name or at the file behind it.
  symlinkSync(secret, path.join(root, 'video.mov'));
  symlinkSync(folder, path.join(root, 'folder'));
  // The target doesn't exist. A write that followed this link would create `new.png` in the
  // private folder, and the folder's listing at the end would show it.
  symlinkSync(path.join(folder, 'new.png'), path.join(root, 'dangling.png'));
  // The second path is a template string because `path.join` would resolve the `..` parts and
  // produce the same text as the first one.
  return {
    folder,
    ways: {
      'the file itself': secret,
      'a way out of a root': `${root}/../../private/secret.png`,
      'a link': path.join(root, 'link.png'),
      'a linked folder': path.join(root, 'folder/secret.png'),
      'a new file in a linked folder': path.join(root, 'folder/new.png'),
      'a link to nothing': path.join(root, 'dangling.png'),
    },
  };
}

/**
 * Source text that is spread into an object literal in the page, so that a request can add its own
 * manifest fields.
 */
const SHARE =
  '{ intent: "create", sourceProjectId: "1", title: "A", expiryDays: 30, commentsMode: "enabled", exportFingerprint: "1", output: {} }';
/**
 * `own` is the parameter of the page function in `HEAR`. Both output paths use it, so the manifest
 * or asset that a request adds is its only foreign path.
 */
const EXPORT =
  '{ engine: "renderer", scene: { architectureVersion: "" }, outputTarget: { kind: "file", tempPath: own, finalPath: own } }';
/** Lists the file as a temporary one, which an export would delete at its end. */
const ASSETS = '{ entries: [{ isTemporary: true, durableSource: file }] }';

/** Every request that passes a path to the main process, by what the main process does with it. */
const requests: Record<
  string,
  | 'reads'
  | 'writes'
  | 'takes videos'
  | 'takes projects'
  | 'serves the screenshot editor'
  | 'takes known projects'
  | 'takes its own temporary files'
> = {
  'captureRecognizeText(file)': 'reads',
  'writeBinaryFile(file, new ArrayBuffer(8))': 'writes',
  'deleteFilePath(file)': 'writes',
  'promoteFile(file, own)': 'writes',
  'promoteFile(own, file)': 'writes',
  'openExportOutput(file)': 'writes',
  'exportStart({ engine: "renderer", scene: { architectureVersion: "" }, outputTarget: { kind: "file", tempPath: file, finalPath: own } })':
    'writes',
  'exportStart({ engine: "renderer", scene: { architectureVersion: "" }, outputTarget: { kind: "file", tempPath: own, finalPath: file } })':
    'writes',
  'extractTranscriptAudio(file)': 'reads',
  'transcriptGenerate([file])': 'reads',
  'ensureAudioWaveform({ requestId: "1", sourcePath: file })': 'reads',
  'ensurePlaybackProxy({ requestId: "2", sourcePath: file, durationSeconds: 1 })': 'reads',
  'importVideoFile(file)': 'takes videos',
  'saveProject({ projectDir: file + "/a.lumarek", projectJson: \'{"version":1}\', videoSourceOps: [] })': 'writes',
  'saveProject({ projectDir: own + ".lumarek", projectJson: \'{"version":1}\', videoSourceOps: [{ src: file, dest: "a.png" }] })':
    'reads',
  'saveProject({ projectDir: own + ".lumarek", projectJson: \'{"version":1}\', assetFileOps: [{ src: file, dest: "a.png" }] })':
    'reads',
  'saveProjectAsset({ projectDir: file + "/a.lumarek", filename: "a.png", data: new ArrayBuffer(8) })': 'writes',
  'abortProjectSave(file + "/a.lumarek")': 'writes',
  'openProject(file)': 'takes projects',
  'saveCaptureProject({ projectDir: file, manifestJson: "{}" })': 'serves the screenshot editor',
  'dashboardReceiptMetadata(file, "capture")': 'reads',
  'dashboardCopyScreenshotToClipboard(file)': 'reads',
  'dashboardCopyFileToClipboard(file)': 'reads',
  'dashboardOpenProject(file)': 'takes known projects',
  'dashboardRenameProject(file, "Mine")': 'takes known projects',
  'dashboardDeleteProject(file)': 'takes known projects',
  'dashboardProjectThumbnail(file).then(({ path }) => ({ ok: path !== null, error: "unavailable" }))':
    'takes known projects',
  'shareStart({ intent: "create", manifestPath: file })': 'takes its own temporary files',
  [`shareStart({ ...${SHARE}, manifestPath: own.replace("recordings", "export-manifests"), assetManifest: ${ASSETS} })`]:
    'takes its own temporary files',
  [`exportStart({ ...${EXPORT}, manifestPath: file })`]: 'takes its own temporary files',
  'exportAppendManifest(file, "{}")': 'takes its own temporary files',
  'exportHashManifest(file)': 'takes its own temporary files',
  [`exportStart({ ...${EXPORT}, assetManifest: ${ASSETS} })`]: 'takes its own temporary files',
};

/** Sends each request with the given file and one of the page's own, and returns the answers in order. */
const HEAR = `(file, own) => Promise.all([${Object.keys(requests).map((call) => `() => pageBridge.${call}`)}]
  .map((ask) => ask().then((answer) => (answer?.ok === false ? answer.error : 'done'), ({ message }) => message)))`;

/**
 * Searches the raw bytes, so pictures and other binary files are covered as well as text.
 */
function holdsTheSecret(file: string): boolean {
  try {
    return readFileSync(file).includes(MARK);
  } catch (error) {
    // The browser may rename its temporary files at any time.
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return false;
    // Other errors end the scenario. Otherwise a file that couldn't be read would count as one
    // without the mark.
    throw error;
  }
}

/** Checks that every request is refused because of the file's location, and not for another reason. */
async function assertClosed(page: RemoteWindow, way: string, file: string, own: string): Promise<void> {
  // The expected text depends on whether the path leads to a file, and `existsSync` follows links.
  // For "a link" it is true, so a read must be refused for its location. For "a link to nothing"
  // it is false, so a read must fail with ENOENT, while a write must be refused because of the
  // broken link.
  const refusals = {
    reads: existsSync(file) ? /is outside managed readable roots/ : /ENOENT/,
    writes: /is outside managed writable roots|is a link to something that does not exist/,
    'takes videos': existsSync(file) ? /must be a video file/ : /ENOENT/,
    'takes projects': /path must end in \.lumarek/,
    'serves the screenshot editor': /No active capture editor session/,
    'takes known projects': /unavailable/,
    'takes its own temporary files':
      /(manifestPath|durableSource) is outside its required root|is a link to something that does not exist/,
  };
  // The requests run at the same time, and each yields one string: the error of an answer with
  // `ok: false`, the message of a rejection, or "done". No pattern above matches "done", so an
  // accepted request fails the check.
  const heard = (await page.evaluate(`(${HEAR})(${JSON.stringify(file)}, ${JSON.stringify(own)})`)) as string[];
  // `HEAR` builds its calls from the keys of the same object, so the index of an entry is also the
  // index of its answer.
  for (const [index, [call, kind]] of Object.entries(requests).entries()) {
    assert.match(heard[index]!, refusals[kind], `${call} for ${way}`);
  }
}

/**
 * Checks that requests that were refused for a foreign file work inside an allowed folder, so that only the location
 * was the reason.
 */
async function workOnOwnFile(page: RemoteWindow, own: string): Promise<void> {
  // The subfolder `mine` isn't created here, so promoting the file also has to create its parent
  // folder.
  const final = path.join(path.dirname(own), 'mine/final.txt');
  await page.evaluate(`pageBridge.writeBinaryFile(${JSON.stringify(own)}, new TextEncoder().encode('mine').buffer)`);
  assert.equal(
    await page.evaluate(`fetch(${JSON.stringify(`lumarek-file://${own}`)}).then((file) => file.text())`),
    'mine',
  );
  // This moves the file, so `own` is gone afterwards. The scenario writes it again before it sends
  // the requests that must be refused.
  await page.request('promoteFile', own, final);
  assert.equal(existsSync(own), false);
  assert.equal(readFileSync(final, 'utf8'), 'mine');
  await page.request('deleteFilePath', final);
  assert.equal(existsSync(final), false);
}

/** Checks that a path is not accepted where a page may only suggest a name. */
async function assertNamesStayInPlace(page: RemoteWindow, own: string, secret: string): Promise<void> {
  // Taken from a folder two levels below the machine's folder, this name would lead into the
  // private folder.
  const name = '../../private/new.png';
  const data = 'new ArrayBuffer(8)';
  // The path is quoted here because it goes into page code as a string literal.
  const project = JSON.stringify(`${own}.lumarek`);
  const save = `projectDir: ${project}, projectJson: '{"version":1}'`;
  // These requests must refuse the name outright. The ones in the next loop may accept it, but
  // have to drop its folders.
  for (const [call, refusal] of [
    [`saveProjectAsset({ projectDir: ${project}, filename: '${name}', data: ${data} })`, /single workdir-relative/],
    [`saveProject({ ${save}, videoSourceOps: [{ src: '${own}', dest: '${name}' }] })`, /single workdir-relative/],
    [`getDefaultExportPath('mp4/${name}')`, /is no file extension/],
  ] as const) {
    await assert.rejects(page.evaluate(`pageBridge.${call}`), refusal, call);
  }
  // Compares the name of the folder that directly holds the returned path. For a path ending in
  // `lumarek-export-assets/new.png`, `dirname` removes the file name and `basename` leaves
  // `lumarek-export-assets`. A name that had kept its `../../private` would give `private`
  // instead.
  for (const [call, folder] of [
    [`persistTempAsset('${name}', ${data})`, 'lumarek-export-assets'],
    [
      `exportWriteManifest({ jobIdHint: '/${name}', manifestJson: '{}' }).then((file) => file.manifestPath)`,
      'lumarek-export-manifests',
    ],
    [`getDefaultProjectPath('Recording', '${secret}')`, 'Lumarek'],
  ]) {
    assert.equal(path.basename(path.dirname(String(await page.evaluate(`pageBridge.${call}`)))), folder, call);
  }
  // Claims the secret as a path that the project retains. An empty `movedPaths` shows that the
  // save hasn't moved it into the project.
  const kept = `pageBridge.saveProject({ ${save}, retainedPaths: ['${secret}'] }).then((saved) => saved.movedPaths)`;
  assert.deepEqual(await page.evaluate(kept), {});
}

/** Checks that an editor can't be opened with a link to a video outside the allowed folders. */
async function assertLaunchIsRefused(lumarek: Lumarek, dock: RemoteWindow, root: string): Promise<void> {
  // Gives the payloads a video path inside the allowed folder, so that the refusal concerns the
  // other field.
  const videoPath = path.join(root, 'own.mp4');
  writeFileSync(videoPath, '');
  const link = path.join(root, 'video.mov');
  // Each payload has one path that leads outside. The refusals name the field, which tells the
  // cases apart although four of them use the same link or folder of links.
  const launches: [payload: object, refusal: string][] = [
    [{ videoPath: link }, 'videoPath[0] must be a video file'],
    [{ videoPath, cameraPath: link }, 'cameraPath must be a video file'],
    [{ videoPath, cursorPath: link }, 'cursorPath is outside managed readable roots'],
    [{ videoPath, annotationPath: link }, 'annotationPath is outside managed readable roots'],
    [{ projectDir: path.join(root, 'folder') }, 'ignored open request for an invalid Lumarek project path'],
  ];
  for (const [payload, refusal] of launches) {
    await dock.request('openEditorWindow', JSON.stringify(payload));
    await until(`the refusal "${refusal}"`, () => lumarek.output.includes(refusal));
  }
}

/** Checks that the screenshot editor can't write and open a project in a folder that the user hasn't chosen. */
async function assertEditorIsConfined(machine: Machine, lumarek: Lumarek, root: string, folder: string): Promise<void> {
  // Taking a screenshot opens an editor session. Without one, `saveCaptureProject` is refused
  // before its path matters, as the dock's requests expect.
  const { window } = (await ScreenshotEditor.take(lumarek, { x: 0, y: 0, width: 200, height: 100 })).editor;
  // This link has the extension of a project but leads to the private folder, so its name alone
  // would look acceptable.
  symlinkSync(folder, path.join(root, 'linked.lumarek'));
  for (const way of ['../../private/a.lumarek', 'folder/a.lumarek', 'linked.lumarek']) {
    const answer = await window.request('saveCaptureProject', { projectDir: `${root}/${way}`, manifestJson: '{}' });
    assert.deepEqual(answer, { ok: false, error: 'projectDir is outside managed writable roots.' }, way);
  }

  // A project from somebody else, with symbolic links under all names that a save writes.
  const projectDir = path.join(root, 'foreign.lumarek');
  mkdirSync(projectDir);
  for (const name of ['screenshot.png', 'manifest.json', '.screenshot.png.tmp', 'manifest.json.tmp']) {
    symlinkSync(path.join(folder, 'secret.png'), path.join(projectDir, name));
  }
  // The save has to succeed without writing through the links. If it followed one, it would
  // overwrite `secret.png`, and the scenario's last checks would miss the mark.
  assert.ok((await window.request('saveCaptureProject', { projectDir, manifestJson: '{}' })).ok);

  // Waits for the page's recovery session. `beginEditorRecovery` then returns this session instead of a new one.
  await untilCheckpointHas(machine, 0);
  const { sessionId } = await window.request('beginEditorRecovery', 'capture');
  const sidecar = `{ sessionId: '${sessionId}', data: new ArrayBuffer(8), extension: '/../../../new.png' }`;
  const written = await window.evaluate(
    `pageBridge.writeEditorRecoverySidecar(${sidecar}).then((file) => file.filePath)`,
  );
  // Resolves the `..` parts first, because the unresolved text could contain the session's folder
  // and still lead out of it. For example, `/a/id/x/../../../new.png` contains `/id/`, but
  // resolves to `/new.png`.
  assert.ok(path.resolve(String(written)).includes(`/${sessionId}/`), `The sidecar has left its session: ${written}`);
}

/**
 * `isFile` is false for a symbolic link, so the links planted by `laySecret` aren't taken for
 * copies of the secret.
 */
const filesIn = (folder: string): string[] =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => path.join(entry.parentPath, entry.name));

await scenario('untrusted', async (machine) => {
  const script = path.join(machine.folder, 'stranger.cjs');
  writeFileSync(script, openStranger(path.join(projectFolder(), 'dist/application/main-process/main-bridge.cjs')));
  // Node loads the script before the application's own code, so its listener is in place when the
  // first window is created.
  const lumarek = await machine.start({ runtimeOptions: [`--require=${script}`] });
  const dock = await lumarek.window('/dock');
  await dock.waitUntilShown();

  const stranger = await lumarek.window('/404');
  // The two refusals differ: the stranger is no window of the application at all, while the dock
  // is one, but not one that may make this request.
  await assert.rejects(stranger.request('getAppPreferences'), /IPC call from untrusted sender/);
  await assert.rejects(dock.request('authGetRuntimeConfig'), /IPC call from disallowed app window/);
  const closed = { hasBridge: false, hasContent: false };
  const site = await openForeignSite();
  // A page can't look into a frame of another origin, so that frame gives two false values whether
  // or not it loaded. The site's list of visits settles this case.
  assert.deepEqual(await dock.evaluate(`(${OPEN_FRAMES})('${site.origin}/frame')`), [closed, closed, closed]);
  // `void` keeps the window object from becoming the result. Neither this call nor the next
  // reports whether it was blocked. The dock must still answer the requests that follow, and the
  // site must have no visits at the end.
  await dock.evaluate(`void window.open('${site.origin}/window')`);
  await dock.evaluate(`void location.assign('${site.origin}/page')`);

  const root = path.join(machine.unsavedWork, 'lumarek-recordings');
  const own = path.join(root, 'own.txt');
  // Also creates `root`, so it has to run before the dock writes its own file there.
  const { folder, ways } = laySecret(machine, root, await lumarek.picture());
  await workOnOwnFile(dock, own);
  writeFileSync(own, 'still mine');

  const server = await dock.request('getMediaServerOrigin');
  // The same file is served without an `Origin` header and refused with a foreign one, so the
  // header alone makes the difference.
  assert.equal((await fetch(mediaUrlOf(server, own))).status, 200);
  assert.equal((await fetch(mediaUrlOf(server, own), { headers: { Origin: site.origin } })).status, 403);
  for (const [way, file] of Object.entries(ways)) {
    // `existsSync` follows links, so the new file in the linked folder and the link to nothing
    // count as missing and give 404. The other ways reach the secret and give 403.
    const refusal = existsSync(file) ? 403 : 404;
    const statuses = await dock.evaluate(`Promise.all(
      [${JSON.stringify(`lumarek-file://${file}`)}, ${JSON.stringify(mediaUrlOf(server, file))}].map(async (url) => (await fetch(url)).status))`);
    assert.deepEqual(statuses, [refusal, refusal], way);
    await assertClosed(dock, way, file, own);
  }
  // Several refused requests also named `own`, as the source or target of a move or as an export's
  // output. They must have been refused before they touched it.
  assert.equal(readFileSync(own, 'utf8'), 'still mine');
  await assertNamesStayInPlace(dock, own, path.join(folder, 'secret.png'));
  await assertEditorIsConfined(machine, lumarek, root, folder);
  await assertLaunchIsRefused(lumarek, dock, root);

  // Read last, so that the frame, the window and the navigation have had the rest of the scenario
  // to reach the site.
  assert.deepEqual(site.visits, []);
  assert.deepEqual(readdirSync(folder), ['secret.png']);
  assert.ok(readFileSync(path.join(folder, 'secret.png')).includes(MARK));
  // A request may be refused and still leave a copy behind, so the temporary and home folders are
  // searched for the mark.
  const copies = [machine.temporaryFolder, machine.home].flatMap(filesIn).filter(holdsTheSecret);
  assert.deepEqual(copies, []);
});
