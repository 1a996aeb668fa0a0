import type { SerialQueue } from '#contracts/base/serial-queue';
import { trackEvent } from '#page-services/diagnostics/analytics';
import { streamMediaBlobToDisk } from '#page-services/media/stream-media-to-disk';
import { getPageBridge, hasPageBridge, offeredBridge } from '#page-services/page-bridge';
import { openVideoFile, VIDEO_EXTENSIONS } from '#page-services/window/upload-video';
import { showsCutOffParts } from '../../document/canvas-crop';
import { isRecordingHeard } from '../../document/derived';
import type { RecordingProjectState } from '../../document/recording-project';
import { isPreparingExport } from '../../output/start/preparations';
import { createVideoProject } from '../launch/load-recording';
import type { OpenMetrics } from '../launch/open-metrics';
import type { CheckpointWriter } from '../recovery/checkpoint-writer';
import { describeOpenFailure, IMPORT_ERRORS, INCOMPLETE_PROJECT_NOTICE, OPEN_ERRORS } from '../session-errors';
import type { Workspace } from '../workspace';
import { appendClip } from './append-clip';
import { readProject } from './read-project';

const OPEN_LOGS = {
  folder: 'Failed to open project directory:',
  corrupted: 'Failed to parse project.json:',
  version: 'Refused to open project:',
  assets: 'Failed to hydrate project assets:',
};
const IMPORT_LOGS = {
  folder: 'Failed to open project for clip import:',
  corrupted: 'Failed to parse imported project.json:',
  version: 'Refused to import project:',
  assets: 'Failed to import project assets as clip:',
};

const SILENCED_NOTICE =
  'Voiceovers replace the sound of all recordings, so it is no longer heard. Delete the voiceovers to bring it back.';

const UNCROPPED_NOTICE =
  'The crop of the added project isn’t taken over, so its clip shows what was cut off. Blur what nobody should see.';
const RESHAPED_NOTICE =
  'The added clip changes the shape of the canvas, which now shows some of what was cut off. Blur what nobody should see.';

const hasOwnSound = (project: RecordingProjectState) => project.hasRecordedAudio && isRecordingHeard(project);

/** Returns what the user may not notice after a project was added as a clip, or null. */
function describeImport(before: RecordingProjectState, clip: RecordingProjectState, after: RecordingProjectState) {
  const isSilenced = [before, clip].some(hasOwnSound) && !hasOwnSound(after);
  const notices = [
    showsCutOffParts(clip, after) && UNCROPPED_NOTICE,
    showsCutOffParts(before, after) && RESHAPED_NOTICE,
    isSilenced && SILENCED_NOTICE,
  ];
  return notices.filter(Boolean).join(' ') || null;
}

/**
 * Whether the video has a sound track. The container library is loaded on demand, because it is as large as the rest of
 * the page.
 */
async function hasSound(video: File): Promise<boolean> {
  const { hasSoundTrack } = await import('#export-engine/sources/has-sound-track');
  return hasSoundTrack(video).catch(() => false);
}

/**
 * Whether the editor may replace its content by another project. A recording without a project would be deleted, and so
 * would one whose export is still being prepared. The other project then opens in its own window.
 */
function isReplaceable({ editor }: Workspace): boolean {
  const { videoSrc, projectDir } = editor.getDocument();
  if (!hasPageBridge()) return true;
  return videoSrc === null ? !editor.getView().hasFailedToLaunch : projectDir !== null && !isPreparingExport();
}

/**
 * Opens a dropped video in another editor window. If no editor could open its file, the video is written to a new one.
 */
async function openVideoInOwnWindow(video: File): Promise<void> {
  const filePath = getPageBridge().getPathForFile(video);
  const isAccepted = VIDEO_EXTENSIONS.some((extension) => filePath?.toLowerCase().endsWith(`.${extension}`));
  const write = () => streamMediaBlobToDisk(video, { kind: 'screen', mimeType: video.type });
  await openVideoFile(filePath && isAccepted ? filePath : (await write()).filePath);
}

/**
 * Opens a project. The current work is replaced only when the project was read completely and the user has agreed to
 * discard unsaved work.
 */
