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

/** Loads the preferences of the screenshot editor and follows their changes. */
export function createCapturePreferences(onKeepsToolChange: (isKept: boolean) => void) {
  let stored = UNTIL_LOADED;
  /** The user's choice in this window until it is stored. It stays valid if storing fails. */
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
