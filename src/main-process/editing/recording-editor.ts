import { BrowserWindow, type WebContents } from 'electron';
import { isJsonObject } from '#contracts/base/json';
import { appState, isLiveWindow } from '../app-state';
import { services } from '../services';
import { registerIpc, registerIpcEvent } from '../shell/ipc/register-ipc';
import { getPreferredEditorWindow } from '../shell/windows/active-editor-window';
import {
  closeEditorWindow,
  hideUntilClosed,
  isEditorWindow,
  openEditorWindow,
  type RecoveredSession,
  showEditorWindow,
} from './editor-windows';
import { resolvePlace } from './project-paths';
import { normalizePendingEditorData } from './recording-launch-data';
import { getBaseOfPage, readSessionOfPage, toRecoveredSession } from './recovery/page-sessions';

interface RecordingLaunch {
  /** A `RecordingEditorLaunchPayload` as JSON text; null for an editor that opens empty. */
  payload: string | null;
  recovery: RecoveredSession | null;
  isCollected: boolean;
  /** The page has loaded and shows no video, such as after a project that can't be opened. */
  isEmpty: boolean;
}

/** By the id of the page. Several recordings can be open, and can be opening at the same time. */
const launches = new Map<number, RecordingLaunch>();

/** What a page has opened, for the session that brings it back after a crash. */
export const getRecordingLaunch = (page: WebContents): Readonly<RecordingLaunch> | null =>
  launches.get(page.id) ?? null;

/** Without any window the user could not go on. During a quit or after a sign-out the dock would be in the way. */
function bringDockBack(): void {
  if (appState.isAppQuitting || !services.account.hasVerifiedActiveSession() || getPreferredEditorWindow()) return;
  services.captureDock.showDefaultDockViewForActivation();
}

/** Opens a further recording editor beside those that are open. */
export function createEditorWindow(
  payload: string | null = null,
  recovery: RecoveredSession | null = null,
): BrowserWindow {
  services.desktopWallpaper.warmCurrentDesktopWallpaper();
  const window = openEditorWindow('recording', {
    isShownByPage: payload !== null,
    opensSavedWork: recovery === null && readProjectDir(payload) !== null,
    handleClosed(_end, wasOpen) {
      launches.delete(pageId);
      if (wasOpen) bringDockBack();
    },
  });
  const page = window.webContents;
  const pageId = page.id;
  const launch = { payload, recovery, isCollected: false, isEmpty: false };
  launches.set(pageId, launch);
  // A broken page loads itself again: it would come back without its recording, and closing it would give that up.
  page.on('did-navigate', () => {
    launch.isCollected = false;
    launch.isEmpty = false;
  });
  return window;
}

function readPath(payload: string | null, ...keys: string[]): string | null {
  try {
    const data: unknown = JSON.parse(payload ?? '');
    const value = isJsonObject(data) ? keys.map((key) => data[key]).find(Boolean) : null;
    return typeof value === 'string' ? value : null;
  } catch {
    return null;
  }
}

/** Null for launch data that opens no project. */
export const readProjectDir = (payload: string | null) => readPath(payload, 'projectDir');

/** The project or the video that an editor is opened with, where the user has it. */
export const readOpenedPlace = (payload: string | null) =>
  readPath(payload, 'projectDir', 'sourcePath', 'videoFilePath', 'videoPath');

/** The editors that have this project or video open. */
export async function listEditorsOf(place: string): Promise<BrowserWindow[]> {
  const editors = BrowserWindow.getAllWindows().flatMap((window) => {
    const launch = launches.get(window.webContents.id);
    if (!launch || launch.isEmpty) return [];
    const openPlace = readOpenedPlace(getBaseOfPage(window.webContents.id) ?? launch.payload);
    return openPlace === null ? [] : [{ window, openPlace }];
  });
  if (editors.length === 0) return [];
  const [wanted, ...places] = await Promise.all(
    [place, ...editors.map(({ openPlace }) => openPlace)].map(resolvePlace),
  );
  return editors.flatMap(({ window }, index) => (places[index] === wanted && isLiveWindow(window) ? [window] : []));
}

/** Brings the editor forward that has this project or video open. Null when none has. */
export async function showEditorOf(place: string): Promise<BrowserWindow | null> {
  const window = (await listEditorsOf(place)).find(isEditorWindow) ?? null;
  if (window) showEditorWindow(window);
  return window;
}

/** To be called before another editor opens. Lost work that an empty editor could not load is offered again. */
export async function closeEmptyEditors(): Promise<void> {
  const isEmpty = (window: BrowserWindow) => isEditorWindow(window) && launches.get(window.webContents.id)?.isEmpty;
  await Promise.all(
    BrowserWindow.getAllWindows()
      .filter(isEmpty)
      .map((window) => closeEditorWindow('recording', window)),
  );
}

/** A page gets what it is to open once each time that it loads, and from the second time on with its edits. */
async function consumePendingEditorData(page: WebContents): Promise<string | null> {
  const launch = launches.get(page.id);
  if (!launch || launch.isCollected) return null;
  launch.isCollected = true;
  const session = await readSessionOfPage(page.id);
  if (session) {
    launch.payload = session.launchPayload;
    launch.recovery = toRecoveredSession(session);
  }
  const given = launch.payload;
  launch.payload = given && (await normalizePendingEditorData(given));
  if (!launch.recovery) {
    if (given && !launch.payload) throw new Error('The recording is missing or can’t be read.');
    return launch.payload;
  }
  // A checkpoint names its own media, so it is worth having even where the launch data opens nothing.
  const { sessionId, generation, checkpoint } = launch.recovery;
  return JSON.stringify({
    ...JSON.parse(launch.payload ?? '{}'),
    recoveryMode: true,
    recoverySessionId: sessionId,
    recoveryGeneration: generation,
    recoveryCheckpoint: checkpoint,
  });
}

export function registerRecordingEditor(): void {
  registerIpc('consume-pending-editor-data', ({ sender }) => consumePendingEditorData(sender));
  registerIpc('show-editor-window', ({ sender }) => {
    const window = BrowserWindow.fromWebContents(sender);
    if (window && isEditorWindow(window)) showEditorWindow(window);
  });
  registerIpcEvent('editor:tell-emptiness', ({ sender }, isEmpty) => {
    const launch = launches.get(sender.id);
    if (launch) launch.isEmpty = isEmpty === true;
  });
  registerIpc('hide-editor-until-closed', ({ sender }) => {
    const window = BrowserWindow.fromWebContents(sender);
    if (window && hideUntilClosed(window)) bringDockBack();
  });
}
