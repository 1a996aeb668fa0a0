import { createSerialQueue } from '#contracts/base/serial-queue';
import { offeredBridge } from '#page-services/page-bridge';
import { VIDEO_EXTENSIONS } from '#page-services/window/upload-video';
import type { Editor } from '../editor/editor';
import { deleteHelperMediaFiles } from '../output/assets/helper-media';
import { isPreparingExport, untilExportsArePrepared, watchExportFailures } from '../output/start/preparations';
import { launchEditor, type NewRecordingSetup } from './launch/launch-editor';
import { createOpenMetrics } from './launch/open-metrics';
import { refreshMediaDevices } from './media/media-devices';
import { createPlaybackProxies } from './media/playback-proxies';
import { replaceLostVideo } from './media/replace-lost-video';
import { keepSourcesMeasured } from './media/source-measurements';
import { watchState } from './media/watch-state';
import { loadWaveforms } from './media/waveforms';
import { createOpenCommands } from './project/open-commands';
import { createSaveCommands } from './project/save-commands';
import { createCheckpointWriter } from './recovery/checkpoint-writer';
import { createWorkspace, type Workspace } from './workspace';

const RECOVERY_NOTICE_MS = 8000;

export type EditorSession = ReturnType<typeof createEditorSession>;

function showRecoveryNotices({ overlays }: Workspace): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  offeredBridge().onEditorRecoveryFallbackNotice?.((recoveryNotice) => {
    overlays.update({ recoveryNotice });
    clearTimeout(timer);
    timer = setTimeout(() => overlays.update({ recoveryNotice: null }), RECOVERY_NOTICE_MS);
  });
}

function pickVideo(receive: (files: File[]) => void): void {
  const accept = VIDEO_EXTENSIONS.map((extension) => `.${extension}`).join();
  const input = Object.assign(document.createElement('input'), { type: 'file', accept });
  input.onchange = () => receive([...(input.files ?? [])]);
  input.click();
}

/** Creates the functions that load, undo, recover, save and close the editor's project. Called once per page. */
export function createEditorSession(editor: Editor) {
  const workspace = createWorkspace(editor);
  const checkpoints = createCheckpointWriter(workspace);
  const metrics = createOpenMetrics();
  /** Runs loads and saves one after another, so that the project never changes during a save. */
  const enqueue = createSerialQueue();
  const { untilSavesHaveEnded, ...saveCommands } = createSaveCommands(workspace, checkpoints, enqueue);
  const openCommands = createOpenCommands(workspace, checkpoints, metrics, enqueue);

  const hidingListeners = new Set<() => void>();

  keepSourcesMeasured(workspace);
  loadWaveforms(editor);
  showRecoveryNotices(workspace);
  watchState(
    editor,
    ({ document, view }) => [document.videoSrc === null && !view.isOpeningMedia],
    () => offeredBridge().tellEditorIsEmpty?.(editor.getDocument().videoSrc === null),
  );
  offeredBridge().onLibraryFileChange?.(workspace.keptCopies.updateFilePath);
  // A file that an export has replaced, perhaps from another editor, no longer contains this editor's work. This
  // editor's own exports are added after the event.
  offeredBridge().onExportJobUpdate?.(({ status, outputPath }) => {
    if (status === 'completed') workspace.keptCopies.updateFilePath(outputPath, null);
  });

  offeredBridge().onEditorCloseRequest?.(async () => {
    const { isOpeningMedia, hasFailedToLaunch } = editor.getView();
    // Throws if the editor hasn't loaded its work. Agreeing to close would delete the recording and its checkpoints.
    if (editor.getDocument().videoSrc === null && (isOpeningMedia || hasFailedToLaunch)) {
      throw new Error('The editor has not loaded what it was opened with.');
    }
    workspace.overlays.getState().answerDiscard?.(false);
    editor.finishPendingWork();
    await untilSavesHaveEnded();
    void checkpoints.flush();
    const findFailure = watchExportFailures();
    const answer = workspace.confirmDiscard();
    // Shows the window with the question about unsaved work, because it may be covered or minimised when the
    // application quits.
    if (workspace.overlays.getState().answerDiscard) void offeredBridge().showEditorWindow?.();
    if (!(await answer)) return false;
    if (isPreparingExport()) {
      // Stops playback, because the user can't do so in the hidden window. Preparing the export may take minutes.
      editor.store.setIsPlaying(false);
      for (const listener of hidingListeners) listener();
      void offeredBridge().hideEditorUntilClosed?.();
    }
    await untilExportsArePrepared();
    // Keeps the editor open if an export has failed, even while the user was asked about unsaved work. The error must
    // be shown, and the recording may be the only copy of the work.
    const failure = findFailure();
    if (failure) {
      if (failure.error) editor.setView({ error: failure.error });
      return false;
    }
    // Deletes the converted copy of a discarded camera video from the disk.
    await deleteHelperMediaFiles();
    return true;
  });

  return {
    ...saveCommands,
    ...openCommands,
    ...createPlaybackProxies(workspace),
    overlays: workspace.overlays,
    pictureHolders: workspace.pictureHolders,
    history: workspace.history,
    /** Writes recordings that exist only in the page's memory to files. */
    writeMediaFiles: workspace.files.readDocumentWithFiles,
    undo: workspace.history.undo,
    redo: workspace.history.redo,
    uploadVideo: () => pickVideo(openCommands.importVideoFiles),
    listMediaDevices: () => refreshMediaDevices(editor),
    /**
     * Closes the error dialog. An editor that couldn't load its work closes too, and the application then offers that
     * work again.
     */
    dismissError(): void {
      editor.setView({ error: null });
      if (editor.getView().hasFailedToLaunch && editor.getDocument().videoSrc === null) window.close();
    },
    /**
     * Adds a listener for when the user has closed the window, but the page still prepares an export. Returns a
     * function that removes it.
     */
    onHiding(listener: () => void): () => void {
      hidingListeners.add(listener);
      return () => void hidingListeners.delete(listener);
    },
    replaceLostVideo: (url: string) => replaceLostVideo(workspace, url),
    reportFirstFrame: () => metrics.mark('first-frame'),
    async launch(setup: NewRecordingSetup, renderPage: (shown: Promise<void>) => void): Promise<void> {
      await enqueue(() => launchEditor({ workspace, checkpoints, metrics, setup, renderPage }));
    },
  };
}
