/*
 * Connects the overlay's store to the bridge, the preferences and the keyboard. Each helper
 * subscribes to one source, writes what arrives into the store and returns functions that end the
 * subscription. `startAreaOverlay` collects these and reports readiness only after all of them are
 * set up, since an answer could otherwise arrive before its listener.
 */
import type { LoupeScreenshot } from '#contracts/capture/area-selection';
import { followEvents } from '#page-services/follow-events';
import { offeredBridge } from '#page-services/page-bridge';
import { loadAppPreferences, subscribeAppPreferences } from '#page-services/preferences/preferences-store';
import type { AreaOverlay } from './area-overlay-store';
import { followAreaMessages } from './follow-area-messages';
import { pressKey, releaseKey } from './select-by-keys';

/** Stores or clears the loupe's screenshot. Outdated events are ignored. */
function takeLoupeScreenshot(overlay: AreaOverlay, generation: number, loupeScreenshot: LoupeScreenshot | null): void {
  // An equal generation is accepted, so that a screenshot can be cleared by an event with its own
  // number. If 3 is stored, 2 is ignored, while 3 and 4 are applied.
  if (generation >= overlay.state.loupeGeneration) overlay.update({ loupeScreenshot, loupeGeneration: generation });
}

function followLoupe(overlay: AreaOverlay): (() => void)[] {
  const bridge = offeredBridge();
  // `null` means that there is no screenshot yet and changes nothing. Clearing has a separate
  // event, which carries a generation.
  const take = (screenshot: LoupeScreenshot | null) =>
    screenshot && takeLoupeScreenshot(overlay, screenshot.generation, screenshot);
  // The answer may arrive after a newer event, in which case its generation is too low to replace
  // anything. A failed request leaves the state as it is.
  bridge.getLoupeScreenshot?.().then(take, () => {});
  return [
    bridge.onLoupeScreenshot?.(take) ?? (() => {}),
    bridge.onLoupeScreenshotCleared?.((generation) => takeLoupeScreenshot(overlay, generation, null)) ?? (() => {}),
  ];
}

function followShortcutHelp(overlay: AreaOverlay): () => void {
  const show = (hasShortcutHelp: boolean) => overlay.update({ hasShortcutHelp });
  // The preference stores whether the help was dismissed, so both sources invert it. If loading
  // fails, the help is shown.
  return followEvents(
    () =>
      loadAppPreferences().then(
        ({ areaSelectionShortcutsDismissed: isDismissed }) => !isDismissed,
        () => true,
      ),
    (callback) => subscribeAppPreferences((preferences) => callback(!preferences.areaSelectionShortcutsDismissed)),
    show,
  );
}

function followKeys(overlay: AreaOverlay): () => void {
  const press = (event: KeyboardEvent) => pressKey(overlay, event);
  const release = (event: KeyboardEvent) => releaseKey(overlay, event);
  // Handles both the start and the end of a composition. `handleEscape` reads the flag to keep the
  // focus in a field during text input.
  const compose = ({ type }: CompositionEvent) => overlay.update({ isComposing: type === 'compositionstart' });
  // The controller itself serves as the listener options, because its `signal` property is the one
  // that is read. A single `abort` removes all four listeners.
  const listening = new AbortController();
  addEventListener('keydown', press, listening);
  addEventListener('keyup', release, listening);
  addEventListener('compositionstart', compose, listening);
  addEventListener('compositionend', compose, listening);
  return () => listening.abort();
}

/** Starts all listeners of the overlay. Returns a function that stops them. */
export function startAreaOverlay(overlay: AreaOverlay): () => void {
  const bridge = offeredBridge();
  // Entries can be undefined if the bridge lacks a method, hence the optional call when stopping.
  const stops = [
    bridge.onOverlayBounds?.(({ width, height }) => overlay.update({ display: { width, height } })),
    ...followLoupe(overlay),
    followAreaMessages(overlay),
    followEvents(bridge.getAreaGrid, bridge.onAreaGrid, (hasGrid) => overlay.update({ hasGrid })),
    followShortcutHelp(overlay),
    followKeys(overlay),
  ];
  // Tells the main process that all listeners are registered. The main process answers with an event.
  bridge.areaOverlayReady?.();
  return () => {
    // The page can close in the middle of a drag, when no release of the pointer would report the
    // end of the drawing.
    overlay.reportDrawing(false);
    for (const stop of stops) stop?.();
  };
}
