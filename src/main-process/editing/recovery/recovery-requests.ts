import path from 'node:path';
import type { WebContents } from 'electron';
import { isOneOf } from '#contracts/base/is-one-of';
import { isJsonObject } from '#contracts/base/json';
import { EDITOR_KINDS, type EditorKind } from '#contracts/editing/editor-launch';
import { type EditorEnd, type EditorRecoveryService, services } from '../../services';
import type { UnopenedRecording } from '../../services/recording';
import { assertArrayBufferLike } from '../../shell/ipc/argument-validators';
import { registerIpc } from '../../shell/ipc/register-ipc';
import { isActiveCaptureEditorSender, isDockWindowSender } from '../../shell/ipc/sender-windows';
import { showMessageBox } from '../../shell/windows/show-message-box';
import { getOpenCapture, isProjectOfOpenCapture } from '../capture-editor';
import type { SavedEdits } from '../capture-manifests';
import type { RecoveredSession } from '../editor-windows';
import { getRecordingLaunch } from '../recording-editor';
import { describeSource } from '../recording-launch-data';
import { recoveryOwnedPathsFromPayload } from './owned-paths';
import { editorRecoveryByPage, type RecoveryBinding, sessionIdByEndedPage } from './page-sessions';
import { editorRecoveryManager as manager } from './recovery-manager';
import { continueRecoverySession, hasLostWork, returnToOpenEditor, showRecoveryPrompt } from './reopen-editor';

interface OpenEditor {
  launchData: Record<string, unknown>;
  /** Files that must not be deleted, neither by a clean-up nor when the editor closes. */
  borrowedPaths: string[];
  recovery: RecoveredSession | null;
  /** The last saved edits and their file, which the page's autosave overwrites. */
  savedEdits?: SavedEdits;
  ownEdits?: string[];
}

function findRecordingEditor(page: WebContents): OpenEditor | null {
  const launch = getRecordingLaunch(page);
  // Starts a recovery session for an empty editor, too, because the user may drop a video on it.
  return launch && { launchData: JSON.parse(launch.payload ?? '{}'), borrowedPaths: [], recovery: launch.recovery };
}

function findCaptureEditor(page: WebContents): OpenEditor | null {
  if (!isActiveCaptureEditorSender(page)) return null;
  const capture = getOpenCapture();
  if (!capture) throw new Error('Capture launch data is unavailable.');
  const { pngPath, captureTimestamp, captureMode, displayDimensions, defaultSource, initialFrameStyle } = capture.data;
  const { manifestPath, storedManifest, recovery, project } = capture;
  return {
    launchData: { pngPath, captureTimestamp, captureMode, displayDimensions, defaultSource, initialFrameStyle },
    borrowedPaths: [manifestPath],
    recovery,
    savedEdits: { manifestPath, storedManifest },
    ownEdits: project?.ownEdits ?? [],
  };
}

function titleOf(launchData: unknown): string {
  const { projectDir, videoFilePath, pngPath } = isJsonObject(launchData) ? launchData : {};
  const place = projectDir ?? videoFilePath ?? pngPath;
  return typeof place === 'string' ? path.parse(place).name : '';
}

async function openSession(kind: EditorKind, editor: OpenEditor): Promise<RecoveryBinding> {
  const { launchData, borrowedPaths, recovery, ownEdits } = editor;
  if (recovery) {
    if (!(await manager.activate(recovery.sessionId))) throw new Error('Recovery session is unavailable.');
    return { kind, sessionId: recovery.sessionId, generation: recovery.generation };
  }
  const { videoFilePath, isImported } = launchData;
  const sessionId = await manager.createSession({
    kind,
    title: titleOf(launchData),
    launchPayload: JSON.stringify(launchData),
    ownedPaths: recoveryOwnedPathsFromPayload(launchData),
    borrowedPaths,
    ...(ownEdits && { ownEdits }),
    // A new recording waits until its editor stores a checkpoint, because nobody may have seen it before.
    isWaiting: typeof videoFilePath === 'string' && isImported !== true,
  });
  if (typeof videoFilePath === 'string') {
    // Deletes the cursor journal only once the unsaved work is stored. After an earlier crash, the journal is needed to
    // restore the recording.
    void manager.untilStored(sessionId).then(() => services.recordingsFolder.forgetCursorJournal(videoFilePath));
  }
  return { kind, sessionId, generation: null };
}

/** Starts to keep the unsaved work of an editor's page. A page that has reloaded continues its existing work. */
async function beginSession(page: WebContents, kind: unknown): Promise<{ sessionId: string }> {
  if (!isOneOf(EDITOR_KINDS, kind)) throw new Error('Invalid recovery editor kind.');
  const editor = kind === 'recording' ? findRecordingEditor(page) : findCaptureEditor(page);
  if (!editor) throw new Error('No active editor recovery session.');
  const pageId = page.id;
  const binding = editorRecoveryByPage.get(pageId) ?? (await openSession(kind, editor));
  editorRecoveryByPage.set(pageId, binding);
  manager.beginPage(binding.sessionId);
  if (editor.savedEdits) await manager.keepSavedEdits(binding.sessionId, editor.savedEdits, false);
  // Ends the recovery session now, because the window has closed while the session was being written.
  if (page.isDestroyed()) endSession(pageId, 'unasked');
  return { sessionId: binding.sessionId };
}

async function offerLostSession({ sessionId, generation }: RecoveryBinding): Promise<void> {
  const [, summary] = await Promise.all([
    manager.markGenerationFailed(sessionId, generation),
    manager.markRecoverable(sessionId),
  ]);
  if (summary) await showRecoveryPrompt(sessionId);
}

