import type { AppPreferences } from '#contracts/application/preferences';
import { followEvents } from '#page-services/follow-events';
import {
  loadAppPreferences,
  subscribeAppPreferences,
  updateAppPreferences,
} from '#page-services/preferences/preferences-store';

type CapturePreferences = Pick<
  AppPreferences,
  'askBeforeClosingUnsavedCaptures' | 'replaceOriginalOnCopy' | 'keepCaptureDrawingToolActive'
>;

const UNTIL_LOADED: CapturePreferences = {
  askBeforeClosingUnsavedCaptures: false,
  replaceOriginalOnCopy: true,
  keepCaptureDrawingToolActive: false,
};

/** The preferences that the screenshot editor follows. */
export function createCapturePreferences(onKeepsToolChange: (isKept: boolean) => void) {
  let stored = UNTIL_LOADED;
  /** What the user chose in this window, until it has been stored. It stays in force when that fails. */
  let chosen: boolean | null = null;

  function take(preferences: CapturePreferences): void {
    stored = preferences;
    if (chosen === stored.keepCaptureDrawingToolActive) chosen = null;
    onKeepsToolChange(chosen ?? stored.keepCaptureDrawingToolActive);
  }

  return {
    get: () => stored,
    start: () => followEvents(loadAppPreferences, subscribeAppPreferences, take),
    keepDrawingToolActive(isKept: boolean) {
      chosen = isKept;
      onKeepsToolChange(isKept);
      updateAppPreferences({ keepCaptureDrawingToolActive: isKept }).then(take, () => {});
    },
  };
}
