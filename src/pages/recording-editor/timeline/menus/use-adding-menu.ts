import { useState } from 'react';
import { useTriggerFocusReturn } from '#ui-kit/dialogs/use-focus-return.ts';

/** Opens and closes a popover that adds something. */
export function useAddingMenu() {
  const [isOpen, setOpen] = useState(false);
  return {
    ...useTriggerFocusReturn(),
    isOpen,
    setOpen,
    /** Closes it before the action. */
    closing: (add: () => void) => () => {
      setOpen(false);
      add();
    },
  };
}
