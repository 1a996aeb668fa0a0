import { getPageBridge, hasPageBridge } from '#page-services/page-bridge';
import { modalsClosed } from '../dock-modals';
import { stopInstantTimer } from '../dock-reveal';
import { isCountingDown } from '../dock-state';
import type { Dock } from '../dock-store';
import { selectCaptureTarget, selectRecordTarget } from '../dock-targets';
import { forgetCaptureSelection } from '../dock-views';
import { quietly } from '../quietly';
import { cancelCountdown } from './begin-recording';
import { releaseWarmCamera } from './media/camera';

/** Duration of the bar's fade-out in milliseconds. */
const DISSOLVE_MS = 200;

/** Closes the dock, or cancels a running countdown. */
export async function closeDock(dock: Dock): Promise<void> {
  const { fields, state } = dock;
  if (isCountingDown(state)) {
    cancelCountdown(dock);
    return;
  }
  stopInstantTimer(dock);
  const isCurrent = fields.closeSequence.begin();
  forgetCaptureSelection(dock);
  dock.update({ areaDrawingActive: false });

  if (hasPageBridge()) {
    const bridge = getPageBridge();
    if (state.captureMode === 'area' && state.view === 'controls') void quietly(bridge.closeAreaOverlay());
    void quietly(bridge.hideWindowSelect());
    dock.update({ dissolving: true });
    await new Promise((resolve) => setTimeout(resolve, DISSOLVE_MS));
    if (!isCurrent()) return;
    releaseWarmCamera(dock);
    await quietly(bridge.minimizeDock());
  }
  if (!isCurrent()) return;
  dock.update(modalsClosed);
  dock.update({ instant: true, dissolving: false, intent: 'record', captureMode: 'full-screen', view: 'picker' });
}

/** Handles Escape: closes a message, cancels the countdown, resets the target or closes the dock, in this order. */
async function handleEscape(dock: Dock): Promise<void> {
  const { view, captureMode, intent, failure, recordingNotice } = dock.state;
  // Resets selections whose overlay was closed by an editor. A visible overlay handles Escape itself.
  dock.update({ areaCaptureShortcutPending: false, sourcePickerOpen: false });
  if (failure || recordingNotice) dock.update({ failure: null, recordingNotice: null });
  else if (isCountingDown(dock.state) || view !== 'controls' || captureMode === 'full-screen') await closeDock(dock);
  else await (intent === 'capture' ? selectCaptureTarget : selectRecordTarget)(dock, 'full-screen');
}

/** Handles the global Escape key. The main process only reserves the key while the dock can use it. */
export function followEscape(dock: Dock): (() => void)[] {
  if (!hasPageBridge()) return [];
  const bridge = getPageBridge();
  return [
    bridge.onDockEscFired(() => void handleEscape(dock)),
    dock.watch(
      // Reserves the global Escape key while the dock or a selection can use it. An open menu handles Escape by itself.
      ({ areaCaptureShortcutPending, sourcePickerOpen, modalFromDockMenu, devicePickerOpen, dockOnScreen, view }) => [
        areaCaptureShortcutPending ||
          sourcePickerOpen ||
          (!modalFromDockMenu && !devicePickerOpen && dockOnScreen && view !== 'recording'),
      ],
      (isWatched) => bridge.watchDockEsc(isWatched),
    ),
    () => bridge.watchDockEsc(false),
  ];
}
