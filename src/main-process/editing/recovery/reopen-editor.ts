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
import { BUNDLE_PNG_NAME, isLumarekProjectPath, isRecordingProjectBundle, resolvePlace } from '../project-paths';
import { tellIsGone, tellProjectIsOpen } from '../projects/project-dialogs';
import { createEditorWindow, listEditorsOf, readOpenedPlace } from '../recording-editor';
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

/** A forced sign-out makes work recoverable, and its editor may stay open. A second one would end with the first. */
export async function returnToOpenEditor(sessionId: string): Promise<BrowserWindow | null> {
  const isItsEditor = ({ webContents }: BrowserWindow) =>
    editorRecoveryByPage.get(webContents.id)?.sessionId === sessionId;
  const window = BrowserWindow.getAllWindows().find(isItsEditor);
  if (!window) return null;
  showEditorWindow(window);
  await editorRecoveryManager.activate(sessionId);
  return window;
}

/** The window of a lost page may still be there, but has no session any more. */
const isOpenElsewhere = async (projectDir: string) =>
  (await listEditorsOf(projectDir)).some(({ webContents }) => editorRecoveryByPage.has(webContents.id));

async function reopenCaptureEditor(data: LaunchData, session: RecoveredSession): Promise<BrowserWindow | null> {
  const { pngPath, captureTimestamp, captureMode } = data;
  if (typeof pngPath !== 'string') return null;
  if (!(await isScreenshot(pngPath))) {
    await tellIsGone(getBundleOfPng(pngPath) ?? pngPath, 'Put it back to where it was, then continue editing.');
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

/** A picture is named if it isn't the one with which the launch data would go on. */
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
    await tellProjectIsOpen(data.projectDir, 'Close that window first, then continue editing.');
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
  /** The picture on which to go on: the one that was being edited, or its copy in the project that it was saved as. */
  pngPath?: string;
}

/** What somebody would open to see the work of a session. */
function listPlaces({ kind, launchPayload, checkpointJson }: RecoveryLaunch): unknown[] {
  if (kind === 'recording') return [readOpenedPlace(launchPayload)];
  return [parseRecord(launchPayload)?.pngPath, Object(parseRecord(checkpointJson ?? '')?.manifest).pngPath];
}

/** The latest work on a project, a picture or a video that waits to be continued. */
export async function findLostWork(kind: EditorKind, itemPath: string): Promise<LostWork | null> {
  const sessionIds = editorRecoveryManager.listRecoverable(kind);
  // Without a look at the disk, recordings that are opened at once get their windows in that order.
  if (sessionIds.length === 0) return null;
  const place = await resolvePlace(itemPath);
  for (const sessionId of sessionIds) {
    const launch = await editorRecoveryManager.readLaunch(sessionId);
    for (const candidate of launch ? listPlaces(launch) : []) {
      if (typeof candidate !== 'string' || (await resolvePlace(candidate)) !== place) continue;
      return { sessionId, ...(kind === 'capture' && { pngPath: candidate }) };
    }
  }
  return null;
}

/** Whether somebody who opens this project, picture or video goes on with lost work. */
export async function hasLostWork(itemPath: string): Promise<boolean> {
  const pngPath = isLumarekProjectPath(itemPath) ? path.join(itemPath, BUNDLE_PNG_NAME) : itemPath;
  return ((await findLostWork('recording', itemPath)) ?? (await findLostWork('capture', pngPath))) !== null;
}

/**
 * To be asked before a project or a picture is replaced: lost work on the old one would go on over the new one. True when
 * the user was told to decide about that work first.
 */
export async function tellOfLostWork(kind: EditorKind, itemPath: string): Promise<boolean> {
  if (!(await findLostWork(kind, itemPath))) return false;
  await showMessageBox({
    type: 'warning',
    message: `"${path.basename(getBundleOfPng(itemPath) ?? itemPath)}" has unsaved changes.`,
    detail: 'Open it to continue or discard them, or save under another name.',
  });
  return true;
}

/** The editors that are being opened to go on with lost work, by its session. */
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
  // Its page may never get as far as taking the session over.
  window?.once('closed', offerAgain);
  return window;
}

/** Gives the one editor that goes on with this work, however often it is asked for. Null when none can be opened. */
export async function resumeLostWork(work: LostWork): Promise<BrowserWindow | null> {
  const openEditor = await returnToOpenEditor(work.sessionId);
  if (openEditor) return openEditor;
  const window = reopening.get(work.sessionId) ?? reopenOnce(work);
  reopening.set(work.sessionId, window);
  return window;
}

/** Opens an editor that goes on with a lost one's work, by default the latest. True when one was opened. */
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
