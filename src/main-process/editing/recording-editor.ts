import { BrowserWindow, type WebContents } from 'electron';
import { isJsonObject } from '#contracts/base/json';
import { appState, isLiveWindow } from '../app-state';
import { services } from '../services';
import { registerIpc } from '../shell/ipc/register-ipc';
import { getPreferredEditorWindow } from '../shell/windows/active-editor-window';
import {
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
    opensSavedWork: recovery === null && readPathIn(payload, 'projectDir') !== null,
    handleClosed(_end, wasOpen) {
      launches.delete(pageId);
      if (wasOpen) bringDockBack();
    },
  });
  const page = window.webContents;
  const pageId = page.id;
  const launch = { payload, recovery, isCollected: false };
  launches.set(pageId, launch);
  // A broken page loads itself again: it would come back without its recording, and closing it would give that up.
  page.on('did-navigate', () => {
    launch.isCollected = false;
  });
  return window;
}

/** Null for a text that names none. */
export function readPathIn(payload: string | null, key: 'projectDir' | 'videoPath'): string | null {
  try {
    const data: unknown = JSON.parse(payload ?? '');
    const value = isJsonObject(data) ? data[key] : null;
    return typeof value === 'string' ? value : null;
  } catch {
    return null;
  }
}

/** The editors that have this project open. */
export async function listEditorsOfProject(projectDir: string): Promise<BrowserWindow[]> {
  const editors = BrowserWindow.getAllWindows().flatMap((window) => {
    const { id } = window.webContents;
    const openDir = launches.has(id) ? readPathIn(getBaseOfPage(id) ?? launches.get(id)!.payload, 'projectDir') : null;
    return openDir === null ? [] : [{ window, openDir }];
  });
  if (editors.length === 0) return [];
  const [place, ...places] = await Promise.all(
    [projectDir, ...editors.map(({ openDir }) => openDir)].map(resolvePlace),
  );
  return editors.flatMap(({ window }, index) => (places[index] === place && isLiveWindow(window) ? [window] : []));
}

/** Brings the editor forward that has this project open: a second one would save over its work. Null when none has. */
export async function showEditorOfProject(projectDir: string): Promise<BrowserWindow | null> {
  const window = (await listEditorsOfProject(projectDir)).find(isEditorWindow) ?? null;
  if (window) showEditorWindow(window);
  return window;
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
  registerIpc('hide-editor-until-closed', ({ sender }) => {
    const window = BrowserWindow.fromWebContents(sender);
    if (window && hideUntilClosed(window)) bringDockBack();
  });
}
