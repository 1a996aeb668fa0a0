import type { SerialQueue } from '#contracts/base/serial-queue';
import { trackEvent } from '#page-services/diagnostics/analytics';
import { getPageBridge } from '#page-services/page-bridge';
import type { RecordingProjectState } from '../../document/recording-project';
import { untilBackgroundIsComplete } from '../../presets/desktop-wallpaper';
import { followPieces } from '../media/follow-pieces';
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

/** Each command gives the bundle that it has written, or null. None of them fails: it tells the user instead. */
export function createSaveCommands(workspace: Workspace, checkpoints: CheckpointWriter, enqueue: SerialQueue) {
  const { editor } = workspace;
  const savedListeners = new Set<() => void>();
  let lastSave: Promise<unknown> = Promise.resolve();
  /** What the running or the last export shows. Edits that were made while it ran are in no file. */
  let exported: RecordingProjectState | null = null;

  followPieces(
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
      await untilBackgroundIsComplete(editor);
      editor.finishPendingWork();
      const isNew = editor.getDocument().projectDir === null;
      // A project that has a place of its own stays there, and the one beside the exported video is a copy.
      const isCopy = !isNew && FAILURES[action] === AFTER_EXPORT;
      const isOther = isCopy || action === 'save_as';
      const isSaved = await saveRecordingProject(workspace, checkpoints, {
        isCopy,
        projectDir,
        ...(isOther && { projectId: crypto.randomUUID() }),
        ...((isOther || isNew) && { projectName: nameOfBundle(projectDir) }),
      });
      if (!isSaved) {
        await getPageBridge().abortProjectSave(projectDir);
        return null;
      }
    } catch (error) {
      // Awaited, or it could remove the staging folder of the next save.
      if (projectDir)
        await getPageBridge()
          .abortProjectSave(projectDir)
          .catch(() => {});
      console.error(FAILURES[action].log, error);
      // The user wanted a project, and has been told that the work is still in the editor: closing must not delete it.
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

    /** To be called when an export has completed. `shouldSave` is the user's choice, which may have to be asked for. */
    async resolveAfterExport(exportedFilePath: string | null, shouldSave: () => Promise<boolean>) {
      const document = editor.getDocument();
      // A video can be dropped on the editor while it exports. That is another project, and no file holds it.
      if (exported && exported.projectId !== document.projectId) return { projectSaved: false };
      // An opened project still lacks the edits that the video shows, also when a copy of it is saved beside the video.
      if (!document.projectDir) workspace.keptCopies.noteExport(exportedFilePath ?? '', exported ?? document);
      // Behind the open question, that of `shouldSave` would take its keys.
      if (await workspace.isGivenUp()) return { projectSaved: false };
      const projectDir = (await shouldSave())
        ? await saveBesideExport('auto_save_after_export', exportedFilePath)
        : null;
      return { projectSaved: projectDir !== null };
    },

    /** Hears each save that has succeeded. Gives the function that ends this. */
    onSaved(listener: () => void): () => void {
      savedListeners.add(listener);
      return () => void savedListeners.delete(listener);
    },

    untilSavesHaveEnded: () => lastSave,
  };
}
