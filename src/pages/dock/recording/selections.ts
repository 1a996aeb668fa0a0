/*
 * Turns the events of the area overlay and the window and display pickers into recordings,
 * screenshots or a return to the dock. The handlers choose between recording and capturing by
 * dock.state.intent. A chosen window or display is acted on at once, whereas an area is only
 * remembered until it is confirmed, unless a screenshot shortcut is pending. Event handlers can't
 * wait for the work they start, so the functions that record a window or display catch and report
 * their own errors.
 */
import type { DisplayArea } from '#contracts/capture/area-selection';
import type { DisplaySelection, WindowSelection } from '#contracts/capture/screen-sources';
import { getPageBridge, hasPageBridge } from '#page-services/page-bridge';
import type { Dock } from '../dock-store';
import { forgetCaptureSelection, resetDockViewState } from '../dock-views';
import { quietly } from '../quietly';
import { rememberAreaRect } from '../remembered-area';
import { beginRecordingOrCountdown, handleRecordingStartFailure, restoreDockFromHiddenState } from './begin-recording';
import { describeRecordingStart, handleRecord } from './record-action';
import { captureAndReportFailure, captureShortcutArea, takeScreenshot } from './screenshots';

/**
 * Recording and capturing each remember their own last target, so this changes just the one that
 * belongs to the current intent.
 */
function selectDisplayTarget(dock: Dock): void {
  dock.fields[dock.state.intent === 'capture' ? 'lastCaptureTarget' : 'lastRecordTarget'] = 'full-screen';
  dock.update({ captureMode: 'full-screen' });
}

function handleAreaSelected(dock: Dock, area: DisplayArea): void {
  rememberAreaRect(dock, area);
  // captureShortcutArea clears the pending flag and sets areaCaptureInFlight before its first
  // await, so a repeated event can't take a second screenshot. If the shortcut is pressed again
  // during a capture, a new area is remembered but not captured.
  if (dock.state.areaCaptureShortcutPending && !dock.fields.areaCaptureInFlight) void captureShortcutArea(dock, area);
}

/** Handles Enter in the area overlay like a click on the bar's main button. */
function handleAreaConfirmed(dock: Dock): void {
  const { captureMode, dockState, intent } = dock.state;
  // Enter can arrive when the dock has moved on, for example while it is recording. It must not
  // start anything then.
  if (captureMode !== 'area' || dockState !== 'idle') return;
  void (intent === 'capture' ? takeScreenshot(dock) : handleRecord(dock));
}

function handleAreaCancelled(dock: Dock): void {
  // These values are read before the updates below, which clear the pending flag that decides
  // where the dock returns to.
  const { areaCaptureShortcutPending, dockState, view } = dock.state;
  selectDisplayTarget(dock);
  dock.update({ areaCaptureShortcutPending: false, areaDrawingActive: false });
  if (areaCaptureShortcutPending) resetDockViewState(dock, 'mode-picker');
  else if (dockState === 'idle' && view === 'controls') void quietly(getPageBridge().showDock());
}

async function recordWindow(dock: Dock, { sourceId, windowId, captureBounds }: WindowSelection): Promise<void> {
  try {
    // Thrown inside the try block, so that missing bounds are reported in the same way as a failed
    // start.
    if (!captureBounds) throw new Error('No window bounds found for selected window.');
    // The selected values come after the spread and so replace those of the general description.
    // The system's recorder uses windowId, the page's recorder sourceId.
    await beginRecordingOrCountdown(dock, {
      ...describeRecordingStart(dock),
      sourceId,
      windowId,
      cursorRect: captureBounds,
      restoreDockAfterSelection: true,
    });
  } catch (error) {
    handleRecordingStartFailure(dock, 'Failed to start window recording:', error);
  }
}

async function recordDisplay(dock: Dock, { displayId, bounds }: DisplaySelection): Promise<void> {
  try {
    await beginRecordingOrCountdown(dock, {
      ...describeRecordingStart(dock),
      displayId,
      cursorRect: bounds,
      restoreDockAfterSelection: true,
    });
  } catch (error) {
    handleRecordingStartFailure(dock, 'Failed to start recording:', error);
  }
}

function handleWindowSelected(dock: Dock, selection: WindowSelection): void {
  if (dock.state.intent === 'record') {
    void recordWindow(dock, selection);
    return;
  }
  const { windowId } = selection;
  // Kept for the "Capture" button: takeWindow takes this window again without opening the picker.
  dock.fields.selectedCaptureWindowId = windowId;
  dock.update({ sourcePickerOpen: false });
  void captureAndReportFailure(dock, 'window capture', { mode: 'window', windowId });
}

function handleDisplaySelected(dock: Dock, selection: DisplaySelection): void {
  if (dock.state.intent === 'record') {
    void recordDisplay(dock, selection);
    return;
  }
  // takeDisplay uses this selection for the next click, so the picker isn't needed again.
  dock.fields.selectedCaptureDisplay = selection;
  dock.update({ sourcePickerOpen: false });
  void captureAndReportFailure(dock, 'display capture', { mode: 'full-screen', rect: selection.bounds });
}

function handlePickerCancelled(dock: Dock): void {
  forgetCaptureSelection(dock);
  // Also leaves window mode, so the next click on the main button is for a display.
  selectDisplayTarget(dock);
  dock.update({ sourcePickerOpen: false });
  // A recording always restores the dock after a cancel. A screenshot brings it back only if it
  // was visible when the picker opened, so a hidden dock stays hidden.
  if (dock.state.intent === 'record') {
    void restoreDockFromHiddenState(dock);
  } else if (dock.fields.wasDockVisibleBeforePicker) {
    void quietly(getPageBridge().showDock());
  }
}

/** Starts a recording or screenshot when the user has selected a target. Returns functions that stop listening. */
export function followSelections(dock: Dock): (() => void)[] {
  // Without the bridge there is nothing to listen to, and the empty list adds no stops for the
  // caller.
  if (!hasPageBridge()) return [];
  const bridge = getPageBridge();
  return [
    bridge.onAreaRectUpdated((area) => handleAreaSelected(dock, area)),
    bridge.onAreaRectPreviewUpdated((area) => void rememberAreaRect(dock, area)),
    bridge.onAreaDrawingActive((areaDrawingActive) => dock.update({ areaDrawingActive })),
    bridge.onAreaSelectionConfirmed(() => handleAreaConfirmed(dock)),
    bridge.onAreaCancelled(() => handleAreaCancelled(dock)),
    bridge.onWindowSelected((selection) => handleWindowSelected(dock, selection)),
    bridge.onWindowSelectionCancelled(() => handlePickerCancelled(dock)),
    bridge.onDisplaySelected((selection) => handleDisplaySelected(dock, selection)),
    bridge.onDisplaySelectionCancelled(() => handlePickerCancelled(dock)),
  ];
}
