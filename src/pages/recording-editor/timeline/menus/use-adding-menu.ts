import { useState } from 'react';
import { useTriggerFocusReturn } from '#ui-kit/dialogs/use-focus-return.ts';

/** State of a popover that adds something to the timeline. */
export function useAddingMenu() {
  const [isOpen, setOpen] = useState(false);
  return {
    ...useTriggerFocusReturn(),
    isOpen,
    setOpen,
    /** Returns a handler that closes the popover before it runs the action. */
    closeThen: (add: () => void) => () => {
      setOpen(false);
      add();
    },
  };
}
