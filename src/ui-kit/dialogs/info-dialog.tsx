/*
 * Sets up `AppDialog` with one footer button. That button, Escape and a click outside all call
 * `onClose`, after which the caller must stop rendering the dialog.
 */
import type { ReactNode } from 'react';
import { AppDialog, AppDialogButton, type AppDialogProps } from './app-dialog';

interface InfoDialogProps extends Pick<AppDialogProps, 'title' | 'detail'> {
  description: ReactNode;
  actionLabel?: string | undefined;
  onClose: () => void;
  zIndex?: number | undefined;
  container?: HTMLElement | null | undefined;
}

/** Shows a message, mostly an error, with a single button that closes it. */
export function InfoDialog({ actionLabel = 'Dismiss', onClose, ...rest }: InfoDialogProps) {
  // `AppDialog` would add a close button because `onClose` is given, so it is turned off
  // explicitly.
  return (
    <AppDialog
      {...rest}
      onClose={onClose}
      showCloseButton={false}
      footer={<AppDialogButton onClick={() => onClose()}>{actionLabel}</AppDialogButton>}
    />
  );
}
