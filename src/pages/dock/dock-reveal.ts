import type { DockShortcutOptions } from '#contracts/capture/dock';
import { getPageBridge, hasPageBridge } from '#page-services/page-bridge';
import { twoFrames } from '#page-services/window/animation-frames';
import type { Dock } from './dock-store';
import { quietly } from './quietly';

/** The bar's entry has ended by then. */
const ENTRY_MS = 532;

export const stopInstantTimer = ({ fields }: Dock): void => clearTimeout(fields.instantTimer);

/** From the end of the bar's entry on, its changes show their motion. */
export function endInstantAfterEntry(dock: Dock): void {
  stopInstantTimer(dock);
  dock.fields.instantTimer = setTimeout(() => dock.update({ instant: false }), ENTRY_MS);
}

/**
 * Has the main process make the transparent window visible. If that fails, the dock is shown by a plain request: it
 * must never stay invisible.
 */
export async function acknowledgeReveal(): Promise<void> {
  const bridge = getPageBridge();
  await bridge.dockShortcutRendered().catch(() => quietly(bridge.showDock()));
}

/**
 * Changes the dock's view by `apply`. While the window is still transparent, the new view is drawn first; then the
 * window becomes visible and the bar enters. False when something newer came in between.
 */
export async function showDockAfterSurfaceReset(
  dock: Dock,
  apply: () => void,
  { reveal = true }: Partial<DockShortcutOptions> = {},
  isCurrent: () => boolean = () => true,
): Promise<boolean> {
  if (!isCurrent()) return false;
  stopInstantTimer(dock);
  dock.update({ instant: reveal, revealPending: reveal });
  apply();
  if (!reveal) return isCurrent();

  if (hasPageBridge()) {
    await twoFrames();
    if (!isCurrent()) return false;
    await acknowledgeReveal();
    if (!isCurrent()) return false;
  }
  dock.update({ revealPending: false });
  endInstantAfterEntry(dock);
  return true;
}
