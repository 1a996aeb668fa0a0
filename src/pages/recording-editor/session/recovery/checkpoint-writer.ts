import { createSerialQueue } from '#contracts/base/serial-queue';
import { getPageBridge } from '#page-services/page-bridge';
import { createEditPause } from '#shared/recovery/edit-pause.ts';
import { WORK_PIECES } from '../../document/document-pieces';
import type { RecordingProjectState } from '../../document/recording-project';
import { HISTORY_DELAY_MS } from '../history/edit-history';
import { watchState } from '../media/watch-state';
import { RECOVERY_ERROR } from '../session-errors';
import type { Workspace } from '../workspace';
import { MEDIA_PIECES } from './checkpoint';
import { type CheckpointBuilder, createCheckpointBuilder } from './checkpoint-builder';

const CHECKPOINT_DELAY_MS = HISTORY_DELAY_MS + 2000;
const FAILURES_BEFORE_WARNING = 3;
const WATCHED_PIECES = [...WORK_PIECES, ...MEDIA_PIECES, 'projectId'] as const;

export type CheckpointWriter = ReturnType<typeof createCheckpointWriter>;

/** Writes the document to the editor's recovery session after changes. Writes run one after another. */
export function createCheckpointWriter({ editor, files, originalPaths, keptCopies }: Workspace) {
  const enqueue = createSerialQueue();
  let session: { sessionId: string; builder: CheckpointBuilder } | null = null;
  let base: string | null = null;
  /** True if there are changes that the last checkpoint doesn't contain. */
  let isUnwritten = false;
  let failureCount = 0;

  /** Returns the launch data to reopen the editor with if the checkpoint can't be read. */
  function describeLaunchPayload({ projectDir, videoSourcePaths }: RecordingProjectState): string {
    if (projectDir) return JSON.stringify({ projectDir });
    const sourcePath = keptCopies.getImportedPath();
    return JSON.stringify({
      videoFilePath: videoSourcePaths[0],
      ...(sourcePath !== null && { sourcePath, isImported: true }),
    });
  }

  /** Starts the recovery session. If that fails, the editor works without checkpoints. */
  async function begin(): Promise<void> {
    try {
      const { sessionId } = await getPageBridge().beginEditorRecovery('recording');
      session = { sessionId, builder: createCheckpointBuilder(sessionId) };
    } catch (error) {
      console.warn('Failed to start editor recovery:', error);
    }
  }

  async function updateLaunchPayload(sessionId: string, document: RecordingProjectState): Promise<void> {
    const launchPayload = describeLaunchPayload(document);
    if (launchPayload === base) return;
    try {
      await getPageBridge().rebaseEditorRecovery({ sessionId, launchPayload });
      base = launchPayload;
    } catch (error) {
      console.warn('Failed to rebase editor recovery after save:', error);
    }
  }

  async function write(): Promise<void> {
    if (!session || !isUnwritten || editor.getDocument().videoSrc === null) return;
    const { sessionId, builder } = session;
    pause.cancel();
    isUnwritten = false;
    try {
      const document = editor.addPendingTrim(await files.readDocumentWithFiles());
      await updateLaunchPayload(sessionId, document);
      const checkpointJson = JSON.stringify(await builder.build(document, originalPaths));
      await getPageBridge().writeEditorRecoveryCheckpoint({ sessionId, checkpointJson });
      failureCount = 0;
    } catch (error) {
      console.warn('Failed to write editor recovery checkpoint:', error);
      isUnwritten = true;
      failureCount += 1;
      if (failureCount >= FAILURES_BEFORE_WARNING) editor.setView({ error: RECOVERY_ERROR });
    }
  }

  /** Writes unsaved changes to a checkpoint now. Never rejects. */
  const flush = () => enqueue(write);
  const pause = createEditPause(CHECKPOINT_DELAY_MS, flush);

  function markChanged(): void {
    isUnwritten = true;
    pause.awaitAfterEdit();
  }
  editor.onEdit(({ previous, next }) => {
    if (WATCHED_PIECES.some((key) => previous[key] !== next[key])) markChanged();
  });
  watchState(editor, ({ view }) => [view.pendingSegmentTrim], markChanged);

  return {
    flush,
    takeImageFile: async (url: string) => (await session?.builder.takeImageFile(url)) ?? null,

    /** Starts the recovery session. Checkpoints wait until it has started. */
    begin: () => enqueue(begin),

    /** Called after a launch. Keeps the complete launch data for reopening the editor. */
    keepLaunchPayload(): void {
      base = describeLaunchPayload(editor.getDocument());
    },
  };
}
