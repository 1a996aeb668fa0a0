import { isDiskFull } from '#contracts/base/is-disk-full';
import type { RecordingEditorLaunchPayload, RecordingLaunchData } from '#contracts/editing/editor-launch';
import { offeredBridge } from '#page-services/page-bridge';
import { loadAppPreferences } from '#page-services/preferences/preferences-store';
import { openRecordingProject } from '../project/open-commands';
import type { CheckpointWriter } from '../recovery/checkpoint-writer';
import { isRecordingCheckpoint, restoreCheckpoint } from '../recovery/restore-checkpoint';
import { describeOpenFailure } from '../session-errors';
import type { Workspace } from '../workspace';
import { takeLaunch } from './collect-launch';
import { loadRecording } from './load-recording';
import type { OpenMetrics } from './open-metrics';
import { type RecordingFiles, readRecordingFiles } from './recording-files';

/**
 * Functions that prepare a new recording before its undo history begins. They aren't called for projects and recovered
 * work.
 */
export interface NewRecordingSetup {
  applyStartupPreset(): void;
  applySuggestedZooms(): void;
}

interface Launch {
  workspace: Workspace;
  checkpoints: CheckpointWriter;
  metrics: OpenMetrics;
  setup: NewRecordingSetup;
  /**
   * Renders the page synchronously. Called once, before the window is shown. `shown` resolves when the window is
   * visible.
   */
  renderPage(shown: Promise<void>): void;
}

const REVEAL_TIMEOUT_MS = 50;
/**
 * Delay before the empty editor is shown while a new recording loads. Most recordings load faster than the empty editor
 * renders.
 */
const NEW_RECORDING_WAIT_MS = 400;

/** Shows the window once its first frame is painted. Hidden windows may get no frames, hence the timeout. */
async function revealWindow(): Promise<void> {
  await new Promise((resolve) => {
    requestAnimationFrame(resolve);
    setTimeout(resolve, REVEAL_TIMEOUT_MS);
  });
  await offeredBridge().showEditorWindow?.();
}

const getOriginalPath = ({ sourcePath, videoFilePath }: RecordingLaunchData) => sourcePath ?? videoFilePath;

async function openNewRecording(
  { workspace, metrics, setup }: Launch,
  data: RecordingLaunchData,
  reading: Promise<RecordingFiles | null>,
): Promise<void> {
  const { editor } = workspace;
  const [document, preferences] = await Promise.all([
    reading.then(async (files) => loadRecording(editor.getDocument(), data, files ?? (await readRecordingFiles(data)))),
    loadAppPreferences().catch(() => editor.getView().preferences),
  ]);
  metrics.mark('metadata');
  const { recordingResolution = preferences.recordingResolution } = data;
  workspace.replaceDocument({ ...document, recordingResolution }, () => {
    if (!data.initialFrameStyle) setup.applyStartupPreset();
    if (preferences.autoGenerateZooms) setup.applySuggestedZooms();
  });
  if (data.isImported) workspace.keptCopies.rememberImport(getOriginalPath(data), editor.getDocument());
  if (preferences.autoGenerateTranscript && data.hasMicAudio) {
    editor.setView({ autoTranscriptGeneration: editor.getView().loadGeneration });
  }
}

/** Shows an error in the empty editor. The main process still has the files. */
function reportLostPayload({ editor }: Workspace, error: unknown): null {
  console.error('Failed to collect recording:', error);
  // If the disk was full, the main process must keep the video and its recovered edits. The user can open them again
  // later.
  editor.setView({ error: describeOpenFailure(error), hasFailedToLaunch: isDiskFull(error) });
  return null;
}

async function openPayload(
  launch: Launch,
  payload: RecordingEditorLaunchPayload,
  files: Promise<RecordingFiles | null>,
): Promise<void> {
  const { workspace, checkpoints, metrics } = launch;
  const checkpoint = payload.recoveryMode && payload.recoveryCheckpoint;
  if (isRecordingCheckpoint(checkpoint)) {
    workspace.replaceDocument(await restoreCheckpoint(checkpoint));
    for (const entry of Object.entries(checkpoint.media.originalPaths)) workspace.originalPaths.set(...entry);
    if ('videoFilePath' in payload && payload.isImported) workspace.keptCopies.rememberImport(getOriginalPath(payload));
    metrics.mark('metadata');
  } else if ('projectDir' in payload) {
    await openRecordingProject(workspace, metrics, payload.projectDir);
  } else if (payload.videoFilePath) {
    await openNewRecording(launch, payload, files);
  } else if (payload.recoveryMode) {
    throw new Error('The lost work has neither a checkpoint nor a video that can be read.');
  }
  checkpoints.keepLaunchPayload();
}

/** Opens what the window was created for. Undo history and checkpoints begin only when the document is complete. */
export async function launchEditor(launch: Launch): Promise<void> {
  const { editor } = launch.workspace;
  let isRendered = false;
  let revealing: Promise<void> | undefined;
  let resolveShown = () => {};
  const shown = new Promise<void>((resolve) => {
    resolveShown = resolve;
  });
  function render(): void {
    if (isRendered) return;
    isRendered = true;
    launch.renderPage(shown);
  }
  function reveal(): Promise<void> {
    revealing ??= revealWindow().finally(resolveShown);
    render();
    return revealing;
  }

  launch.metrics.start();
  let payload: RecordingEditorLaunchPayload | null = null;
  try {
    const launchData = takeLaunch();
    // Shows the empty editor after a delay, because the main process may have to copy a large video first.
    const waiting = setTimeout(reveal, NEW_RECORDING_WAIT_MS);
    payload = await launchData.payload.catch((error) => reportLostPayload(launch.workspace, error));
    editor.setView({ recoveryMode: payload?.recoveryMode === true });
    if (payload && 'projectDir' in payload) {
      clearTimeout(waiting);
      render();
    } else if (!payload || payload.recoveryMode) void reveal();
    const sessionStart = launch.checkpoints.begin();
    // Waits until the main process knows the recovery session, in case the checkpoint crashes the page. A new recording
    // has no checkpoint and needn't wait.
    if (payload?.recoveryMode) await sessionStart;
    await Promise.all([sessionStart, payload && openPayload(launch, payload, launchData.files)]);
  } catch (error) {
    console.error('Failed to open recording:', error);
    // False for a newly imported video, which can't be lost: the user still has the file, and there are no edits yet.
    const mayLoseWork = !(payload && 'videoFilePath' in payload && payload.isImported && !payload.recoveryMode);
    editor.setView({ error: describeOpenFailure(error), hasFailedToLaunch: mayLoseWork });
  } finally {
    editor.setView({ isOpeningMedia: false });
    await reveal();
  }
}
