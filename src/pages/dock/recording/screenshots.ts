import { messageOf } from '#contracts/base/message-of';
import type { DisplayArea } from '#contracts/capture/area-selection';
import type { CaptureTakeOptions } from '#contracts/capture/screenshot';
import { trackEvent } from '#page-services/diagnostics/analytics';
import { getPageBridge, hasPageBridge } from '#page-services/page-bridge';
import { showDockAfterSurfaceReset } from '../dock-reveal';
import type { Dock } from '../dock-store';
import { askForArea, openDisplayPicker, openWindowPicker } from '../dock-targets';
import { resetDockViewState, restoreAreaForSurface } from '../dock-views';
import { markAreaActionSucceeded, rememberAreaRect } from '../remembered-area';
import { describeFailure } from './describe-failure';

export const SCREENSHOT_FAILED = "Couldn't take the screenshot";

/** Takes a screenshot and shows an error message on failure. Resolves with whether it was saved. */
export async function captureAndReportFailure(dock: Dock, what: string, options: CaptureTakeOptions): Promise<boolean> {
  // Leaves the desktop icons alone for a screenshot of a window, which doesn't show them. Hiding them would close the
  // Finder's windows.
  const hideDesktopIcons = !dock.state.showDesktopIcons && options.mode !== 'window';
  let error: string;
  try {
    const result = await getPageBridge().captureTake({ ...options, hideDesktopIcons });
    if (result.ok) {
      console.log('[capture-flow] saved screenshot:', result.path);
      if (result.notice) dock.update({ failure: { title: 'Saved in another folder', message: result.notice } });
      return true;
    }
    error = result.error;
  } catch (failure) {
    error = messageOf(failure);
  }
  console.error(`[capture-flow] ${what} failed:`, error);
  dock.update({
    failure: { title: SCREENSHOT_FAILED, message: describeFailure(error) || 'Screenshot capture failed.' },
  });
  return false;
}

/**
 * Takes a screenshot of an area. Until it is saved, `areaCaptureInFlight` keeps a shortcut from taking a second one.
 */
async function captureArea(
  dock: Dock,
  what: string,
  area: DisplayArea,
  options: Partial<CaptureTakeOptions> = {},
): Promise<boolean> {
  dock.fields.areaCaptureInFlight = true;
  try {
    const isTaken = await captureAndReportFailure(dock, what, { mode: 'area', rect: area, ...options });
    if (isTaken) markAreaActionSucceeded(dock, area);
    else rememberAreaRect(dock, area);
    return isTaken;
  } finally {
    dock.fields.areaCaptureInFlight = false;
  }
}

/** Takes a screenshot of the area that the user has selected after pressing the shortcut. */
export async function captureShortcutArea(dock: Dock, area: DisplayArea): Promise<void> {
  dock.update({ areaCaptureShortcutPending: false, areaDrawingActive: false });
  await captureArea(dock, 'shortcut area capture', area, { useFrozenAreaScreenshot: true });
}

async function takeArea(dock: Dock): Promise<boolean> {
  const area = await getPageBridge().getAreaRect();
  if (dock.fields.areaCaptureInFlight) return false;
  if (!area) {
    await askForArea(dock);
    return false;
  }
  if (await captureArea(dock, 'capture', area)) {
    dock.fields.lastCaptureTarget = 'area';
    return true;
  }
  await showDockAfterSurfaceReset(dock, () => resetDockViewState(dock, 'capture-dock'));
  await restoreAreaForSurface(dock, 'capture-dock', area);
  return false;
}

async function takeWindow(dock: Dock): Promise<boolean> {
  const { selectedCaptureWindowId: windowId } = dock.fields;
  if (windowId !== null) return captureAndReportFailure(dock, 'capture', { mode: 'window', windowId });
  // Opens the picker again, because no window is selected yet. This time it gets the keyboard focus.
  await openWindowPicker(dock, 'capture');
  return false;
}

async function takeDisplay(dock: Dock): Promise<boolean> {
  const { selectedCaptureDisplay } = dock.fields;
  if (selectedCaptureDisplay) {
    return captureAndReportFailure(dock, 'capture', { mode: 'full-screen', rect: selectedCaptureDisplay.bounds });
  }
  const displays = await getPageBridge().getDisplays();
  if (displays.length === 1) return captureAndReportFailure(dock, 'capture', { mode: 'full-screen' });
  await openDisplayPicker(dock);
  return false;
}

/** Handles the "Capture" button of the bar. */
export async function takeScreenshot(dock: Dock): Promise<void> {
  if (!hasPageBridge()) return;
  const { captureMode } = dock.state;
  const take = { area: takeArea, window: takeWindow, 'full-screen': takeDisplay }[captureMode];
  if (await take(dock)) trackEvent('capture_completed', { mode: captureMode.replace('-', '_') });
}
