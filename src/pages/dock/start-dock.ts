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

/** What the main process must know of the dock to give it the mouse, the keyboard and its shortcuts. */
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
    // Menus and dialogs reach beyond the bar, where the window otherwise lets clicks through. A dock that is hidden
    // loses mouse and keyboard, so a dialog that has stayed open must ask for them again.
    dock.watch(
      (state) => [state.dockOnScreen && (isDialogOpen(state) || state.devicePickerOpen)],
      (takesEveryClick) => void quietly(bridge.setDockInteractiveHold?.(takesEveryClick)),
    ),
    dock.watch(
      (state) => [state.dockOnScreen && (isDialogOpen(state) || state.view === 'controls' || state.barTakesKeys)],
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

/** The bar of a recording gives the keyboard back at Escape, and when the person turns to another window. */
function releaseKeysOfBar(dock: Dock): () => void {
  const release = () => dock.update({ barTakesKeys: false });
  // Before a dialog over the bar has closed by the same key.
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

/** The main process looks for updates while somebody is at the controls. */
const reportControls = (dock: Dock) =>
  dock.watch(
    (state) => [state.dockOnScreen && state.view === 'controls' && surfaceOf(state)],
    (surface) => {
      if (surface) offeredBridge().reportDockSurfaceMounted?.(surface);
    },
  );

/** Brings the dock to life. Gives the function that ends it. */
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
    releaseKeysOfBar(dock),
    reportControls(dock),
    followRecording(dock),
    offeredBridge().onDockShortcutCommand?.((command, options) => handleDockShortcutCommand(dock, command, options)),
  ];
  return () => {
    stopInstantTimer(dock);
    for (const stop of stops) stop?.();
  };
}
