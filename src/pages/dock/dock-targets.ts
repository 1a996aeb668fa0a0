import type { DockIntent } from '#contracts/capture/dock';
import type { CaptureMode } from '#contracts/capture/screenshot';
import { getPageBridge, hasPageBridge } from '#page-services/page-bridge';
import { stopInstantTimer } from './dock-reveal';
import type { Dock } from './dock-store';
import { forgetCaptureSelection, restoreAreaForSurface } from './dock-views';
import { quietly } from './quietly';
import { getRecentAreaRect, getRememberedAreaRect } from './remembered-area';

export const surfaceOfIntent = (intent: DockIntent) => (intent === 'capture' ? 'capture-dock' : 'dock');

export const hidePickers = () => {
  const bridge = getPageBridge();
  return Promise.all([quietly(bridge.hideWindowSelect()), quietly(bridge.hideDisplaySelect())]);
};

export const hideSelections = () => Promise.all([quietly(getPageBridge().hideAreaOverlay()), hidePickers()]);

/** Opens the area overlay without a selection, and asks the user to draw an area. */
export async function askForArea({ state }: Dock): Promise<void> {
  const bridge = getPageBridge();
  await bridge.openAreaOverlay();
  bridge.setAreaGrid(state.showAreaGrid);
}

/**
 * Opens the overlay to select a window or area, if necessary, and closes all other overlays. The last area is selected
 * again.
 */
export async function openSelection(dock: Dock, intent: DockIntent, isCurrent = () => true): Promise<void> {
  const { captureMode } = dock.state;
  const area = captureMode === 'area' ? getRememberedAreaRect(dock) : null;
  if (area) {
    await restoreAreaForSurface(dock, surfaceOfIntent(intent), area, isCurrent);
    return;
  }
  const isLatest = dock.fields.restoreAreaSequence.begin();
  await hideSelections();
  if (!isCurrent() || !isLatest()) return;
  if (captureMode === 'window') await getPageBridge().openWindowSelect({ intent });
  if (captureMode === 'area') await askForArea(dock);
}

/** Hides the dock and all other overlays before a picker opens. */
async function hideDockForPicker(dock: Dock): Promise<void> {
  const bridge = getPageBridge();
  dock.fields.wasDockVisibleBeforePicker = dock.state.dockOnScreen;
  dock.update({ sourcePickerOpen: true });
  await Promise.all([quietly(bridge.minimizeDock()), quietly(bridge.closeAreaOverlay()), hidePickers()]);
}

export async function openDisplayPicker(dock: Dock, isCurrent = () => true): Promise<void> {
  await hideDockForPicker(dock);
  if (isCurrent()) await getPageBridge().openDisplaySelect({ takesKeyboard: !dock.fields.wasStartedByPointer });
}

export async function openWindowPicker(dock: Dock, intent: DockIntent, isCurrent = () => true): Promise<void> {
  await hideDockForPicker(dock);
  if (isCurrent()) await getPageBridge().openWindowSelect({ intent, takesKeyboard: !dock.fields.wasStartedByPointer });
}

/** Changes what to record (a display, a window or an area), and opens the overlay to select it. */
export async function selectRecordTarget(dock: Dock, mode: CaptureMode): Promise<void> {
  dock.fields.lastRecordTarget = mode;
  dock.update({ captureMode: mode, areaDrawingActive: false });
  if (hasPageBridge()) await openSelection(dock, 'record');
}

/** Changes what to show in screenshots (a display, a window or an area), and opens the overlay to select it. */
export async function selectCaptureTarget(dock: Dock, mode: CaptureMode): Promise<void> {
  dock.fields.lastCaptureTarget = mode;
  forgetCaptureSelection(dock);
  dock.update({ captureMode: mode });
  if (!hasPageBridge()) return;
  dock.update({ intent: 'capture' });
  await openSelection(dock, 'capture');
}

/** Opens the controls for recordings or screenshots, with a recently used area or else the display. */
export async function selectIntent(dock: Dock, intent: DockIntent): Promise<void> {
  stopInstantTimer(dock);
  const area = getRecentAreaRect(dock);
  forgetCaptureSelection(dock);
  dock.update({ instant: false, intent, view: 'controls', captureMode: area ? 'area' : 'full-screen' });
  if (area) await restoreAreaForSurface(dock, surfaceOfIntent(intent), area);
}
