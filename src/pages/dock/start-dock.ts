import { initializeShareTokenRefreshBridge } from '#page-services/account/share-token-refresh';
import { followEvents } from '#page-services/follow-events';
import { offeredBridge } from '#page-services/page-bridge';
import { followWindowShown } from '#page-services/window/window-shown';
import { followAreaPresets } from './area-presets';
import { followBanners } from './banners/dock-banners';
import { handleDockShortcutCommand } from './dock-commands';
import { followDevices } from './dock-devices';
import { isDialogOpen } from './dock-modals';
import { endInstantAfterEntry, stopInstantTimer } from './dock-reveal';
import { isCountingDown } from './dock-state';
import type { Dock } from './dock-store';
import { resetDockViewState, surfaceOf } from './dock-views';
import { quietly } from './quietly';
import { followRecording } from './recording/follow-recording';

const launchSurfaces = { 'mode-picker': 'mode-picker', recorder: 'dock', capture: 'capture-dock' } as const;

/** Reports the dock's state to the main process, which controls the mouse, keyboard and shortcuts. */
function reportState(dock: Dock): (() => void)[] {
  const bridge = offeredBridge();
  return [
    dock.watch(
      (state) => [surfaceOf(state)],
      (surface) => bridge.setDockShortcutSurface?.(surface),
    ),
    dock.watch(
      (state) => [
        state.dockOnScreen && state.view === 'controls' && !isCountingDown(state) ? state.areaPresets.length : 0,
      ],
      (count) => bridge.setAreaPresetShortcuts?.(count),
    ),
    // Accepts clicks in the whole window while a menu or dialog is open. Hiding the dock resets this, so it is
    // requested again when the dock is visible.
    dock.watch(
      (state) => [state.dockOnScreen && (isDialogOpen(state) || state.devicePickerOpen)],
      (takesEveryClick) => void quietly(bridge.setDockInteractiveHold?.(takesEveryClick)),
    ),
    dock.watch(
      (state) => [
        state.dockOnScreen && (isDialogOpen(state) || state.view === 'controls' || state.barHasKeyboardFocus),
      ],
      (takesKeyboard) => void quietly(bridge.setDockKeyboardFocus?.(takesKeyboard)),
    ),
  ];
}

function followPreferences(dock: Dock): (() => void)[] {
  const bridge = offeredBridge();
  return [
    followEvents(bridge.getAppPreferences, bridge.onAppPreferencesChanged, (appPreferences) =>
      dock.update({ appPreferences, recordingResolution: appPreferences.recordingResolution }),
    ),
    dock.watch(
      ({ appPreferences, dockState }) => [appPreferences, dockState],
      (preferences, dockState) => {
        if (!preferences || dockState !== 'idle' || !dock.fields.isLaunchViewDue) return;
        dock.fields.isLaunchViewDue = false;
        resetDockViewState(dock, launchSurfaces[preferences.defaultLaunchView]);
      },
    ),
  ];
}

function followFocus(dock: Dock): () => void {
  const handleFocus = () => dock.update({ windowFocused: true });
  const handleBlur = () => dock.update({ windowFocused: false });
  window.addEventListener('focus', handleFocus);
  window.addEventListener('blur', handleBlur);
  return () => {
    window.removeEventListener('focus', handleFocus);
    window.removeEventListener('blur', handleBlur);
  };
}

/** Returns the keyboard focus from the recording bar on Escape, and when the user switches to another window. */
function followBarKeyboardFocus(dock: Dock): () => void {
  const release = () => dock.update({ barHasKeyboardFocus: false });
  // Registered for the capture phase, to run before a dialog closes on the same key press.
  const handleKey = ({ key }: KeyboardEvent) => {
    if (key === 'Escape' && !isDialogOpen(dock.state)) release();
  };
  window.addEventListener('keydown', handleKey, true);
  window.addEventListener('blur', release);
  const stopWatching = dock.watch(
    ({ view, dockOnScreen }) => [view === 'recording' && dockOnScreen],
    (isInView) => {
      if (!isInView) release();
    },
  );
  return () => {
    window.removeEventListener('keydown', handleKey, true);
    window.removeEventListener('blur', release);
    stopWatching();
  };
}

/** Reports when the controls become visible, because the main process then checks for updates. */
const reportControls = (dock: Dock) =>
  dock.watch(
    (state) => [state.dockOnScreen && state.view === 'controls' && surfaceOf(state)],
    (surface) => {
      if (surface) offeredBridge().reportDockSurfaceMounted?.(surface);
    },
  );

/** Starts all listeners of the dock. Returns a function that stops them. */
export function startDock(dock: Dock): () => void {
  endInstantAfterEntry(dock);
  const stops = [
    initializeShareTokenRefreshBridge(),
    followWindowShown((dockOnScreen) => dock.update({ dockOnScreen })),
    ...followPreferences(dock),
    ...followDevices(dock),
    ...reportState(dock),
    ...followBanners(dock),
    followAreaPresets(dock),
    followFocus(dock),
    followBarKeyboardFocus(dock),
    reportControls(dock),
    followRecording(dock),
    offeredBridge().onDockShortcutCommand?.((command, options) => handleDockShortcutCommand(dock, command, options)),
  ];
  return () => {
    stopInstantTimer(dock);
    for (const stop of stops) stop?.();
  };
}
