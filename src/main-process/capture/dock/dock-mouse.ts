import { type BrowserWindow, screen } from 'electron';
import { services } from '../../services';
import { releaseKeyboard } from '../floating-window';
import { drawOverlay } from '../recording/draw-overlay';
import { DOCK_LEVEL, dockState, getDock, getDockContentScreenRect, isInside } from './dock-state';
import { traceDock, traceDockCursorZone } from './dock-trace';

const CURSOR_POLL_MS = 45;
/**
 * Interval for checking whether the cursor is over the dock while the cursor rests. Nobody can move the mouse and click
 * in less time.
 */
const RESTING_CURSOR_POLL_MS = 180;
/** Time without movement after which the cursor counts as resting. */
const REST_AFTER_MS = 1000;
/** Distance between cursor and bar at which the dock becomes click-through again. Prevents flicker at the edge. */
const DOCK_CONTENT_EXIT_MARGIN_PX = 10;

let cursorPoll: NodeJS.Timeout | undefined;
let lastCursor = { x: 0, y: 0 };
let cursorMovedAtMs = 0;
/** Contains one entry for each open dialog that the dock would cover. */
const dialogsAbove = new Set<symbol>();

function isCursorOverDockContent(margin: number): boolean {
  const content = getDockContentScreenRect();
  return content !== null && isInside(screen.getCursorScreenPoint(), content, margin);
}

/** Whether the cursor is over the dock's bar or one of its open menus. */
export const isCursorAtDock = (margin = 0): boolean => dockState.isHeldInteractive || isCursorOverDockContent(margin);

/** Makes the dock clickable or click-through. A hidden dock is never clickable. */
function applyDockMouseInteractive(interactive: boolean): void {
  const dock = getDock();
  if (!dock) return;
  const isInteractive = interactive && dock.isVisible();
  if (isInteractive === dockState.isMouseInteractive) return;
  traceDock('ignore-mouse-events-transition-before', { isInteractive });
  dockState.isMouseInteractive = isInteractive;
  // Forwards no mouse moves to the page, because that disturbs the hover effects of the macOS Dock below.
  dock.setIgnoreMouseEvents(!isInteractive);
  traceDock('ignore-mouse-events-transition-after', { isInteractive });
}

/**
 * Whether the dock must be below an open dialog, which it would otherwise cover. The bar of a recording always stays on
 * top.
 */
const isBelowDialogs = (): boolean => dialogsAbove.size > 0 && dockState.surface !== 'bar';

function applyDockLevel(): void {
  const isLowered = isBelowDialogs();
  if (isLowered === dockState.isLowered) return;
  dockState.isLowered = isLowered;
  getDock()?.setAlwaysOnTop(!isLowered, DOCK_LEVEL);
}

/**
 * Makes the dock clickable only while the cursor is over the bar, since the window is far larger. Below a dialog, the
 * dock is always click-through.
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

/** Raises the dock above open dialogs when the user calls it. */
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

/** Enables the shortcut that opens the dock's mode picker, except during a recording. */
export const applyModeKey = (): void =>
  services.globalShortcuts.setModeKeyActive(cursorPoll !== undefined && dockState.surface !== 'bar');

export function startDockCursorPolling(): void {
  // Makes the dock clickable immediately if the cursor is over it, because the user may click before the mouse has
  // moved.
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

/** Forgets that the dock's page has asked for the mouse or the keyboard. */
export function forgetDockInputRequests(): void {
  dockState.isHeldInteractive = false;
  dockState.takesKeyboard = false;
}

/** Makes the dock click-through and gives up the keyboard. Call this before hiding the dock. */
export function releaseDockInput(dock: BrowserWindow): void {
  stopDockCursorPolling();
  dockState.isMouseInteractive = false;
  dock.setIgnoreMouseEvents(true);
  dock.setFocusable(false);
}
