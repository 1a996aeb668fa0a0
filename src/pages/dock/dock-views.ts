import type { DisplayArea } from '#contracts/capture/area-selection';
import type { DockShortcutSurface } from '#contracts/capture/dock';
import { getPageBridge, hasPageBridge } from '#page-services/page-bridge';
import type { DockState } from './dock-state';
import type { Dock } from './dock-store';
import { quietly } from './quietly';

/** Returns the main process's name for the visible part of the dock. */
export function surfaceOf({ view, intent }: Pick<DockState, 'view' | 'intent'>): DockShortcutSurface {
  if (view === 'picker') return 'mode-picker';
  if (view === 'recording') return 'bar';
  return intent === 'capture' ? 'capture-dock' : 'dock';
}

const viewsOfSurfaces: Record<DockShortcutSurface, Partial<Pick<DockState, 'view' | 'intent'>>> = {
  // Leaves the intent (recording or screenshot) unchanged, because the user chooses it in this view.
  'mode-picker': { view: 'picker' },
  bar: { view: 'recording' },
  'capture-dock': { view: 'controls', intent: 'capture' },
  dock: { view: 'controls', intent: 'record' },
};

/** Shows a part of the dock and applies other state changes at the same time. */
export function resetDockViewState(
  dock: Dock,
  surface: DockShortcutSurface = 'dock',
  changes: Partial<DockState> = {},
): void {
  dock.update({ ...changes, ...viewsOfSurfaces[surface] });
}

export function forgetCaptureSelection({ fields }: Dock): void {
  fields.selectedCaptureWindowId = null;
  fields.selectedCaptureDisplay = null;
}

/** Opens the area overlay with the given area selected. Resolves with false if a newer action has started. */
export async function restoreAreaForSurface(
  dock: Dock,
  surface: 'dock' | 'capture-dock',
  area: DisplayArea,
  isCurrent: () => boolean = () => true,
): Promise<boolean> {
  if (!isCurrent() || !hasPageBridge()) return false;
  const isLatest = dock.fields.restoreAreaSequence.begin();
  const mayGoOn = () => isCurrent() && isLatest();

  forgetCaptureSelection(dock);
  resetDockViewState(dock, surface, { captureMode: 'area' });

  const bridge = getPageBridge();
  await quietly(bridge.showDock());
  if (!mayGoOn()) return false;
  await quietly(bridge.hideWindowSelect());
  if (!mayGoOn()) return false;
  await bridge.openAreaOverlay({ presetRect: area, presetIndex: -1 });
  if (!mayGoOn()) return false;
  bridge.setAreaGrid(dock.state.showAreaGrid);
  dock.update({ areaDrawingActive: false });
  return true;
}
