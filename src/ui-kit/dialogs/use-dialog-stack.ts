import type { Dialog } from '@base-ui/react/dialog';
import { useLayoutEffect, useState, useSyncExternalStore } from 'react';

interface OpenDialog {
  zIndex: number;
  /** Whether it shades the whole window. */
  hasBackdrop: boolean;
}

/** The open dialogs of the window, the uppermost last. */
let openDialogs: readonly OpenDialog[] = [];
const listeners = new Set<() => void>();

function setOpenDialogs(next: readonly OpenDialog[]): void {
  openDialogs = next;
  for (const listener of listeners) listener();
}

export const isDialogOpen = (): boolean => openDialogs.length > 0;

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Dialogs that don't know of one another can be open at once, such as a question about closing the window over a result. */
export function useDialogStack({ zIndex, hasBackdrop, onClose }: OpenDialog & { onClose?: (() => void) | undefined }) {
  const [dialog] = useState<OpenDialog>({ zIndex, hasBackdrop });

  useLayoutEffect(() => {
    setOpenDialogs([...openDialogs, dialog].sort((one, other) => one.zIndex - other.zIndex));
    return () => setOpenDialogs(openDialogs.filter((each) => each !== dialog));
  }, [dialog]);

  return {
    /** Only the uppermost backdrop shades: several would leave the window black. */
    isShaded: useSyncExternalStore(
      subscribe,
      () => hasBackdrop && openDialogs.findLast((each) => each.hasBackdrop) === dialog,
    ),
    /** Each dialog hears Escape by itself, and only the uppermost may follow it. */
    handleOpenChange: (_isOpen: boolean, { reason, event, cancel }: Dialog.Root.ChangeEventDetails) => {
      if (reason === 'escape-key' && (event.defaultPrevented || openDialogs.at(-1) !== dialog)) cancel();
      else onClose?.();
    },
  };
}