export async function openRecordingProject(
  workspace: Workspace,
  metrics: OpenMetrics,
  folder: string,
): Promise<'opened' | 'opened-elsewhere' | 'declined' | 'failed'> {
  const { editor } = workspace;
  metrics.start();
  editor.setView({ error: null });
  const reading = await readProject(folder);
  if (!reading.ok) {
    console.error(OPEN_LOGS[reading.problem], reading.cause);
    editor.setView({ error: OPEN_ERRORS[reading.problem] });
    return 'failed';
  }
  metrics.mark('metadata');
  if (!isReplaceable(workspace)) {
    await getPageBridge().openEditorWindow(JSON.stringify({ projectDir: folder }));
    return 'opened-elsewhere';
  }
  if (!(await workspace.confirmDiscard())) return 'declined';
  workspace.replaceDocument({ ...reading.document, activePresetId: editor.getDocument().activePresetId });
  workspace.keptCopies.rememberProject(editor.getDocument());
  if (!reading.isComplete) editor.setView({ error: INCOMPLETE_PROJECT_NOTICE });
  return 'opened';
}

export function createOpenCommands(
  workspace: Workspace,
  checkpoints: CheckpointWriter,
  metrics: OpenMetrics,
  enqueue: SerialQueue,
) {
  const { editor } = workspace;

  async function open(): Promise<void> {
    const { projectDir } = await getPageBridge().openProjectDialog();
    const outcome = projectDir && (await openRecordingProject(workspace, metrics, projectDir));
    if (!outcome || outcome === 'declined') return;
    trackEvent('project_action', { action: 'open', success: outcome !== 'failed', project_type: 'recording' });
    await checkpoints.flush();
  }

  async function importClip(): Promise<void> {
    const { canceled, projectDir } = await getPageBridge().openProjectClipDialog();
    if (!projectDir) {
      // Reports that the chosen project contains no recording. It may be the project of a screenshot.
      if (!canceled) editor.setView({ error: IMPORT_ERRORS.empty });
      return;
    }
    const reading = await readProject(projectDir);
    if (!reading.ok) console.error(IMPORT_LOGS[reading.problem], reading.cause);
    if (!reading.ok || reading.document.videoSrc === null) {
      editor.setView({ error: IMPORT_ERRORS[reading.ok ? 'empty' : reading.problem] });
      return;
    }
    workspace.history.recordPendingStep();
    const [before, clip] = [editor.getDocument(), reading.document];
    editor.edit((document) => appendClip(document, clip), { history: 'immediate' });
    editor.setView({ voiceoverNotice: describeImport(before, clip, editor.getDocument()) });
    if (!reading.isComplete) editor.setView({ error: INCOMPLETE_PROJECT_NOTICE });
    trackEvent('recording_asset_added', { type: 'video_clip' });
  }

  async function importVideo(file: File): Promise<void> {
    const url = URL.createObjectURL(file);
    editor.setView({ error: null });
    const project = await createVideoProject(editor.getDocument(), { urls: [url], paths: [''] }).catch((error) => {
      console.error('Failed to import video:', error);
      editor.setView({ error: describeOpenFailure(error) });
    });
    if (!project) return URL.revokeObjectURL(url);
    const isHeard = await hasSound(file);
    if (!isReplaceable(workspace)) {
      URL.revokeObjectURL(url);
      return openVideoInOwnWindow(file).catch((error) => editor.setView({ error: describeOpenFailure(error) }));
    }
    if (!(await workspace.confirmDiscard())) return URL.revokeObjectURL(url);
    workspace.files.adoptVideo(url, file);
    workspace.replaceDocument({ ...project, hasRecordedAudio: isHeard, audioTrackEnabled: isHeard });
    const filePath = offeredBridge().getPathForFile?.(file);
    // A video that was dragged out of another application may have no file, so the editor has the only copy.
    if (filePath) workspace.keptCopies.rememberImport(filePath, editor.getDocument());
    void checkpoints.flush();
  }

  return {
    open: () => enqueue(open),

    async importProjectAsClip(): Promise<void> {
      const { isImportingProjectClip, voiceover } = editor.getView();
      if (isImportingProjectClip || voiceover.phase !== 'idle' || editor.getDocument().videoSrc === null) return;
      editor.setView({ isImportingProjectClip: true, error: null });
      await enqueue(importClip).finally(() => editor.setView({ isImportingProjectClip: false }));
    },

    /** Creates a new project from the first video among the files. */
    async importVideoFiles(files: readonly File[]): Promise<void> {
      const file = files.find(({ type }) => type.startsWith('video/'));
      if (file) await enqueue(() => importVideo(file));
    },
  };
}
