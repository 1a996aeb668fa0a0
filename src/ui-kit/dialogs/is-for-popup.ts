import { isDialogOpen } from './use-dialog-stack';

const POPUPS = '[role="menu"], [role="listbox"], [role$="dialog"]';

/**
 * Whether keys that go to this target are meant for a menu or dialog. An open dialog has them all: one whose button was
 * disabled under the focus leaves it to the page, where they would edit what lies behind.
 */
export const isForPopup = (target: EventTarget | null): boolean =>
  isDialogOpen() || (target instanceof Element && target.closest(POPUPS) !== null);
