import { type BrowserWindow, screen } from 'electron';
import { services } from '../../services';
import { releaseKeyboard } from '../floating-window';
import { drawOverlay } from '../recording/draw-overlay';
import { DOCK_LEVEL, dockState, getDock, getDockContentScreenRect, isInside } from './dock-state';
import { traceDock, traceDockCursorZone } from './dock-trace';

const CURSOR_POLL_MS = 45;
/** The interval while the cursor rests, which saves power. Nobody can move the mouse and click in less time. */
const RESTING_CURSOR_POLL_MS = 180;
/** The cursor counts as resting after this long without a move. */
const REST_AFTER_MS = 1000;
/** Once the dock takes the mouse, the cursor must go this far beyond the bar: at its edge it would flicker. */
const DOCK_CONTENT_EXIT_MARGIN_PX = 10;

let cursorPoll: NodeJS.Timeout | undefined;
let lastCursor = { x: 0, y: 0 };
let cursorMovedAtMs = 0;
/** The open dialogs that the dock would cover. */
const dialogsAbove = new Set<symbol>();

function isCursorOverDockContent(margin: number): boolean {
  const content = getDockContentScreenRect();
  return content !== null && isInside(screen.getCursorScreenPoint(), content, margin);
}

/** Over the bar or in one of its menus. */
export const isCursorAtDock = (margin = 0): boolean => dockState.isHeldInteractive || isCursorOverDockContent(margin);

/** A hidden dock never takes the mouse. */
function applyDockMouseInteractive(interactive: boolean): void {
  const dock = getDock();
  if (!dock) return;
  const isInteractive = interactive && dock.isVisible();
  if (isInteractive === dockState.isMouseInteractive) return;
  traceDock('ignore-mouse-events-transition-before', { isInteractive });
  dockState.isMouseInteractive = isInteractive;
  // Never with the forwarding of moves: it disturbs the hover effects of the system's own Dock below.
  dock.setIgnoreMouseEvents(!isInteractive);
  traceDock('ignore-mouse-events-transition-after', { isInteractive });
}

/** On its own level the dock, with its settings, would cover them. The controls of a recording stay within reach. */
const isBelowDialogs = (): boolean => dialogsAbove.size > 0 && dockState.surface !== 'bar';

function applyDockLevel(): void {
  const isLowered = isBelowDialogs();
  if (isLowered === dockState.isLowered) return;
  dockState.isLowered = isLowered;
  getDock()?.setAlwaysOnTop(!isLowered, DOCK_LEVEL);
}

/**
 * The window is far larger than its bar, so it takes the mouse only while the cursor is over that. Below a dialog, it
 * doesn't take it at all.
 */
export function applyDockLevelAndMouse(): void {
  applyDockLevel();
  if (!getDock()?.isVisible()) {
    applyDockMouseInteractive(false);
    return;
  }
  traceDockCursorZone();
  if (isBelowDialogs()) {
    applyDockMouseInteractive(false);
    return;
  }
  const margin = dockState.isMouseInteractive ? DOCK_CONTENT_EXIT_MARGIN_PX : 0;
  applyDockMouseInteractive(isCursorAtDock(margin));
}

export function stayBelowDialog(): () => void {
  const dialog = Symbol('dialog');
  dialogsAbove.add(dialog);
  applyDockLevelAndMouse();
  return () => {
    dialogsAbove.delete(dialog);
    applyDockLevelAndMouse();
  };
}

/** Whoever calls the dock wants to use it, also while a dialog is still open. */
export function riseAboveDialogs(): void {
  dialogsAbove.clear();
  applyDockLevelAndMouse();
}

export function setDockInteractiveHold(hold: boolean): void {
  if (hold !== dockState.isHeldInteractive) traceDock('interactive-hold-change', { hold });
  dockState.isHeldInteractive = hold;
  applyDockLevelAndMouse();
}

function getCursorPollDelayMs(): number {
  const { x, y } = screen.getCursorScreenPoint();
  if (x !== lastCursor.x || y !== lastCursor.y) cursorMovedAtMs = Date.now();
  lastCursor = { x, y };
  return Date.now() - cursorMovedAtMs < REST_AFTER_MS ? CURSOR_POLL_MS : RESTING_CURSOR_POLL_MS;
}

function followCursor(): void {
  cursorPoll = setTimeout(() => {
    followCursor();
    applyDockLevelAndMouse();
  }, getCursorPollDelayMs());
}

/** A recording has no mode to switch. The key writes "[" on a French keyboard, which the person may need meanwhile. */
export const applyModeKey = (): void =>
  services.globalShortcuts.setModeKeyActive(cursorPoll !== undefined && dockState.surface !== 'bar');

export function startDockCursorPolling(): void {
  // At once: whoever sees the dock may click before the mouse has moved.
  applyDockLevelAndMouse();
  if (cursorPoll) return;
  followCursor();
  applyModeKey();
  traceDock('cursor-polling-started');
}

export function stopDockCursorPolling(): void {
  if (!cursorPoll) return;
  clearTimeout(cursorPoll);
  cursorPoll = undefined;
  applyModeKey();
  traceDock('cursor-polling-stopped');
}

export function setDockKeyboardFocus(takesKeyboard: boolean): void {
  const dock = getDock();
  if (!dock) return;
  traceDock('keyboard-focus-request', { takesKeyboard });
  dockState.takesKeyboard = takesKeyboard;
  const hadKeyboard = dock.isFocused();
  if (takesKeyboard) dock.setFocusable(true);
  else releaseKeyboard(dock);
  if (takesKeyboard && dock.isVisible()) dock.focus();
  if (!takesKeyboard && hadKeyboard) drawOverlay.focusDrawOverlay();
  traceDock('keyboard-focus-applied', { takesKeyboard });
}

/** Forgets what the page has asked for. */
export function forgetDockInputRequests(): void {
  dockState.isHeldInteractive = false;
  dockState.takesKeyboard = false;
}

/** Gives mouse and keyboard back. To be done before the dock is hidden, or a tick of the poll could take them again. */
export function releaseDockInput(dock: BrowserWindow): void {
  stopDockCursorPolling();
  dockState.isMouseInteractive = false;
  dock.setIgnoreMouseEvents(true);
  dock.setFocusable(false);
}
