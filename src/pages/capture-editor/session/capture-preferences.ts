/*
 * Supplies the screenshot editor with stored preferences, on request and through a callback for
 * the drawing tool setting. Loading, change events and finished updates all end in `applyStored`,
 * which keeps the values and reports that setting. A choice made in this window takes precedence
 * until the stored value agrees.
 */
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
  let pendingChoice: boolean | null = null;

  function applyStored(preferences: CapturePreferences): void {
    stored = preferences;
    // Clears the choice only on a match, so an older value can't undo it: with true chosen and
    // false arriving, true is reported again.
    if (pendingChoice === stored.keepCaptureDrawingToolActive) pendingChoice = null;
    onKeepsToolChange(pendingChoice ?? stored.keepCaptureDrawingToolActive);
  }

  return {
    get: () => stored,
    start: () => followEvents(loadAppPreferences, subscribeAppPreferences, applyStored),
    keepDrawingToolActive(isKept: boolean) {
      pendingChoice = isKept;
      onKeepsToolChange(isKept);
      updateAppPreferences({ keepCaptureDrawingToolActive: isKept }).then(applyStored, () => {});
    },
  };
}
