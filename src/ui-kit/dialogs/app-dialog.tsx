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
  /** The dialog's name, where its title doesn't say what it is. */
  label?: string;
  description?: ReactNode;
  /** A further line, drawn more quietly. */
  detail?: ReactNode;
  width?: CSSProperties['width'];
  /** The buttons, the one to press last. */
  footer?: ReactNode;
  /** Called when the person closes the dialog by Escape, by its cross or by a press beside it. Without it none of these work. */
  onClose?: (() => void) | undefined;
  showCloseButton?: boolean;
  /** The name of the cross. */
  closeLabel?: string;
  /** A question that wants an answer: announced as an alert, and a press beside it doesn't close it. */
  isAlert?: boolean;
  /** As high as the window, over its left sidebar. A press beside it doesn't close it. */
  isAtLeftEdge?: boolean;
  /** A transparent window goes without: it would be shaded as a whole. */
  hasBackdrop?: boolean;
  backdropClassName?: string | undefined;
  /** What has the focus at first, in place of the first control. */
  initialFocus?: RefObject<HTMLElement | null>;
  /** Asked at the end: whether the focus goes back to where it was. */
  returnsFocus?: () => boolean;
  zIndex?: number | undefined;
  /** The positioned element that the dialog covers, in place of the window; nothing shows while it is null. */
  container?: HTMLElement | null | undefined;
  children?: ReactNode;
}

/** A press beside a dialog would take the focus out of it, and the keys with it. */
const keepFocus = (press: MouseEvent) => press.target === press.currentTarget && press.preventDefault();

/** A dialog over the window, shown as long as it is rendered. */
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
    // What it covers is a panel of the settings' height.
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

/** A button of a dialog's footer. */
export function AppDialogButton(props: ButtonProps) {
  return <Button {...props} />;
}
