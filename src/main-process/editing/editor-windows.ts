import type { BrowserWindow, RenderProcessGoneDetails } from 'electron';
import { APP_ZOOM_FACTOR } from '#contracts/base/geometry';
import type { EditorKind, RecoveryGeneration } from '#contracts/editing/editor-launch';
import { appState, appWindows, isLiveWindow } from '../app-state';
import { type EditorEnd, services } from '../services';
import { createCrashReportForRenderer } from '../shell/diagnostics/crash-reports';
import { appendLocalDiagnostic } from '../shell/diagnostics/local-diagnostics';
import { markPageAsLost } from '../shell/ipc/on-page-end';
import {
  clearActiveEditorWindow,
  getEditorWindow,
  rememberActiveEditorWindow,
} from '../shell/windows/active-editor-window';
import { createAppWindow } from '../shell/windows/app-window';
import { getWorkWindowOptions } from '../shell/windows/work-window';
import { requestCaptureEditorFlush, requestEditorCloseConfirmation } from './ask-editor';

const editors = {
  recording: { route: '/', title: 'Recording Editor', slot: 'recordingEditor', lostEvent: 'recording-editor-gone' },
  capture: {
    route: '/capture-editor',
    title: 'Capture Editor',
    slot: 'captureEditor',
    lostEvent: 'capture-editor-gone',
  },
} as const;

/** Unsaved work of a lost editor, from which a new editor continues. */
export interface RecoveredSession {
  sessionId: string;
  generation: RecoveryGeneration | null;
  /** The unsaved work as the lost editor has last stored it. */
  checkpoint: unknown;
  /** Project folder if the screenshot was saved as a project. */
  projectDir?: string | null;
  /** Hashes of the edits that the lost editor had last read or written. */
  ownEdits?: string[] | null;
}

export const TOO_SLOW_MESSAGE = 'The editor took too long to open. Please try again.';

/** Longest time from loading an editor's page to showing its window. */
const OPENING_LIMIT_MS = 15_000;
const STANDSTILL_LIMIT_MS = 5000;

interface EditorOptions {
  /** Whether the editor's page shows its window itself, once it has opened its document. */
  isShownByPage: boolean;
  /**
   * Whether everything the editor opens is saved already. Its window can then be closed without loss if the page hangs.
   */
  opensSavedWork?: boolean;
  /** Called when the editor has closed. `wasOpen` is false if its window was already hidden. */
  handleClosed: (end: EditorEnd, wasOpen: boolean) => void;
}

/** Open editors in order of opening, except those that are hidden until they close. */
const openEditors = new Map<BrowserWindow, EditorKind>();

interface Closing {
  /** Resolves with true once the editor's window has closed or is hidden for good. */
  hasClosed: Promise<boolean>;
  markHidden: () => void;
}
/** Editors whose page is being asked to close. A second click on the close button doesn't ask again. */
const closing = new WeakMap<BrowserWindow, Closing>();
const ends = new WeakMap<BrowserWindow, EditorEnd>();

interface Opening {
  outcome: Promise<'shown' | EditorEnd>;
  markShown: () => void;
}
const openings = new WeakMap<BrowserWindow, Opening>();

/** Closes an editor without asking. Returns whether it had unsaved work that could be recovered. */
function endEditor(window: BrowserWindow, end: EditorEnd): boolean {
  if (window.isDestroyed()) return false;
  const hadSession = services.editorRecovery.endSession(window.webContents.id, end);
  ends.set(window, end);
  if (end !== 'agreed') markPageAsLost(window.webContents);
  window.destroy();
  return hadSession;
}

async function askAndClose(kind: EditorKind, window: BrowserWindow): Promise<boolean> {
  const decision = await requestEditorCloseConfirmation(window);
  if (decision === 'keep-open') {
    closing.delete(window);
    if (!openEditors.has(window)) {
      window.webContents.setBackgroundThrottling(true);
      addOpenEditor(kind, window);
      showEditorWindow(window);
    }
    services.editorRecovery.keepSession(window.webContents.id);
    services.lifecycle.cancelQuit();
    return false;
  }
  const isSaved = decision === 'close' && (kind === 'recording' || (await requestCaptureEditorFlush(window)));
  // Closes the window of an editor whose page doesn't respond, but keeps its unsaved work, because the page hasn't
  // agreed to anything.
  endEditor(window, isSaved ? 'agreed' : 'unasked');
  return true;
}

function closeWindow(kind: EditorKind, window: BrowserWindow): Promise<boolean> {
  const known = closing.get(window);
  if (known) return known.hasClosed;
  let markHidden = () => {};
  const hidden = new Promise<boolean>((resolve) => {
    markHidden = () => resolve(true);
  });
  const hasClosed = Promise.race([askAndClose(kind, window), hidden]);
  closing.set(window, { hasClosed, markHidden });
  return hasClosed;
}

export const closeEditors = (): Promise<unknown> =>
  Promise.all([...openEditors].map(([window, kind]) => closeWindow(kind, window)));

/** Closes an editor, by default the latest of its kind. Returns false if the page or the user keeps it open. */
export async function closeEditorWindow(kind: EditorKind, window = getEditorWindow(kind)): Promise<boolean> {
  return !isLiveWindow(window) || closeWindow(kind, window);
}

function handleLostPage(kind: EditorKind, window: BrowserWindow, { reason, exitCode }: RenderProcessGoneDetails): void {
  if (appState.isAppQuitting || reason === 'killed') return;
  const hasRecoverySession = endEditor(window, 'lost');
  appendLocalDiagnostic('renderer', editors[kind].lostEvent, { reason, exitCode, hasRecoverySession });
  void createCrashReportForRenderer(kind, reason, exitCode);
}

