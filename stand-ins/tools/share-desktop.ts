/*
 * Keeps the system's state file in step with the desktop. Each relevant change builds a small
 * record from the desktop's state, and the file is rewritten only if that record differs from the
 * last one.
 */
import type { DesktopState, Rectangle } from '../desktop/desktop-records';
import type { Desktop } from '../desktop/desktop-state';
import { startProgram } from '../start-program';
import { hasCapturedWindows } from './application-windows';
import { updateSystemState } from './system-state';

/** Sizes of the Dock as the desktop page draws it. */
const DOCK = { bottom: 6, height: 62, iconSize: 44, gap: 8, padding: 15 };

/**
 * Works out the Dock's place, centred near the bottom of the first display. Two minimised windows
 * and the application's icon make 3 * 44 + 2 * 8 + 2 * 15 = 178 points of width. Without icons
 * there is no Dock.
 */
function findDock({ displays, application, windows }: DesktopState): Rectangle | null {
  const [display] = displays;
  const icons = windows.filter(({ isMinimized }) => isMinimized).length + (application.hasDockIcon ? 1 : 0);
  if (!display || icons === 0) return null;
  const width = icons * DOCK.iconSize + (icons - 1) * DOCK.gap + 2 * DOCK.padding;
  const { bounds } = display;
  return {
    x: bounds.x + (bounds.width - width) / 2,
    y: bounds.y + bounds.height - DOCK.bottom - DOCK.height,
    width,
    height: DOCK.height,
  };
}

/** Writes the desktop's state to the file that system tools and native helpers read, at each change. */
export function shareDesktop(desktop: Desktop, desktopAddress: string): void {
  const folder = process.env.LUMAREK_SYSTEM;
  if (!folder) return;
  let shared = '';
  const share = () => {
    const { displays, permissions } = desktop.state;
    const changes = {
      displays: displays.map(({ id, bounds, scaleFactor }) => ({ id, bounds, scaleFactor })),
      canCaptureScreen: permissions.screen === 'granted',
      systemDock: findDock(desktop.state),
      desktopAddress,
      hasCapturedWindows: hasCapturedWindows(desktop.state),
    };
    if (JSON.stringify(changes) === shared) return;
    shared = JSON.stringify(changes);
    updateSystemState(folder, changes);
  };
  // Must come before the Finder starts, because programs read the state at their start.
  share();
  // Starts the simulated Finder, which paints the desktop icons.
  startProgram('killall', ['Finder']);
  // The sections that the shared record is built from. A new value from another section needs its
  // name here, or its changes go unnoticed.
  const sections: (keyof DesktopState)[] = ['displays', 'permissions', 'application', 'windows'];
  desktop.on('changed', (section) => sections.includes(section) && share());
}
