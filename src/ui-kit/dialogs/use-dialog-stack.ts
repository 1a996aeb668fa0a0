import type { Dialog } from '@base-ui/react/dialog';
import { useLayoutEffect, useState, useSyncExternalStore } from 'react';

interface OpenDialog {
  zIndex: number;
  /** Whether the dialog darkens the whole window. */
  hasBackdrop: boolean;
}

/** The window's open dialogs, the uppermost last. */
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

/**
 * Coordinates dialogs that are open at the same time without knowing each other, such as an export's result and the
 * question about closing the window.
 */
export function useDialogStack({ zIndex, hasBackdrop, onClose }: OpenDialog & { onClose?: (() => void) | undefined }) {
  const [dialog] = useState<OpenDialog>({ zIndex, hasBackdrop });

  useLayoutEffect(() => {
    setOpenDialogs([...openDialogs, dialog].sort((one, other) => one.zIndex - other.zIndex));
    return () => setOpenDialogs(openDialogs.filter((each) => each !== dialog));
  }, [dialog]);

  return {
    /** True only for the uppermost dialog with a backdrop, because several backdrops would make the window black. */
    isShaded: useSyncExternalStore(
      subscribe,
      () => hasBackdrop && openDialogs.findLast((each) => each.hasBackdrop) === dialog,
    ),
    /** Closes only the uppermost dialog on Escape, because every open dialog gets the key. */
    handleOpenChange: (_isOpen: boolean, { reason, event, cancel }: Dialog.Root.ChangeEventDetails) => {
      if (reason === 'escape-key' && (event.defaultPrevented || openDialogs.at(-1) !== dialog)) cancel();
      else onClose?.();
    },
  };
}
