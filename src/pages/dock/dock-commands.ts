/*
 * Carries out the commands that reach the dock from outside its window.
 * `handleDockShortcutCommand` first deals with a running countdown or recording, then starts a new
 * run, clears what an older command has left and passes control to `selectAreaPreset` or to an
 * entry of `actions`. An action usually sets up the view and then opens a picker or overlay, or
 * starts the capture. Since much of this waits for the main process, a run carries `isCurrent`,
 * with which an overtaken command can tell that it has to stop.
 */
import type { DockIntent, DockShortcutCommand, DockShortcutOptions } from '#contracts/capture/dock';
import type { CaptureMode } from '#contracts/capture/screenshot';
import { trackEvent } from '#page-services/diagnostics/analytics';
import { getPageBridge, hasPageBridge } from '#page-services/page-bridge';
import { openAccount, openSettings } from './dock-modals';
import { acknowledgeReveal, showDockAfterSurfaceReset } from './dock-reveal';
import { isCountingDown, showsRecording } from './dock-state';
import type { Dock } from './dock-store';
import {
  hidePickers,
  hideSelections,
  openDisplayPicker,
  openSelection,
  openWindowPicker,
  selectRecordTarget,
  surfaceOfIntent,
} from './dock-targets';
import { forgetCaptureSelection, resetDockViewState } from './dock-views';
import { openProject } from './open-project';
import { quietly } from './quietly';
import { handleRecordingStartFailure } from './recording/begin-recording';
import { handleRecord } from './recording/record-action';
import { captureAndReportFailure, SCREENSHOT_FAILED } from './recording/screenshots';
import { copyArea, isUsableArea } from './remembered-area';

interface CommandRun {
  options: DockShortcutOptions;
  /** Returns false once a newer command has started. */
  isCurrent: () => boolean;
}

type CommandAction = (dock: Dock, run: CommandRun) => Promise<void> | void;

/** Shows the controls for a recording or screenshot of the given target, which is remembered. */
function showTargetControls(dock: Dock, intent: DockIntent, target: CaptureMode): void {
  // Recordings and screenshots remember their targets separately. After a screenshot of a window
  // and a recording of an area, `lastCaptureTarget` is 'window' and `lastRecordTarget` is 'area',
  // and `showControls` reads back the one for its intent.
  dock.fields[intent === 'capture' ? 'lastCaptureTarget' : 'lastRecordTarget'] = target;
  resetDockViewState(dock, surfaceOfIntent(intent), { captureMode: target });
}

const showModePicker: CommandAction = async (dock, { options, isCurrent }) => {
  const show = () => resetDockViewState(dock, 'mode-picker', { intent: 'record', captureMode: 'full-screen' });
  // Closes the selections only if the reveal went through. Otherwise an overtaken command could
  // close the overlay that the newer one has just opened.
  if (await showDockAfterSurfaceReset(dock, show, options, isCurrent)) void hideSelections();
};

/** Creates a command that shows the controls with their last target. */
const showControls =
  (intent: DockIntent): CommandAction =>
  async (dock, { options, isCurrent }) => {
    const show = () => {
      const target = intent === 'capture' ? dock.fields.lastCaptureTarget : dock.fields.lastRecordTarget;
      showTargetControls(dock, intent, target);
    };
    // Passes `isCurrent` on as well, because a newer command can still arrive while the selection
    // is opening.
    if (await showDockAfterSurfaceReset(dock, show, options, isCurrent)) await openSelection(dock, intent, isCurrent);
  };

const recordDisplay: CommandAction = async (dock, { isCurrent }) => {
  // Has to come first, because `handleRecord` isn't given a target and can learn it only from the
  // dock.
  showTargetControls(dock, 'record', 'full-screen');
  await handleRecord(dock, isCurrent);
};

const recordWindow: CommandAction = async (dock, { isCurrent }) => {
  showTargetControls(dock, 'record', 'window');
  try {
    await openWindowPicker(dock, 'record', isCurrent);
  } catch (error) {
    // Turns the error into a reported failure. Without this, it would reject the promise of
    // `handleDockShortcutCommand`.
    handleRecordingStartFailure(dock, 'Failed to start window recording:', error);
  }
};

const recordArea: CommandAction = async (dock, { options }) => {
  await showDockAfterSurfaceReset(dock, () => resetDockViewState(dock, 'dock'), options);
  await selectRecordTarget(dock, 'area');
};

const captureDisplay: CommandAction = async (dock, { isCurrent }) => {
  showTargetControls(dock, 'capture', 'full-screen');
  const displays = await getPageBridge().getDisplays();
  // A newer command may have started while the displays were being listed. Without this check, the
  // old one would still open its picker or take a screenshot.
  if (!isCurrent()) return;
  // With two displays the user picks one; with a single display the screenshot is taken at once.
  if (displays.length > 1) await openDisplayPicker(dock, isCurrent);
  else await captureAndReportFailure(dock, 'display capture', { mode: 'full-screen' });
};

const captureWindow: CommandAction = async (dock, { isCurrent }) => {
  showTargetControls(dock, 'capture', 'window');
  await openWindowPicker(dock, 'capture', isCurrent);
};

const captureArea: CommandAction = async (dock) => {
  const bridge = getPageBridge();
  // Stays set after the selection has begun. A later command recognizes the open selection by this
  // flag and closes it; a failure below clears it.
  dock.update({ areaCaptureShortcutPending: true });
  showTargetControls(dock, 'capture', 'area');
  void hidePickers();
  bridge.setAreaGrid(dock.state.showAreaGrid);
  try {
    await bridge.beginCaptureAreaSelection({ hideDesktopIcons: !dock.state.showDesktopIcons, activate: true });
  } catch (error) {
    // Is false if something other than an `Error` was thrown, so that the general message is used.
    const reason = error instanceof Error && error.message;
    dock.update({
      areaCaptureShortcutPending: false,
      failure: { title: SCREENSHOT_FAILED, message: reason || 'Area capture could not start.' },
    });
  }
};

