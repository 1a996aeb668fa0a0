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
import { resolveRealPath } from './project-paths';
import { isSourceGone, normalizePendingEditorData } from './recording-launch-data';
import { getLaunchPayloadOfPage, readSessionOfPage, toRecoveredSession } from './recovery/page-sessions';

interface RecordingLaunch {
  /** The project or recording that the editor opens, as JSON, or null for an empty editor. */
  payload: string | null;
  recovery: RecoveredSession | null;
  isCollected: boolean;
  /** True if the editor has loaded without a video, for instance because the project can't be opened. */
  isEmpty: boolean;
}

/** What each editor's page has opened, by page id. Several recordings can be open or opening at the same time. */
const launches = new Map<number, RecordingLaunch>();

/** Returns which project or recording a page has opened. */
export const getRecordingLaunch = (page: WebContents): Readonly<RecordingLaunch> | null =>
  launches.get(page.id) ?? null;

/** Shows the dock if no other window is left, except during a quit and after a sign-out. */
function showDockIfNoEditorIsOpen(): void {
  if (appState.isAppQuitting || !services.account.hasVerifiedActiveSession() || getPreferredEditorWindow()) return;
  services.captureDock.showDefaultDockViewForActivation();
}

/** Opens an additional recording editor. */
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
      if (wasOpen) showDockIfNoEditorIsOpen();
    },
  });
  const page = window.webContents;
  const pageId = page.id;
  const launch = { payload, recovery, isCollected: false, isEmpty: false };
  launches.set(pageId, launch);
  // Tells the page again what to open after a reload. Otherwise, the editor would be empty, and closing it would
  // discard the recording.
  page.on('did-navigate', () => {
    launch.isCollected = false;
    launch.isEmpty = false;
  });
  return window;
}

function parsePayload(payload: string | null): Record<string, unknown> {
  try {
    const data: unknown = JSON.parse(payload ?? '');
    return isJsonObject(data) ? data : {};
  } catch {
    return {};
  }
}

const findText = (...values: unknown[]): string | null => {
  const value = values.find(Boolean);
  return typeof value === 'string' ? value : null;
};

/** Returns the folder of the project that an editor opens, or null if it opens none. */
export const readProjectDir = (payload: string | null) => findText(parsePayload(payload).projectDir);

/**
 * Returns the user's own path of the project or video that an editor was opened with. If another video has taken that
 * path, returns the path of the editor's copy.
 */
export async function findOpenedPlace(payload: string | null): Promise<string | null> {
  const data = parsePayload(payload);
  const sourcePath = (await isSourceGone(data)) ? null : data.sourcePath;
  return findText(data.projectDir, sourcePath, data.videoFilePath, data.videoPath);
}

/** Returns all editors that have this project or video open. */
export async function listEditorsOf(place: string): Promise<BrowserWindow[]> {
  const editors = BrowserWindow.getAllWindows().flatMap((window) => {
    const launch = launches.get(window.webContents.id);
    if (!launch || launch.isEmpty) return [];
    return { window, payload: getLaunchPayloadOfPage(window.webContents.id) ?? launch.payload };
  });
  if (editors.length === 0) return [];
  const resolveOpenedPlace = async (payload: string | null) => {
    const openedPlace = await findOpenedPlace(payload);
    return openedPlace && resolveRealPath(openedPlace);
  };
  const [wanted, ...places] = await Promise.all([
    resolveRealPath(place),
    ...editors.map(({ payload }) => resolveOpenedPlace(payload)),
  ]);
  return editors.flatMap(({ window }, index) => (places[index] === wanted && isLiveWindow(window) ? [window] : []));
}

/** Shows the editor that has this project or video open. Returns null if there is none. */
export async function showEditorOf(place: string): Promise<BrowserWindow | null> {
  const window = (await listEditorsOf(place)).find(isEditorWindow) ?? null;
  if (window) showEditorWindow(window);
  return window;
}

/** Closes editors without a video before another one opens. Unsaved work that they couldn't load is offered again. */
export async function closeEmptyEditors(): Promise<void> {
  const isEmpty = (window: BrowserWindow) => isEditorWindow(window) && launches.get(window.webContents.id)?.isEmpty;
  await Promise.all(
    BrowserWindow.getAllWindows()
      .filter(isEmpty)
      .map((window) => closeEditorWindow('recording', window)),
  );
}

/** Returns what an editor's page must open, once after each load. After a reload, this includes the unsaved edits. */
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
  // Returns the stored unsaved work even if the launch data is invalid, because the work contains its own media paths.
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
    if (window && hideUntilClosed(window)) showDockIfNoEditorIsOpen();
  });
}
