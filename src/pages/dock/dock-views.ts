import type { DisplayRectangle } from '#contracts/base/geometry';
import type { DockShortcutSurface } from '#contracts/capture/dock';
import { getPageBridge, hasPageBridge } from '#page-services/page-bridge';
import type { DockState } from './dock-state';
import type { Dock } from './dock-store';
import { quietly } from './quietly';
import { copyArea, getRememberedAreaRect, isUsableArea } from './remembered-area';

/** How the main process calls what the dock shows. */
export function surfaceOf({ view, intent }: Pick<DockState, 'view' | 'intent'>): DockShortcutSurface {
  if (view === 'picker') return 'mode-picker';
  if (view === 'recording') return 'bar';
  return intent === 'capture' ? 'capture-dock' : 'dock';
}

const viewsOfSurfaces: Record<DockShortcutSurface, Partial<Pick<DockState, 'view' | 'intent'>>> = {
  // Its choices set the intent.
  'mode-picker': { view: 'picker' },
  bar: { view: 'recording' },
  'capture-dock': { view: 'controls', intent: 'capture' },
  dock: { view: 'controls', intent: 'record' },
};

/** Shows a surface, together with whatever else changes with it. */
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

/**
 * Opens the area overlay with an area already selected, by default the last one. False when there is none or something
 * newer came in between.
 */
export async function restoreAreaForSurface(
  dock: Dock,
  surface: 'dock' | 'capture-dock',
  rect: DisplayRectangle | null,
  isCurrent: () => boolean = () => true,
): Promise<boolean> {
  const area = rect ?? getRememberedAreaRect(dock);
  if (!isCurrent() || !isUsableArea(area) || !hasPageBridge()) return false;
  const isLatest = dock.fields.restoreAreaSequence.begin();
  const mayGoOn = () => isCurrent() && isLatest();

  forgetCaptureSelection(dock);
  dock.fields.activeAreaRect = copyArea(area);
  resetDockViewState(dock, surface, { captureMode: 'area' });

  const bridge = getPageBridge();
  await quietly(bridge.showDock());
  if (!mayGoOn()) return false;
  await quietly(bridge.hideWindowSelect());
  if (!mayGoOn()) return false;
  await bridge.openAreaOverlay({ presetRect: copyArea(area), presetIndex: -1 });
  if (!mayGoOn()) return false;
  bridge.setAreaGrid(dock.state.showAreaGrid);
  dock.update({ areaDrawingActive: false });
  return true;
}