function endSession(pageId: number, end: EditorEnd): boolean {
  const binding = editorRecoveryByPage.get(pageId);
  if (!binding) return false;
  editorRecoveryByPage.delete(pageId);
  sessionIdByEndedPage.set(pageId, binding.sessionId);
  const ending = {
    agreed: () => manager.closeClean(binding.sessionId),
    unasked: () => manager.markRecoverable(binding.sessionId),
    'before-export': () => manager.markWaiting(binding.sessionId),
    lost: () => offerLostSession(binding),
  }[end]();
  ending.catch((error) => console.error('[editor-recovery] failed to end a session:', error));
  return true;
}

function keepSession(pageId: number): void {
  const binding = editorRecoveryByPage.get(pageId);
  if (binding) void manager.activate(binding.sessionId);
}

/**
 * Checks that a request comes from the page to which the unsaved work belongs. Returns the request's fields and its
 * required text.
 */
function readBoundRequest(page: WebContents, request: unknown, name: string, textField: string) {
  const fields = isJsonObject(request) ? request : {};
  const binding = editorRecoveryByPage.get(page.id);
  const text = fields[textField];
  if (!binding || binding.sessionId !== fields.sessionId || typeof text !== 'string') {
    throw new Error(`Invalid recovery ${name} request.`);
  }
  return { binding, text, fields };
}

const offerRecording = (recording: UnopenedRecording): Promise<void> =>
  manager.offer({
    kind: 'recording',
    title: path.parse(recording.videoPath).name,
    launchPayload: JSON.stringify(recording),
    ownedPaths: recoveryOwnedPathsFromPayload(recording),
  });

/** Asks before a recording is deleted that may exist nowhere else. Hides its offer until the user has answered. */
async function mayDiscard(sessionId: string): Promise<boolean> {
  const offer = manager.getLatestSummary();
  if (offer?.sessionId !== sessionId || !offer.isWaiting) return true;
  manager.suppress(sessionId);
  const { response } = await showMessageBox({
    type: 'warning',
    message: 'Delete this recording?',
    detail: "If it isn't saved as a project or video, it will be lost. This can't be undone.",
    buttons: ['Delete', 'Cancel'],
    defaultId: 1,
    cancelId: 1,
  });
  if (response !== 0) manager.unsuppress(sessionId);
  return response === 0;
}

export const editorRecovery: EditorRecoveryService = {
  initialize: () => manager.initialize(),
  startOffer: () => manager.startOffer(),
  subscribe: (listener) => manager.subscribe(listener),
  getLatestSummary: () => manager.getLatestSummary(),
  getLeasedPaths: () => manager.getLeasedPaths(),
  async findUseOfPath(entryPath) {
    if (await isProjectOfOpenCapture(entryPath)) return 'open';
    const use = await manager.findUseOfPath(entryPath);
    return use === 'recoverable' && (await hasLostWork(entryPath)) ? 'resumable' : use;
  },
  isNeededByOthers: async (pageId, folder) =>
    (await manager.findUseOfPath(folder, editorRecoveryByPage.get(pageId)?.sessionId)) !== null,
  markAllActiveRecoverable: () => manager.markAllActiveRecoverable(),
  closeAllActiveCleanlySync: () => manager.closeAllActiveCleanlySync(),
  endSession,
  keepSession,
  offerRecording,
};

export function registerRecoveryRequests(): void {
  registerIpc('editor-recovery:begin', ({ sender }, request) =>
    beginSession(sender, isJsonObject(request) ? request.kind : undefined),
  );
  registerIpc('editor-recovery:checkpoint', ({ sender }, request) => {
    const { binding, text } = readBoundRequest(sender, request, 'checkpoint', 'checkpointJson');
    // Marks the stored work that the page was restored from as good. A later crash must not be blamed on it.
    binding.generation = null;
    return manager.writeCheckpoint(binding.sessionId, text);
  });
  registerIpc('editor-recovery:sidecar', ({ sender }, request) => {
    const { binding, text, fields } = readBoundRequest(sender, request, 'sidecar', 'extension');
    return manager.writeSidecar(binding.sessionId, new Uint8Array(assertArrayBufferLike(fields.data, 'data')), text);
  });
  registerIpc('editor-recovery:rebase', async ({ sender }, request) => {
    const { binding, text } = readBoundRequest(sender, request, 'rebase', 'launchPayload');
    const launchData = Object(JSON.parse(text));
    const launchPayload = JSON.stringify({ ...launchData, ...(await describeSource(launchData)) });
    await manager.rebase(binding.sessionId, launchPayload, titleOf(launchData));
    return { ok: true as const };
  });
  registerIpc('editor-recovery:get-status', ({ sender }) =>
    isDockWindowSender(sender) ? manager.getLatestSummary() : null,
  );
  registerIpc(
    'editor-recovery:continue',
    ({ sender }, sessionId) =>
      isDockWindowSender(sender) && continueRecoverySession(typeof sessionId === 'string' ? sessionId : undefined),
  );
  registerIpc('editor-recovery:discard', async ({ sender }, sessionId) => {
    if (!isDockWindowSender(sender) || typeof sessionId !== 'string') return false;
    // Shows the editor that still has this unsaved work open, if there is one. That editor then decides about the
    // files.
    if (await returnToOpenEditor(sessionId)) return true;
    if (!(await mayDiscard(sessionId))) return false;
    await manager.discardAndRestoreEdits(sessionId);
    // Starts the time limit of the next lost work, because the dock now offers it to the user.
    manager.startOffer();
    return true;
  });
}
