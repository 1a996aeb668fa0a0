import path from 'node:path';
import { BrowserWindow } from 'electron';
import { isOneOf } from '#contracts/base/is-one-of';
import { isJsonObject } from '#contracts/base/json';
import { CAPTURE_MODES } from '#contracts/capture/screenshot';
import type { EditorKind, InitialFrameStyle } from '#contracts/editing/editor-launch';
import { appState, appWindows } from '../../app-state';
import { services } from '../../services';
import { oncePageListens } from '../../shell/ipc/once-page-listens';
import { sendToPage } from '../../shell/ipc/register-ipc';
import { showMessageBox } from '../../shell/windows/show-message-box';
import { createCaptureEditorWindow } from '../capture-editor';
import { getBundleOfPng, isScreenshot } from '../capture-manifests';
import { type RecoveredSession, showEditorWindow } from '../editor-windows';
import { BUNDLE_PNG_NAME, isLumarekProjectPath, isRecordingProjectBundle, resolveRealPath } from '../project-paths';
import { warnItemIsMissing, warnProjectIsOpen } from '../projects/project-dialogs';
import { createEditorWindow, findOpenedPlace, listEditorsOf } from '../recording-editor';
import { normalizeDisplayDimensions } from '../recording-launch-data';
import { editorRecoveryByPage, toRecoveredSession } from './page-sessions';
import { editorRecoveryManager, type RecoveryLaunch } from './recovery-manager';

const FALLBACK_NOTICE =
  'The saved project was unavailable, so Lumarek restored the original media with the latest recoverable edits.';

type LaunchData = Record<string, unknown>;

function parseRecord(text: string): LaunchData | null {
  try {
    const value: unknown = JSON.parse(text);
    return isJsonObject(value) ? value : null;
  } catch {
    return null;
  }
}

async function isGone(kind: RecoveryLaunch['kind'], data: LaunchData | null): Promise<boolean> {
  const place = kind === 'recording' ? data?.projectDir : data?.pngPath;
  return (
    typeof place === 'string' && !(await (kind === 'recording' ? isRecordingProjectBundle(place) : isScreenshot(place)))
  );
}

/**
 * Shows the editor of this unsaved work if it is still open, as after a forced sign-out. Two editors would overwrite
 * each other's work.
 */
export async function returnToOpenEditor(sessionId: string): Promise<BrowserWindow | null> {
  const isItsEditor = ({ webContents }: BrowserWindow) =>
    editorRecoveryByPage.get(webContents.id)?.sessionId === sessionId;
  const window = BrowserWindow.getAllWindows().find(isItsEditor);
  if (!window) return null;
  showEditorWindow(window);
  await editorRecoveryManager.activate(sessionId);
  return window;
}

/** Whether another editor has the project open. Windows of crashed pages don't count. */
const isOpenElsewhere = async (projectDir: string) =>
  (await listEditorsOf(projectDir)).some(({ webContents }) => editorRecoveryByPage.has(webContents.id));

async function reopenCaptureEditor(data: LaunchData, session: RecoveredSession): Promise<BrowserWindow | null> {
  const { pngPath, captureTimestamp, captureMode } = data;
  if (typeof pngPath !== 'string') return null;
  if (!(await isScreenshot(pngPath))) {
    await warnItemIsMissing(getBundleOfPng(pngPath) ?? pngPath, 'Put it back to where it was, then continue editing.');
    return null;
  }
  const displayDimensions = normalizeDisplayDimensions(data.displayDimensions);
  const isOpen = await createCaptureEditorWindow(
    pngPath,
    typeof captureTimestamp === 'number' ? captureTimestamp : undefined,
    {
      ...(isOneOf(CAPTURE_MODES, captureMode) && { captureMode }),
      ...(displayDimensions && { displayDimensions }),
      ...(data.defaultSource === 'area-capture-edit' && { defaultSource: data.defaultSource }),
      initialFrameStyle: data.initialFrameStyle as InitialFrameStyle,
    },
    session,
  );
  return isOpen ? appWindows.captureEditor : null;
}

/** Opens an editor with unsaved work. `pngPath` is the picture to open instead of the stored one. */
async function reopenEditor(launch: RecoveryLaunch, pngPath?: string): Promise<BrowserWindow | null> {
  const { sessionId, kind } = launch;
  const saved = parseRecord(launch.launchPayload);
  const isFallback = await isGone(kind, saved);
  const data = isFallback ? parseRecord(launch.originalLaunchPayload) : saved;
  if (!data) {
    await editorRecoveryManager.discard(sessionId);
    return null;
  }
  if (kind === 'recording' && typeof data.projectDir === 'string' && (await isOpenElsewhere(data.projectDir))) {
    await warnProjectIsOpen(data.projectDir, 'Close that window first, then continue editing.');
    return null;
  }
  const isRestored = isFallback && !(await isGone(kind, data));
  const session = toRecoveredSession(launch);
  const window =
    kind === 'recording'
      ? createEditorWindow(JSON.stringify(data), session)
      : await reopenCaptureEditor(
          { ...data, ...(pngPath !== undefined && { pngPath }) },
          { ...session, projectDir: isFallback || !saved ? null : getBundleOfPng(String(saved.pngPath)) },
        );
  if (window && isRestored) {
    const page = window.webContents;
    oncePageListens(page, () => sendToPage(page, 'editor-recovery:fallback-notice', FALLBACK_NOTICE));
  }
  return window;
}

