import type { DockShortcutOptions } from '#contracts/capture/dock';
import { getPageBridge, hasPageBridge } from '#page-services/page-bridge';
import { twoFrames } from '#page-services/window/animation-frames';
import type { Dock } from './dock-store';
import { quietly } from './quietly';

/** Duration of the bar's appearance in milliseconds. */
const ENTRY_MS = 532;

export const stopInstantTimer = ({ fields }: Dock): void => clearTimeout(fields.instantTimer);

/** Turns the bar's animations on once it has appeared. */
export function endInstantAfterEntry(dock: Dock): void {
  stopInstantTimer(dock);
  dock.fields.instantTimer = setTimeout(() => dock.update({ instant: false }), ENTRY_MS);
}

/** Asks the main process to make the dock's transparent window visible. If this fails, shows the dock directly. */
export async function acknowledgeReveal(): Promise<void> {
  const bridge = getPageBridge();
  await bridge.dockShortcutRendered().catch(() => quietly(bridge.showDock()));
}

/**
 * Changes the dock's view with `apply`, which is rendered before the transparent window becomes visible. Resolves with
 * false if a newer action has started.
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
