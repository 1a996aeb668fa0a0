import { getPageBridge, hasPageBridge, offeredBridge } from '#page-services/page-bridge';
import type { Dock } from '../dock-store';
import { quietly } from '../quietly';

/** The overlay completes its strokes and lets them fade. */
function finishDrawing(dock: Dock): void {
  void quietly(getPageBridge().finishDrawOverlay());
  dock.update({ isDrawing: false });
}

export async function toggleDrawing(dock: Dock): Promise<void> {
  // The shortcut works until the recording has left the bar. An overlay that opens after the end would lie over the
  // editor and take every click.
  if (!hasPageBridge() || dock.state.stopping || dock.fields.finish) return;
  if (dock.state.isDrawing) {
    finishDrawing(dock);
    return;
  }
  const bridge = getPageBridge();
  dock.update({ isDrawing: true });
  try {
    // Sent together: whatever closes the overlay from now on comes after its opening.
    await Promise.all([bridge.setDrawColor(dock.state.drawingColor), bridge.openDrawOverlay()]);
    dock.fields.hasUsedDrawing = true;
  } catch (error) {
    console.error('Failed to open the draw overlay:', error);
    dock.update({ isDrawing: false });
  }
}

export function changeDrawingColor(dock: Dock, drawingColor: string): void {
  dock.update({ drawingColor });
  void quietly(offeredBridge().setDrawColor?.(drawingColor));
}

/** Follows the draw overlay and has the main process keep drawing's shortcut during recordings. */
export function followDrawing(dock: Dock): (() => void)[] {
  if (!hasPageBridge()) return [];
  const bridge = getPageBridge();
  return [
    bridge.onDrawCloseRequested(() => finishDrawing(dock)),
    bridge.onDrawClosed(() => dock.update({ isDrawing: false })),
    bridge.onRecordingDrawToggle(() => void toggleDrawing(dock)),
    dock.watch(
      ({ view, dockState }) => [view === 'recording' && dockState !== 'idle'],
      (isRecording) => void quietly(bridge.setRecordingDrawShortcutActive(isRecording)),
    ),
    () => void quietly(bridge.setRecordingDrawShortcutActive(false)),
  ];
}
