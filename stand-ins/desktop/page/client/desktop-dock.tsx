/*
 * Draws the dock of one display from the desktop's state and turns clicks into calls on the
 * connection. It keeps no state: a window's button goes away once the state no longer lists that
 * window as minimised.
 */
import type { DesktopDisplay, DesktopState } from '../../desktop-records';
import type { DesktopConnection } from '../desktop-connection';
import { AppIcon } from './app-icon';

interface DesktopDockProps {
  connection: DesktopConnection;
  state: DesktopState;
  display: DesktopDisplay;
}

/** The application's icon, and the windows that were minimised to it. */
export function DesktopDock({ connection, state, display: { bounds } }: DesktopDockProps) {
  const minimized = state.windows.filter(({ isMinimized }) => isMinimized);
  // An application without a dock icon still gets a dock while it has minimised windows, since
  // their buttons are here.
  if (!state.application.hasDockIcon && minimized.length === 0) return null;
  // The row has the display's width and starts at its bottom edge, in desktop coordinates. A
  // window without a title shows a dot instead of a first letter.
  return (
    <div className="dock-row" style={{ left: bounds.x, width: bounds.width, top: bounds.y + bounds.height }}>
      <div className="dock">
        {state.application.hasDockIcon && (
          <button type="button" title={state.application.name} onClick={() => void connection.call('activate')}>
            <AppIcon size={44} />
            <span className="dock-running" />
          </button>
        )}
        {minimized.map(({ id, title }) => (
          <button
            key={id}
            type="button"
            className="dock-window"
            title={title}
            onClick={() => void connection.call('focusWindow', id)}
          >
            {title.slice(0, 1) || '·'}
          </button>
        ))}
      </div>
    </div>
  );
}