function rememberEditor(kind: EditorKind, window: BrowserWindow): void {
  appWindows[editors[kind].slot] = window;
  rememberActiveEditorWindow(kind);
}

function addOpenEditor(kind: EditorKind, window: BrowserWindow): void {
  openEditors.set(window, kind);
  rememberEditor(kind, window);
  services.captureDock.hideDockForEditor();
}

function forgetEditor(kind: EditorKind, window: BrowserWindow): void {
  const { slot } = editors[kind];
  openEditors.delete(window);
  if (appWindows[slot] === window) {
    const [next] = [...openEditors].findLast(([, otherKind]) => otherKind === kind) ?? [null];
    appWindows[slot] = next;
  }
  clearActiveEditorWindow(kind);
}

/**
 * Hides an editor that the user has agreed to close while its page still prepares an export. It reappears if the page
 * then refuses to close. Returns false for any other window.
 */
export function hideUntilClosed(window: BrowserWindow): boolean {
  const kind = openEditors.get(window);
  const asked = closing.get(window);
  if (!kind || !asked) return false;
  forgetEditor(kind, window);
  window.webContents.setBackgroundThrottling(false);
  // Leaves full-screen mode first. On macOS, hiding a full-screen window would leave a black screen.
  if (window.isFullScreen()) {
    window.once('leave-full-screen', () => !openEditors.has(window) && window.hide());
    window.setFullScreen(false);
  } else window.hide();
  asked.markHidden();
  if (appState.isAppQuitting) services.lifecycle.continueQuit();
  return true;
}

/**
 * Closes an editor whose page hangs before its window is visible, since the user couldn't close it. A page that is only
 * slow is shown unfinished.
 */
function closeIfOpeningHangs(window: BrowserWindow): void {
  let endTimer: NodeJS.Timeout | undefined;
  const askTimer = setTimeout(() => {
    endTimer = setTimeout(() => {
      console.warn('[editor] the page stood still before its window was shown.');
      endEditor(window, 'agreed');
    }, STANDSTILL_LIMIT_MS);
    window.webContents.executeJavaScript('true').then(
      () => isLiveWindow(window) && showEditorWindow(window),
      () => {},
    );
  }, OPENING_LIMIT_MS - STANDSTILL_LIMIT_MS);
  void untilEditorShows(window).then(() => {
    clearTimeout(askTimer);
    clearTimeout(endTimer);
  });
}

function followOpening(window: BrowserWindow): void {
  let markShown = () => {};
  const outcome = new Promise<'shown' | EditorEnd>((resolve) => {
    markShown = () => resolve('shown');
    window.once('closed', () => resolve(ends.get(window) ?? 'unasked'));
  });
  openings.set(window, { outcome, markShown });
}

/** Resolves when the editor is visible or has closed. */
export const untilEditorShows = async (window: BrowserWindow): Promise<'shown' | EditorEnd> =>
  openings.get(window)?.outcome ?? 'unasked';

export function openEditorWindow(
  kind: EditorKind,
  { isShownByPage, opensSavedWork, handleClosed }: EditorOptions,
): BrowserWindow {
  const { route, title } = editors[kind];
  const window = createAppWindow({
    route,
    title,
    ...getWorkWindowOptions(),
    backgroundColor: '#080808',
    onPageLost: (lostWindow, details) => handleLostPage(kind, lostWindow, details),
  });
  const page = window.webContents;
  const pageId = page.id;
  followOpening(window);
  addOpenEditor(kind, window);

  if (!isShownByPage) window.once('ready-to-show', () => showEditorWindow(window));
  window.on('focus', () => openEditors.has(window) && rememberEditor(kind, window));
  // Also notices windows that the system shows by itself, as when a hidden application is shown again.
  window.on('show', () => handleShown(window));
  page.once('did-finish-load', () => {
    page.setZoomFactor(APP_ZOOM_FACTOR);
    if (opensSavedWork) closeIfOpeningHangs(window);
  });
  window.on('close', (event) => {
    event.preventDefault();
    if (openEditors.has(window)) void closeWindow(kind, window);
    // Closes an editor that is hidden until its export is prepared, because a quit cancels that export, too. Its work
    // stays recoverable.
    else if (appState.isAppQuitting && openEditors.size === 0) endEditor(window, 'before-export');
  });
  window.once('closed', () => {
    const end = ends.get(window) ?? 'unasked';
    // Ends the editor's recovery session if the system has closed its window or its page failed to start.
    if (!ends.has(window)) services.editorRecovery.endSession(pageId, end);
    const wasOpen = openEditors.has(window);
    if (wasOpen) forgetEditor(kind, window);
    handleClosed(end, wasOpen);
    if (appState.isAppQuitting) services.lifecycle.continueQuit();
  });
  return window;
}

export const isEditorWindow = (window: BrowserWindow): boolean => openEditors.has(window);

function handleShown(window: BrowserWindow): void {
  services.shell.ensureDockIcon('editor-shown');
  openings.get(window)?.markShown();
  // Continues a quit that began while this editor's window was opening. Otherwise, the quit would wait for the window
  // forever.
  if (appState.isAppQuitting && openEditors.size === 1) services.lifecycle.continueQuit();
}

export function showEditorWindow(window: BrowserWindow): void {
  window.show();
  window.focus();
  // Calls the handler directly, because macOS emits "show" only once the window is really visible, which another Space
  // or a locked screen can delay.
  handleShown(window);
}
