/*
 * Sets up `AppDialog` as a question with two buttons. Cancelling, by button or Escape, ends in
 * `onCancel`, and confirming in `onConfirm`. Neither closes the dialog by itself: the caller has
 * to stop rendering it.
 */
import type { ReactNode } from 'react';
import { AppDialog, AppDialogButton } from './app-dialog';

interface ConfirmDialogProps {
  title: ReactNode;
  description: ReactNode;
  detail?: ReactNode;
  confirmLabel: ReactNode;
  cancelLabel?: ReactNode;
  destructive?: boolean;
  /** True while the confirmed action is running. All buttons are disabled. */
  disabled?: boolean;
  onConfirm: () => void;
  onCancel: () => void;
  zIndex?: number | undefined;
  container?: HTMLElement | null | undefined;
}

/** Asks for confirmation. The focus starts on the button that changes nothing. */
export function ConfirmDialog({
  confirmLabel,
  cancelLabel = 'Cancel',
  destructive = false,
  disabled = false,
  onConfirm,
  onCancel,
  ...rest
}: ConfirmDialogProps) {
  // Cancel comes first in the footer and so gets the initial focus. While `disabled` is set,
  // `onClose` is withheld as well, because disabled buttons alone would leave Escape working.
  return (
    <AppDialog
      {...rest}
      isAlert
      showCloseButton={false}
      onClose={disabled ? undefined : onCancel}
      footer={
        <>
          <AppDialogButton tone="secondary" disabled={disabled} onClick={() => onCancel()}>
            {cancelLabel}
          </AppDialogButton>
          <AppDialogButton
            tone={destructive ? 'destructive' : 'default'}
            disabled={disabled}
            onClick={() => onConfirm()}
          >
            {confirmLabel}
          </AppDialogButton>
        </>
      }
    />
  );
}
