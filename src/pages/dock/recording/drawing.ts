import { getPageBridge, hasPageBridge, offeredBridge } from '#page-services/page-bridge';
import type { Dock } from '../dock-store';
import { quietly } from '../quietly';

/** Ends drawing. The overlay completes the last stroke and fades out. */
function finishDrawing(dock: Dock): void {
  void quietly(getPageBridge().finishDrawOverlay());
  dock.update({ isDrawing: false });
}

export async function toggleDrawing(dock: Dock): Promise<void> {
  // Opens no overlay while a recording is ending, when the shortcut still works. The overlay would cover the editor and
  // block all clicks.
  if (!hasPageBridge() || dock.state.stopping || dock.fields.finish) return;
  if (dock.state.isDrawing) {
    finishDrawing(dock);
    return;
  }
  const bridge = getPageBridge();
  dock.update({ isDrawing: true });
  try {
    // Sends both requests at once, so that a later request can't close the overlay before it is opened.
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

/** Listens to the draw overlay, and keeps the shortcut for drawing active during recordings. */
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
