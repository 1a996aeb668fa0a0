import { useState } from 'react';

/**
 * Opens and closes a popover that adds something. After a choice the keys are for what was added; the button would take
 * Enter, and show a ring at the next key. Closed without a choice, the popover gives the focus back as usual.
 */
export function useAddingMenu() {
  const [state, setState] = useState<'closed' | 'open' | 'chosen'>('closed');
  return {
    isOpen: state === 'open',
    setOpen: (isOpen: boolean) => setState(isOpen ? 'open' : 'closed'),
    returnsFocus: state !== 'chosen',
    closing: (add: () => void) => () => {
      setState('chosen');
      add();
    },
  };
}
