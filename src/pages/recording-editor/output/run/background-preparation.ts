/** Prepares exports while the user is editing, so that they start sooner. Exports also work without this. */
import { getOwn } from '#contracts/base/get-own';
import { isActiveShareJob } from '#page-services/account/share-jobs';
import { getPageBridge, hasPageBridge } from '#page-services/page-bridge';
import type { ReadableStore } from '#page-services/store';
import type { Editor } from '../../editor/editor';
import { clearHelperMediaCache, warmHelperMediaAsset } from '../assets/helper-media';
import { canExport, getExportInput } from '../export-input';
import type { ExportInput } from '../start/export-scene';
import { isPreparingExport } from '../start/preparations';
import type { ExportState } from './export-controller';
import { loadExportEngine } from './in-page-export';

/**
 * Upper limit for the wait for an idle moment. A page that is never idle would otherwise put off
 * the preparation without end.
 */
const IDLE_LIMIT_MS = 2500;
const QUIET_MS = 900;
const INPUT_EVENTS = ['pointerdown', 'keydown', 'wheel', 'touchstart'] as const;

/**
 * A segment without settings of its own counts as hidden. The set keeps one address per clip, so
 * two shown segments of the same clip lead to one preparation.
 */
const listShownCameraSources = ({ cameraSegments, cameraSettingsById, hiddenCameraSegmentIds }: ExportInput) => [
  ...new Set(
    cameraSegments
      .filter(({ id }) => getOwn(cameraSettingsById, id)?.showCamera && !hiddenCameraSegmentIds.includes(id))
      .map(({ videoUrl }) => videoUrl),
  ),
];

/** In the application, only prepares the camera clips, because another window or the native helper runs the export. */
async function prepare(input: ExportInput, signal: AbortSignal): Promise<void> {
  const cameraSources = listShownCameraSources(input);
  if (hasPageBridge()) {
    for (const source of cameraSources) warmHelperMediaAsset('camera-video', source, 'camera-source');
    return;
  }
  const engine = await loadExportEngine();
  const { settings, cursorData, cursorSettings, cropRegion } = input;
  const { frameRate: fps, compression } = input.exportSettings;
  // The three preparations run side by side. The first that fails rejects the whole, and the
  // caller then only logs it.
  await Promise.all([
    engine.warmupVideoEncoder(),
    engine.prepareVideoEncoderForSource(input.videoSrc, cropRegion, input.exportPerformanceMode, signal),
    cameraSources.length > 0
      ? engine.prepareVideoEncoderCameraSources(cameraSources, input.exportDecoderMode, signal)
      : engine.warmupExportWorkerRuntime({
          settings,
          cursorData,
          cursorSettings,
          cropRegion,
          fps,
          compression,
          abortSignal: signal,
        }),
  ]);
}

/**
 * Clears the caches when the video's files were replaced, which a save also does. Converted clips stay while a share or
 * an export may still read them.
 */
async function clearSourceCaches(editor: Editor): Promise<void> {
  if (!hasPageBridge()) return (await loadExportEngine()).clearVideoEncoderSourceCaches();
  const shares = await getPageBridge().shareList();
  // These checks come after the list of shares has arrived, so they see an export that began
  // during that wait.
  if (shares.some(isActiveShareJob) || isPreparingExport() || editor.getView().isExporting) return;
  await clearHelperMediaCache();
}

/** Starts to prepare exports. Returns a function that ends this. */
export function prepareInBackground(editor: Editor, exports: ReadableStore<ExportState>): () => void {
  let lastSource = editor.getDocument().videoSrc;
  let lastInputs: unknown[] = [];
  let cancel = () => {};

  function schedule(delayMs: number): void {
    cancel();
    // The earlier preparation is cancelled before this check. The start of an export therefore
    // also ends a preparation that is still running, although no new one is planned.
    if (!canExport(editor.getState()) || editor.getView().isExporting) return;
    const cancellation = new AbortController();
    const { signal } = cancellation;
    const begin = () => {
      if (signal.aborted) return;
      // Reads the document and settings now rather than when the timer was set, so the preparation
      // fits the latest edits.
      prepare(getExportInput(editor.getState(), exports.getState().settings), signal).catch((error) =>
        console.debug('[export] Background runtime prep skipped:', error),
      );
    };
    // Two waits follow each other: the quiet time, then an idle moment. After the last input, work
    // begins at the earliest after 900 ms and is due at the latest after about 900 + 2500 = 3400
    // ms.
    const timer = setTimeout(() => requestIdleCallback(begin, { timeout: IDLE_LIMIT_MS }), delayMs);
    // Clearing the timer doesn't withdraw an idle callback that was already requested. The aborted
    // signal covers that case, because `begin` checks it first.
    cancel = () => {
      clearTimeout(timer);
      cancellation.abort();
    };
  }

  function follow(): void {
    const state = editor.getState();
    const { videoSrc, cropRegion, cameraSegments, cameraSettingsById, hiddenCameraSegmentIds } = state.document;
    const { isExporting } = state.view;
    // During an export `lastSource` keeps its old value, so a replaced video is noticed by the
    // first call after the export.
    if (videoSrc !== lastSource && !isExporting) {
      if (lastSource)
        clearSourceCaches(editor).catch((error) => console.debug('[export] Source cache clear skipped:', error));
      lastSource = videoSrc;
    }
    // Compared by identity with the previous call. `isExporting` is part of the list so that the
    // end of an export plans a new preparation. At the first call the previous list is empty,
    // which counts as a change.
    const inputs = [
      videoSrc,
      cropRegion,
      cameraSegments,
      cameraSettingsById,
      hiddenCameraSegmentIds,
      isExporting,
      canExport(state),
    ];
    if (inputs.some((input, index) => input !== lastInputs[index])) schedule(QUIET_MS);
    lastInputs = inputs;
  }

  const listening = new AbortController();
  for (const type of INPUT_EVENTS) {
    // Any such input stops a running preparation and starts the quiet time again. The capture
    // phase lets the window hear of events that a handler further down stops.
    addEventListener(type, () => schedule(QUIET_MS), { capture: true, passive: true, signal: listening.signal });
  }
  const unsubscribe = editor.subscribe(follow);
  follow();
  return () => {
    unsubscribe();
    listening.abort();
    cancel();
  };
}
