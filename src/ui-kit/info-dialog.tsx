/*
 * Narrows `AppDialog` to a message with a single footer button. The close button is left out, and
 * both the footer button and the dialog itself report to the same `onClose`.
 */
import type { ReactNode } from 'react';
import { AppDialog, AppDialogButton } from './app-dialog';

export interface InfoDialogProps {
  title: ReactNode;
  description: ReactNode;
  detail?: ReactNode;
  actionLabel?: string | undefined;
  /**
   * Must take the dialog away, since no open state is kept here.
   */
  onClose: () => void;
  zIndex?: number | undefined;
  container?: HTMLElement | null | undefined;
}

/** Tells something, mostly a failure, and has one button that closes it. */
export function InfoDialog({ actionLabel = 'Dismiss', onClose, ...rest }: InfoDialogProps) {
  return (
    <AppDialog
      {...rest}
      onClose={onClose}
      showCloseButton={false}
      footer={<AppDialogButton onClick={() => onClose()}>{actionLabel}</AppDialogButton>}
    />
  );
}
