/** Runs editor sessions without a browser. The disk of the main process is a map. */
import { onTestFinished, vi } from 'vitest';
import { mediaUrlOf } from '#contracts/application/media-server';
import { assetSourceToPath } from '#page-services/media/local-asset-url';
import { DEFAULT_APP_PREFERENCES } from '#page-services/preferences/preferences-store';
import { type BridgeAnswers, installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import type { RecordingProjectState } from '../../document/recording-project';
import { createEditor } from '../../editor/editor';
import { createEditorSession } from '../editor-session';

/**
 * Only the beginning of the token that a bench uses. Each bench appends a random name to it.
 */
export const MEDIA_TOKEN = 'token-of-this-run';

/** Returns the content of a playable test file. The fake video element uses the content as metadata. */
export const video = (duration: number, videoWidth = 1280, videoHeight = 720) =>
  JSON.stringify({ duration, videoWidth, videoHeight });

/** Creates a promise that the test resolves. */
export function createDelay<Value = void>() {
  // Already assigned when the function returns, because a promise runs its executor immediately.
  let resolve!: (value: Value) => void;
  const promise = new Promise<Value>((settle) => {
    resolve = settle;
  });
  return { promise, resolve };
}

/**
 * Must be called inside a running test, because it replaces globals and registers their cleanup
 * with `onTestFinished`. The disk outlives a single editor: whatever one editor wrote is there for
 * the next one that `open` or `recover` creates.
 */
export function createSessionBench(files: Record<string, string>) {
  const disk = new Map(Object.entries(files).map(([filePath, text]) => [filePath, new Blob([text])]));
  // Assets that were sent ahead of a save. `saveProject` moves them into the project folder, and
  // `abortProjectSave` throws them away.
  const staged = new Map<string, Blob>();
  const streams = new Map<string, BlobPart[]>();
  // Taken before the global is replaced further down. Otherwise `fetchFromDisk` would call itself
  // endlessly for `blob:` and `data:` URLs.
  const realFetch = fetch;
  const newName = () => crypto.randomUUID().slice(0, 8);

  async function fetchFromDisk(url: string): Promise<Response> {
    if (/^(blob|data):/.test(url)) return realFetch(url);
    // URLs of the media server carry the file path in their `path` parameter. Other URLs are
    // converted by the page's own helper.
    const filePath = url.startsWith('http:') ? new URL(url).searchParams.get('path')! : assetSourceToPath(url);
    // Continues at once if the test has set no delay for this path.
    await bench.delays.get(filePath);
    const content = disk.get(filePath);
    return new Response(content, { status: content ? 200 : 404 });
  }

  // Setting `src` reads the file as JSON and copies its fields, such as `duration`, onto the
  // element before `onloadedmetadata` is called. A missing file or one that isn't JSON leads to
  // `onerror`, which is how a test gets an unplayable video.
  function createVideoElement() {
    const element = {
      onloadedmetadata() {},
      onerror() {},
      removeAttribute() {},
      // The fake element also replaces a canvas. Without a context, text can't be measured.
      getContext: () => null,
      load() {},
      set src(url: string) {
        fetchFromDisk(url)
          .then((response) => response.json())
          .then(
            (metadata) => Object.assign(element, metadata).onloadedmetadata(),
            () => element.onerror(),
          );
      },
    };
    return element;
  }

  const bench = {
    disk,
    /** Promises that delay the reading of files, by file path. */
    delays: new Map<string, Promise<void>>(),
    /** Folder that the user picks in the next dialog. Null cancels it. */
    chosenFolder: '/Walk.lumarek' as string | null,
    checkpointJson: null as string | null,
    readText: async (url: string) => (await fetchFromDisk(url)).text(),
    open,
    /** Opens a new editor with the last checkpoint, as after a crash. */
    recover: () => open({ recoveryMode: true, recoveryCheckpoint: JSON.parse(bench.checkpointJson!) }),
  };
  // A function, so that each dialog sees the folder that the test has set by then.
  const choose = () => ({ canceled: !bench.chosenFolder, projectDir: bench.chosenFolder });

  // Checks for a newer version first, then places the files, writes the project with their final
  // names, and at last clears out assets that the new version doesn't use. Null means that the
  // save was called off and nothing was changed.
  const saveProject: BridgeAnswers['saveProject'] = async ({ projectDir, projectJson, videoSourceOps, ...request }) => {
    const replaced = await disk.get(`${projectDir}/project.json`)?.text();
    // Acts like a user who keeps the version that somebody else has saved since.
    if (replaced && request.knownSavedAt && JSON.parse(replaced).savedAt !== request.knownSavedAt) return null;
    const assets = `${projectDir}/assets/`;
    const assetPathsByDest: Record<string, string> = {};
    // Each placed file gets a fresh name, for example `assets/g-1a2b3c4d-logo.png`, so a save
    // never writes over an asset of the version before. A source that no longer exists makes the
    // save fail.
    const place = (name: string, content: Blob | undefined) => {
      if (!content) throw new Error(`The source of ${name} is gone.`);
      assetPathsByDest[name] = `${assets}g-${newName()}-${name}`;
      disk.set(assetPathsByDest[name], content);
    };
    for (const [name, content] of staged) place(name, content);
    staged.clear();
    for (const { src, dest } of [...videoSourceOps, ...(request.assetFileOps ?? [])]) {
      // A file that is already among this project's assets keeps its path. Anything else, such as
      // `/tmp/screen.mp4`, is copied in.
      if (src.startsWith(assets) && disk.has(src)) assetPathsByDest[dest] = src;
      else place(dest, disk.get(src));
    }
    // The project refers to assets by the requested name. A quoted string that equals such a name
    // is replaced by the placed one: "logo.png" becomes "g-1a2b3c4d-logo.png". `Object.hasOwn`
    // keeps a string like "constructor" from matching an inherited member.
    const text = projectJson.replace(/"([\w.-]+)"/g, (whole, name) =>
      Object.hasOwn(assetPathsByDest, name) ? `"${assetPathsByDest[name]!.slice(assets.length)}"` : whole,
    );
    disk.set(`${projectDir}/project.json`, new Blob([text]));
    const movedPaths: Record<string, string> = {};
    // Walks over a copy, because the loop deletes entries and adds others, and a map would also
    // visit the added ones.
    for (const [filePath, content] of [...disk]) {
      if (!filePath.startsWith(assets) || Object.values(assetPathsByDest).includes(filePath)) continue;
      disk.delete(filePath);
      // Unused assets vanish unless the page asked to retain them. Those move to `/tmp`, and
      // `movedPaths` tells the page where each one went.
      if (!request.retainedPaths?.includes(filePath)) continue;
      movedPaths[filePath] = `/tmp/${newName()}`;
      disk.set(movedPaths[filePath], content);
    }
    // Follows the order of the request, so the indexes of the videos stay the same.
    const videoSourcePaths = videoSourceOps.map(({ dest }) => assetPathsByDest[dest]!);
    return { success: true, videoSourcePaths, assetPathsByDest, movedPaths };
  };

  const store = (content: BlobPart[], extension: string) => {
    const filePath = `/tmp/${newName()}.${extension}`;
    disk.set(filePath, new Blob(content));
    return { filePath };
  };
  // Metadata is cached by URL, and other tests have other videos at the same paths. Each test therefore has its own
  // token.
  const server = { origin: 'http://127.0.0.1:1', token: MEDIA_TOKEN + newName() };
  const mainProcess: BridgeAnswers = {
    getAppPreferences: () => ({ ...DEFAULT_APP_PREFERENCES, autoGenerateZooms: true, autoGenerateTranscript: true }),
    getMediaServerOrigin: () => server,
    getPathForFile: (file) => `/Videos/${(file as File).name}`,
    showEditorWindow() {},
    openEditorWindow() {},
    beginEditorRecovery: () => ({ sessionId: 'session' }),
    rebaseEditorRecovery: () => ({ ok: true }),
    writeEditorRecoverySidecar: ({ data, extension }) => store([data], extension),
    writeEditorRecoveryCheckpoint({ checkpointJson }) {
      // Replaces the previous checkpoint, so `recover` starts from the latest one.
      bench.checkpointJson = checkpointJson;
      return { changed: true };
    },
    // Chunks are collected under the token until the stream is finished, and only then appear as
    // one file on the disk.
    recordingStreamBegin() {
      const token = newName();
      streams.set(token, []);
      return token;
    },
    recordingStreamAppend: (token, data) => void streams.get(token)!.push(data),
    recordingStreamFinish: ({ token }) => {
      const { filePath } = store(streams.get(token)!, 'mp4');
      return { filePath, videoPath: filePath };
    },
    // Waveforms fail by default. A test that needs one passes its own answer to `open`.
    ensureAudioWaveform: () => Promise.reject(new Error('cancelled')),
    ensurePlaybackProxy: ({ sourcePath }) => ({
      proxyPath: `${sourcePath}.proxy`,
      playbackUrl: mediaUrlOf(server, `${sourcePath}.proxy`),
      cacheHit: false,
    }),
    cancelDerivedMediaJob() {},
    saveProjectDialog: choose,
    openProjectDialog: choose,
    openProjectClipDialog: choose,
    saveProjectAsset: ({ filename, data }) => void staged.set(filename, new Blob([data])),
    saveProject,
    abortProjectSave: () => staged.clear(),
    openProject: async (projectDir) => ({
      projectDir,
      projectJson: await disk.get(`${projectDir}/project.json`)!.text(),
    }),
  };

  /** Opens an editor. Its timers run only when a test advances them. */
  function open(payload: object | null, answers: BridgeAnswers = {}) {
    // Drops the timers of the editor opened before, so that they can't fire while the new one is
    // tested.
    vi.clearAllTimers();
    // The payload is handed over as JSON text. Null stands for an editor that was opened without
    // any work.
    const consumePendingEditorData = () => payload && JSON.stringify(payload);
    // The test's answers come last and can therefore replace any default, including the pending
    // data.
    const bridge = installFakePageBridge({ ...mainProcess, consumePendingEditorData, ...answers });
    const editor = createEditor();
    const session = createEditorSession(editor);
    const setup = { applyStartupPreset: vi.fn(), applySuggestedZooms: vi.fn() };
    const change = (pieces: Partial<RecordingProjectState>) => {
      editor.edit((document) => ({ ...document, ...pieces }));
      session.history.recordPendingStep();
    };
    /** Video source of the document each time that the page was rendered. */
    const renders: (string | null)[] = [];
    const page = { bridge, editor, session, setup, change, renders };
    // The result is a promise and the page at once. A test can await the launch, or use `editor`
    // and `session` while it is still going on. The promise resolves to the plain `page`, because
    // resolving to itself would never finish.
    return Object.assign(
      session.launch(setup, () => renders.push(editor.getDocument().videoSrc)).then(() => page),
      page,
    );
  }

  // Has to run before the stubs below, since `requestIdleCallback` is given whatever `setTimeout`
  // is at that moment. Idle work thus waits for the test to advance the time, whereas animation
  // frames run as microtasks without it.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  vi.stubGlobal('fetch', fetchFromDisk);
  vi.stubGlobal('document', { createElement: createVideoElement });
  vi.stubGlobal('requestAnimationFrame', queueMicrotask);
  vi.stubGlobal('requestIdleCallback', setTimeout);
  vi.stubGlobal('cancelIdleCallback', clearTimeout);
  for (const method of ['warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
    vi.restoreAllMocks();
  });
  return bench;
}
