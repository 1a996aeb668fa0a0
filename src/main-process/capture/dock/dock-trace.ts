import { screen } from 'electron';
import { dockState, getDock, getDockContentScreenRect, isInside } from './dock-state';

const SNAPSHOT_DELAYS_MS = [0, 25, 75, 150, 300, 600, 1000];

let activationId = 0;
let activationStartedAtMs = 0;
let lastCursorZone = '';

/**
 * Whether the dock's steps are logged. Cached, because the cursor poll needs the value at every tick and reading the
 * environment is slow.
 */
let isTraceWanted: boolean | undefined;
function isTracing(): boolean {
  isTraceWanted ??= process.env.LUMAREK_DEBUG_DOCK_TRANSITIONS === '1';
  return isTraceWanted;
}

function describeCursor() {
  const cursor = screen.getCursorScreenPoint();
  const { systemDockBounds } = dockState;
  const panelBounds = getDock()?.getBounds();
  const contentRect = getDockContentScreenRect();
  const cursorZone = {
    systemDock: systemDockBounds !== null && isInside(cursor, systemDockBounds),
    panel: panelBounds !== undefined && isInside(cursor, panelBounds),
    content: contentRect !== null && isInside(cursor, contentRect),
  };
  return { cursor, cursorZone, systemDockBounds, contentRect };
}

function describePanel() {
  const dock = getDock();
  return (
    dock && {
      bounds: dock.getBounds(),
      visible: dock.isVisible(),
      opacity: dock.getOpacity(),
      focused: dock.isFocused(),
      focusable: dock.isFocusable(),
    }
  );
}

/**
 * Logs a step of the dock together with its state, if LUMAREK_DEBUG_DOCK_TRANSITIONS is "1". Problems with focus,
 * stacking and hovering can often only be explained by the order of these steps.
 */
export function traceDock(event: string, details: object = {}): void {
  if (!isTracing()) return;
  console.log('[dock-trace]', {
    activationId,
    elapsedMs: activationStartedAtMs && Date.now() - activationStartedAtMs,
    event,
    ...describeCursor(),
    panel: describePanel(),
    input: { interactive: dockState.isMouseInteractive, hold: dockState.isHeldInteractive },
    appActive: dockState.isApplicationActive,
    ...details,
  });
}

/** Starts a new trace when the user activates the application. */
export function startDockActivationTrace(source: string): void {
  if (!isTracing()) return;
  activationId += 1;
  activationStartedAtMs = Date.now();
  lastCursorZone = '';
  traceDock('activation-start', { source });
  for (const delayMs of SNAPSHOT_DELAYS_MS) {
    setTimeout(() => traceDock('activation-snapshot', { source, delayMs }), delayMs).unref();
  }
}

export function traceDockCursorZone(): void {
  if (!isTracing()) return;
  const zone = Object.values(describeCursor().cursorZone).join(':');
  if (zone === lastCursorZone) return;
  lastCursorZone = zone;
  traceDock('cursor-zone-change');
}