interface LostWork {
  sessionId: string;
  /** The picture with which to continue: the original file, or its copy in the project. */
  pngPath?: string;
}

/** Returns the paths that a user could open to continue this unsaved work. */
async function listOpenablePaths({ kind, launchPayload, checkpointJson }: RecoveryLaunch): Promise<unknown[]> {
  if (kind === 'recording') return [await findOpenedPlace(launchPayload)];
  return [parseRecord(launchPayload)?.pngPath, Object(parseRecord(checkpointJson ?? '')?.manifest).pngPath];
}

/** Returns the latest unsaved work on a project, picture or video that an editor has left behind. */
export async function findLostWork(kind: EditorKind, itemPath: string): Promise<LostWork | null> {
  const sessionIds = editorRecoveryManager.listRecoverable(kind);
  // Returns before any disk access if there is no unsaved work, so that recordings opened at the same time get their
  // windows in the right order.
  if (sessionIds.length === 0) return null;
  const place = await resolveRealPath(itemPath);
  for (const sessionId of sessionIds) {
    const launch = await editorRecoveryManager.readLaunch(sessionId);
    for (const candidate of launch ? await listOpenablePaths(launch) : []) {
      if (typeof candidate !== 'string' || (await resolveRealPath(candidate)) !== place) continue;
      return { sessionId, ...(kind === 'capture' && { pngPath: candidate }) };
    }
  }
  return null;
}

/** Whether opening this project, picture or video would continue lost work. */
export async function hasLostWork(itemPath: string): Promise<boolean> {
  const pngPath = isLumarekProjectPath(itemPath) ? path.join(itemPath, BUNDLE_PNG_NAME) : itemPath;
  return ((await findLostWork('recording', itemPath)) ?? (await findLostWork('capture', pngPath))) !== null;
}

/**
 * Whether there is unsaved work on a project or picture that is about to be replaced. If so, tells the user to decide
 * about the work first.
 */
export async function warnOfLostWork(kind: EditorKind, itemPath: string): Promise<boolean> {
  if (!(await findLostWork(kind, itemPath))) return false;
  await showMessageBox({
    type: 'warning',
    message: `"${path.basename(getBundleOfPng(itemPath) ?? itemPath)}" has unsaved changes.`,
    detail: 'Open it to continue or discard them, or save under another name.',
  });
  return true;
}

/** Editors that are opening to continue unsaved work, by the work's id. */
const reopening = new Map<string, Promise<BrowserWindow | null>>();

async function reopenOnce({ sessionId, pngPath }: LostWork): Promise<BrowserWindow | null> {
  editorRecoveryManager.suppress(sessionId);
  const offerAgain = () => {
    reopening.delete(sessionId);
    editorRecoveryManager.unsuppress(sessionId);
  };
  let window: BrowserWindow | null = null;
  try {
    const launch = await editorRecoveryManager.openLatest(sessionId);
    window = launch && (await reopenEditor(launch, pngPath));
  } finally {
    if (!window) offerAgain();
  }
  // Offers the lost work again if the editor closes before its page has taken the work over.
  window?.once('closed', offerAgain);
  return window;
}

/** Returns the editor that continues unsaved work, opening it only once. Returns null if it can't be opened. */
export async function resumeLostWork(work: LostWork): Promise<BrowserWindow | null> {
  const openEditor = await returnToOpenEditor(work.sessionId);
  if (openEditor) return openEditor;
  const window = reopening.get(work.sessionId) ?? reopenOnce(work);
  reopening.set(work.sessionId, window);
  return window;
}

/** Opens an editor with unsaved work, by default the latest. Returns whether it has opened. */
export async function continueRecoverySession(
  sessionId = editorRecoveryManager.getLatestSummary()?.sessionId,
): Promise<boolean> {
  if (sessionId === undefined || !(await resumeLostWork({ sessionId }))) return false;
  services.captureDock.clearScreenForEditor();
  return true;
}

export async function showRecoveryPrompt(sessionId: string): Promise<void> {
  if (appState.isAppQuitting) return;
  const { response } = await showMessageBox({
    type: 'warning',
    title: 'The editor closed unexpectedly',
    message: 'The editor closed unexpectedly',
    detail: 'Lumarek preserved your recent edits.',
    buttons: ['Continue Editing', 'Cancel'],
    defaultId: 0,
    cancelId: 1,
  });
  if (response === 0) await continueRecoverySession(sessionId);
}
