import { Dialog } from '@base-ui/react/dialog';
import { clsx } from 'clsx';
import { X } from 'lucide-react';
import type { CSSProperties, MouseEvent, ReactNode, RefObject } from 'react';
import { Button, type ButtonProps } from '../buttons/button';
import { IconButton } from '../buttons/icon-button';
import { stacking } from '../stacking';
import styles from './app-dialog.module.css';
import { useDialogStack } from './use-dialog-stack';
import { useFocusReturn } from './use-focus-return';

export interface AppDialogProps {
  title: ReactNode;
  /** The dialog's accessible name, if the title isn't one. */
  label?: string;
  description?: ReactNode;
  /** An additional line in a quieter colour. */
  detail?: ReactNode;
  width?: CSSProperties['width'];
  /** The buttons, the main one last. */
  footer?: ReactNode;
  /**
   * Called when the person closes the dialog with Escape, the close button or a click outside. Without this function,
   * none of them works.
   */
  onClose?: (() => void) | undefined;
  showCloseButton?: boolean;
  /** Accessible name of the close button. */
  closeLabel?: string;
  /**
   * True for a question that needs an answer. Screen readers announce it as an alert, and a click outside doesn't close
   * it.
   */
  isAlert?: boolean;
  /** True for a dialog of the window's full height over its left sidebar. A click outside doesn't close it. */
  isAtLeftEdge?: boolean;
  /**
   * Whether to darken the page behind the dialog. False in transparent windows, whose empty parts would turn dark, too.
   */
  hasBackdrop?: boolean;
  backdropClassName?: string | undefined;
  /** The element that gets the focus first, instead of the first control. */
  initialFocus?: RefObject<HTMLElement | null>;
  /** Called when the dialog closes. Returns whether the focus goes back to where it was. */
  returnsFocus?: () => boolean;
  zIndex?: number | undefined;
  /** The positioned element that the dialog covers, instead of the window. While it is null, nothing is shown. */
  container?: HTMLElement | null | undefined;
  children?: ReactNode;
}

/** Keeps the focus in the dialog after a click outside, so that its keys still work. */
const keepFocus = (press: MouseEvent) => press.target === press.currentTarget && press.preventDefault();

/** A dialog over the window. It is open as long as it is rendered. */
export function AppDialog({
  title,
  label,
  description,
  detail,
  width = 400,
  footer,
  onClose,
  showCloseButton = onClose !== undefined,
  closeLabel = 'Close',
  isAlert = false,
  isAtLeftEdge = false,
  hasBackdrop = true,
  backdropClassName,
  initialFocus,
  returnsFocus,
  zIndex = stacking.dialogOverPicker,
  container,
  children,
}: AppDialogProps) {
  const layer = clsx(container && styles.contained);
  const coversWindow = container === undefined;
  const { isShaded, handleOpenChange } = useDialogStack({
    // Gives a dialog inside a container the z-index of the settings, because it is part of a panel.
    zIndex: coversWindow ? zIndex : stacking.settings,
    hasBackdrop: hasBackdrop && coversWindow,
    onClose,
  });
  const focusReturn = useFocusReturn(returnsFocus);
  return (
    <Dialog.Root open onOpenChange={handleOpenChange} disablePointerDismissal={isAlert || isAtLeftEdge}>
      <Dialog.Portal container={container} className={styles.portal}>
        {hasBackdrop && (
          <Dialog.Backdrop
            forceRender
            className={clsx(styles.backdrop, layer, backdropClassName)}
            data-covered={coversWindow && !isShaded ? '' : undefined}
            style={{ zIndex }}
          />
        )}
        <Dialog.Viewport
          className={clsx(styles.viewport, layer, isAtLeftEdge && styles.atLeftEdge)}
          style={{ zIndex }}
          onMouseDown={keepFocus}
        >
          <Dialog.Popup
            {...focusReturn}
            className={styles.dialog}
            role={isAlert ? 'alertdialog' : 'dialog'}
            style={{ width }}
            initialFocus={initialFocus}
            {...(label && { 'aria-label': label, 'aria-labelledby': undefined })}
          >
            <Dialog.Title className={styles.title}>{title}</Dialog.Title>
            {description && <Dialog.Description className={styles.description}>{description}</Dialog.Description>}
            {detail && <p className={styles.detail}>{detail}</p>}
            {children && <div className={styles.body}>{children}</div>}
            {footer && <div className={styles.footer}>{footer}</div>}
            {showCloseButton && (
              <IconButton
                aria-label={closeLabel}
                className={styles.close}
                size={28}
                chromeOpacity={0.6}
                onClick={() => onClose?.()}
              >
                <X size={16} />
              </IconButton>
            )}
          </Dialog.Popup>
        </Dialog.Viewport>
      </Dialog.Portal>
    </Dialog.Root>
  );
}

/** A button for a dialog's footer. */
export function AppDialogButton(props: ButtonProps) {
  return <Button {...props} />;
}
