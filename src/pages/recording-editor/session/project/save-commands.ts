import type { SerialQueue } from '#contracts/base/serial-queue';
import { trackEvent } from '#page-services/diagnostics/analytics';
import { getPageBridge } from '#page-services/page-bridge';
import type { RecordingProjectState } from '../../document/recording-project';
import { waitForBackground } from '../../presets/desktop-wallpaper';
import { watchState } from '../media/watch-state';
import type { CheckpointWriter } from '../recovery/checkpoint-writer';
import { MissingMediaError, SAVE_AFTER_EXPORT_ERROR, SAVE_AS_ERROR, SAVE_ERROR } from '../session-errors';
import type { Workspace } from '../workspace';
import { nameOfBundle } from './project-assets';
import { saveRecordingProject } from './save-project';

const AFTER_EXPORT = { log: 'Failed to save project after export:', error: SAVE_AFTER_EXPORT_ERROR };
const FAILURES = {
  save: { log: 'Failed to save project:', error: SAVE_ERROR },
  save_as: { log: 'Failed to save project as:', error: SAVE_AS_ERROR },
  auto_save_after_export: AFTER_EXPORT,
  save_from_export_dialog: AFTER_EXPORT,
};

type SaveAction = keyof typeof FAILURES;

/**
 * Creates the commands that save a project. Each returns the folder, or null. They show errors to the user and never
 * reject.
 */
export function createSaveCommands(workspace: Workspace, checkpoints: CheckpointWriter, enqueue: SerialQueue) {
  const { editor } = workspace;
  const savedListeners = new Set<() => void>();
  let lastSave: Promise<unknown> = Promise.resolve();
  /** Document at the start of the last export. The video doesn't contain edits that were made during the export. */
  let exported: RecordingProjectState | null = null;

  watchState(
    editor,
    ({ view }) => [view.isExporting],
    () => {
      if (editor.getView().isExporting) exported = editor.getDocument();
    },
  );

  async function run(action: SaveAction, chooseFolder: () => Promise<string | null>): Promise<string | null> {
    if (editor.getDocument().videoSrc === null) return null;
    let projectDir: string | null = null;
    try {
      projectDir = await chooseFolder();
      if (!projectDir) return null;
      await waitForBackground(editor);
      editor.finishPendingWork();
      const isNew = editor.getDocument().projectDir === null;
      // A project that already has a folder keeps it, so the project beside the exported video is a copy.
      const isCopy = !isNew && FAILURES[action] === AFTER_EXPORT;
      const needsNewId = isCopy || action === 'save_as';
      const isSaved = await saveRecordingProject(workspace, checkpoints, {
        isCopy,
        projectDir,
        ...(needsNewId && { projectId: crypto.randomUUID() }),
        ...((needsNewId || isNew) && { projectName: nameOfBundle(projectDir) }),
      });
      if (!isSaved) {
        await getPageBridge().abortProjectSave(projectDir);
        return null;
      }
    } catch (error) {
      // Waits until the failed save's temporary folder is removed. Otherwise, this could remove the folder of the next
      // save.
      if (projectDir)
        await getPageBridge()
          .abortProjectSave(projectDir)
          .catch(() => {});
      console.error(FAILURES[action].log, error);
      // Forgets which exports contain the work. The user was told that the work is still open in the editor, so closing
      // must ask before it is discarded.
      workspace.keptCopies.forgetExports();
      trackEvent('project_action', { action, success: false, reason: 'write_failed', project_type: 'recording' });
      editor.setView({ error: error instanceof MissingMediaError ? error.forUser : FAILURES[action].error });
      return null;
    }
    trackEvent('project_action', { action, success: true, project_type: 'recording' });
    for (const listener of savedListeners) listener();
    return projectDir;
  }

  function save(action: SaveAction, chooseFolder: () => Promise<string | null>): Promise<string | null> {
    const saving = enqueue(() => run(action, chooseFolder));
    lastSave = saving;
    return saving;
  }

  const askForFolder = async () => (await getPageBridge().saveProjectDialog()).projectDir;
  const saveBesideExport = (action: SaveAction, exportedFilePath: string | null) =>
    save(action, () => getPageBridge().getDefaultProjectPath('Recording', exportedFilePath));

  return {
    save: () => save('save', async () => editor.getDocument().projectDir ?? askForFolder()),
    saveAs: () => save('save_as', askForFolder),
    saveFromExportDialog: (exportedFilePath: string | null) =>
      saveBesideExport('save_from_export_dialog', exportedFilePath),

    /**
     * Called when an export has completed. `shouldSave` returns whether to save a project too, and may ask the user.
     */
    async resolveAfterExport(exportedFilePath: string | null, shouldSave: () => Promise<boolean>) {
      const document = editor.getDocument();
      // Ignores the exported file if the user has opened another video during the export, which the file doesn't
      // contain.
      if (exported && exported.projectId !== document.projectId) return { projectSaved: false };
      // Counts the exported file as a saved copy of the work. An opened project is an exception, because the project
      // itself still lacks the edits.
      if (!document.projectDir) workspace.keptCopies.rememberExport(exportedFilePath ?? '', exported ?? document);
      // Waits for an open question about unsaved work. A second question from `shouldSave` would take its keyboard
      // input.
      if (await workspace.isWorkDiscarded()) return { projectSaved: false };
      const projectDir = (await shouldSave())
        ? await saveBesideExport('auto_save_after_export', exportedFilePath)
        : null;
      return { projectSaved: projectDir !== null };
    },

    /** Adds a listener for successful saves. Returns a function that removes it. */
    onSaved(listener: () => void): () => void {
      savedListeners.add(listener);
      return () => void savedListeners.delete(listener);
    },

    untilSavesHaveEnded: () => lastSave,
  };
}
