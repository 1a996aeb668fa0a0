import { isDialogOpen } from './use-dialog-stack';

const POPUPS = '[role="menu"], [role="listbox"], [role$="dialog"]';

/**
 * Whether a key event belongs to an open menu or dialog. That is also true if no element has the focus, as after a
 * focused button was disabled. The page behind must not react then.
 */
export const isForPopup = (target: EventTarget | null): boolean =>
  isDialogOpen() || (target instanceof Element && target.closest(POPUPS) !== null);
