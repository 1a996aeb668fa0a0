import type { BrowserWindow, RenderProcessGoneDetails } from 'electron';
import type { CaptureEditorLaunchData, EditorKind } from '#contracts/editor-launch';
import { appState, appWindows, isLiveWindow } from '../app-state';
import { services } from '../services';
import { clearActiveEditorWindow, getEditorWindow, rememberActiveEditorWindow } from '../shell/active-editor-window';
import { createAppWindow } from '../shell/app-window';
import { createCrashReportForRenderer } from '../shell/crash-reports';
import { appendLocalDiagnostic } from '../shell/local-diagnostics';
import { registerIpc } from '../shell/register-ipc';
import { isActiveCaptureEditorSender } from '../shell/sender-windows';
import { APP_ZOOM_FACTOR } from '../shell/window-lifecycle';
import { requestCaptureEditorFlush, requestEditorCloseConfirmation } from './ask-editor';

const editors = {
  recording: { route: '/', title: 'Recording editor', slot: 'recordingEditor', lostEvent: 'recording-editor-gone' },
  capture: {
    route: '/capture-editor',
    title: 'Capture editor',
    slot: 'captureEditor',
    lostEvent: 'capture-editor-gone',
  },
} as const;

/** What each editor opens, until its page collects it. */
interface LaunchData {
  /** A `RecordingEditorLaunchPayload` as JSON text. */
  recording: string | null;
  capture: CaptureEditorLaunchData | null;
}
const launchData: LaunchData = { recording: null, capture: null };

function consumeLaunchData<Kind extends EditorKind>(kind: Kind): LaunchData[Kind] {
  const data = launchData[kind];
  launchData[kind] = null;
  return data;
}

/** Windows whose page is being asked, so that a second click on the close button asks nothing. */
const closing = new WeakMap<BrowserWindow, Promise<boolean>>();

async function askAndClose(kind: EditorKind, window: BrowserWindow): Promise<boolean> {
  const decision = await requestEditorCloseConfirmation(window);
  if (decision === 'keep-open') {
    closing.delete(window);
    services.shell.cancelQuit();
    return false;
  }
  const isSaved = decision === 'close' && (kind === 'recording' || (await requestCaptureEditorFlush(window)));
  // A page that is busy has agreed to nothing: its window closes, its work stays recoverable.
  if (!isSaved) services.editorRecovery.keepRecoverable(kind);
  if (!window.isDestroyed()) window.destroy();
  return true;
}

function closeWindow(kind: EditorKind, window: BrowserWindow): Promise<boolean> {
  const asked = closing.get(window) ?? askAndClose(kind, window);
  closing.set(window, asked);
  return asked;
}

/** Closes the open editor of a kind if its page, and the user, agree. False when it stays open. */
export async function closeEditorWindow(kind: EditorKind): Promise<boolean> {
  const window = getEditorWindow(kind);
  return !isLiveWindow(window) || closeWindow(kind, window);
}

function handleLostPage(kind: EditorKind, window: BrowserWindow, { reason, exitCode }: RenderProcessGoneDetails): void {
  if (appState.isAppQuitting || reason === 'killed') return;
  const hasRecoverySession = services.editorRecovery.keepRecoverable(kind);
  appendLocalDiagnostic('renderer', editors[kind].lostEvent, { reason, exitCode, hasRecoverySession });
  void createCrashReportForRenderer(kind, reason, exitCode);
  window.hide();
  window.destroy();
}

export function openEditorWindow<Kind extends EditorKind>(kind: Kind, data: LaunchData[Kind]): void {
  const { route, title, slot } = editors[kind];
  launchData[kind] = data;
  const window = createAppWindow({
    route,
    title,
    width: 1280,
    height: 820,
    minWidth: 900,
    minHeight: 600,
    onPageLost: (lostWindow, details) => handleLostPage(kind, lostWindow, details),
  });
  appWindows[slot] = window;
  rememberActiveEditorWindow(kind);

  window.once('ready-to-show', () => window.show());
  window.on('focus', () => rememberActiveEditorWindow(kind));
  window.webContents.once('did-finish-load', () => window.webContents.setZoomFactor(APP_ZOOM_FACTOR));
  window.on('close', (event) => {
    event.preventDefault();
    void closeWindow(kind, window);
  });
  window.once('closed', () => {
    if (appWindows[slot] !== window) return;
    appWindows[slot] = null;
    launchData[kind] = null;
    clearActiveEditorWindow(kind);
  });
  services.shell.ensureDockIcon();
}

export function registerEditorWindows(): void {
  registerIpc('consume-pending-editor-data', () => consumeLaunchData('recording'));
  registerIpc('consume-pending-capture-data', (event) =>
    isActiveCaptureEditorSender(event.sender) ? consumeLaunchData('capture') : null,
  );
}