type AreaPresetCommand = Extract<DockShortcutCommand, `area-preset-${string}`>;
/**
 * Also narrows the type: after the early return for presets, TypeScript knows that the command is
 * a key of `actions`.
 */
const isAreaPreset = (command: DockShortcutCommand): command is AreaPresetCommand => command.startsWith('area-preset-');

/** Selects a stored area for a recording or a screenshot. */
async function selectAreaPreset(dock: Dock, slot: number, { options, isCurrent }: CommandRun): Promise<void> {
  // Slots count from 1 and the array from 0, so 'area-preset-3' reads index 2. An empty slot
  // yields undefined and ends the command below, before anything is changed.
  const preset = dock.state.areaPresets[slot - 1];
  if (dock.state.view !== 'controls' || !isUsableArea(preset)) return;
  trackEvent('area_preset_shortcut_used', { index: slot });

  const bridge = getPageBridge();
  // Clears pending selections, because the overlay will report the stored area like a new selection.
  dock.update({ failure: null, areaDrawingActive: false, areaCaptureShortcutPending: false });
  forgetCaptureSelection(dock);
  // Waits for the pickers to close, so that none is left open when the area overlay appears.
  await hidePickers();
  // Keeps the current intent, so a preset serves a screenshot or a recording, depending on what
  // the controls are set to.
  const show = () => showTargetControls(dock, dock.state.intent, 'area');
  if (!(await showDockAfterSurfaceReset(dock, show, options, isCurrent))) return;
  await bridge.openAreaOverlay({ presetRect: copyArea(preset), presetIndex: slot - 1 });
  bridge.setAreaGrid(dock.state.showAreaGrid);
  dock.update({ areaDrawingActive: false });
}

/**
 * The type demands an entry for each command that isn't a preset. A command added to the contract
 * without an action here doesn't compile.
 */
const actions: Record<Exclude<DockShortcutCommand, AreaPresetCommand>, CommandAction> = {
  'show-mode-picker': showModePicker,
  'open-picker-dock': showModePicker,
  'show-recording-dock': showControls('record'),
  'show-capture-dock': showControls('capture'),
  'record-display': recordDisplay,
  'record-window': recordWindow,
  'record-area-select': recordArea,
  'capture-display': captureDisplay,
  'capture-window': captureWindow,
  'capture-area-select': captureArea,
  'open-project': openProject,
  'open-settings': (dock) => openSettings(dock, false),
  'open-account': (dock) => openAccount(dock, false),
};

/**
 * These get past the check for a countdown, but not past the one for a recording.
 */
const commandsAllowedDuringCountdown: DockShortcutCommand[] = ['open-project', 'open-settings', 'open-account'];

/** Runs a command from a global shortcut, a menu or the library. A newer command cancels an older one. */
export async function handleDockShortcutCommand(
  dock: Dock,
  command: DockShortcutCommand,
  options: DockShortcutOptions,
): Promise<void> {
  if (!hasPageBridge()) return;
  const isCounting = isCountingDown(dock.state);
  // Both values are taken before the dock reappears and decide below whether the command is
  // dropped. A recording that ends in the meantime thus doesn't let the command through late.
  const isRecording = showsRecording(dock.state);
  // Shows the dock, which the main process has hidden for this command, so that the user can stop the recording.
  if (isCounting || isRecording) await (options.reveal ? acknowledgeReveal() : quietly(getPageBridge().showDock()));
  // Checks the state again, because the recording may have ended while the dock was reappearing.
  if (isRecording && command === 'show-recording-dock' && showsRecording(dock.state)) {
    // Makes the page move the focus to "More controls" in the recording bar.
    dock.update({ barHasKeyboardFocus: true });
  }
  if (isRecording || (isCounting && !commandsAllowedDuringCountdown.includes(command))) return;

  dock.fields.isLaunchViewDue = false;
  dock.fields.wasStartedByPointer = false;
  dock.fields.closeSequence.cancel();
  // Comes after the checks above, so that a command refused during a recording doesn't cancel one
  // that is still running.
  const isCurrent = dock.fields.commandSequence.begin();
  // Closes the overlays of an older selection, which would cover all applications without reacting to Escape.
  const isSelectingArea = dock.state.areaCaptureShortcutPending && command !== 'capture-area-select';
  // Must read the flags before the update below clears `sourcePickerOpen`. It doesn't wait, so the
  // overlays are told to close at once, even if a hidden dock draws no frames.
  if (dock.state.sourcePickerOpen || isSelectingArea) void hideSelections();
  // Makes the bar visible again, in case this command has interrupted its appearance.
  dock.update({ dissolving: false, revealPending: false, sourcePickerOpen: false });
  if (command === 'capture-area-select') getPageBridge().markAreaCaptureRendererEntered();

  if (isAreaPreset(command)) {
    // Cuts off the prefix, so that 'area-preset-2' becomes slot 2. The function does its own
    // clearing, and only once it has found a usable area.
    await selectAreaPreset(dock, Number(command.slice('area-preset-'.length)), { options, isCurrent });
    return;
  }
  // A repeated 'capture-area-select' keeps the flag of the selection that is already open. Any
  // other command clears it.
  const areaCaptureShortcutPending = command === 'capture-area-select' && dock.state.areaCaptureShortcutPending;
  dock.update({ failure: null, areaDrawingActive: false, areaCaptureShortcutPending });
  forgetCaptureSelection(dock);
  await actions[command](dock, { options, isCurrent });
}
