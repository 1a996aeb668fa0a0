/*
 * Provides the frame that settings content is placed in: a dialog panel, its header and the Escape
 * handling. The dialog is open for as long as it is mounted, so closing means that the caller's
 * onClose must remove it. Escape is not wired to the panel; content calls useEscape, whose
 * listener runs in the capture phase and thus before the panel's own key handler.
 */
import { Dialog } from '@base-ui/react/dialog';
import { X } from 'lucide-react';
import { type CSSProperties, type ReactNode, type Ref, useEffect, useEffectEvent } from 'react';
import { IconButton } from '#ui-kit/buttons/icon-button.tsx';
import { useDialogStack } from '#ui-kit/dialogs/use-dialog-stack.ts';
import { useFocusReturn } from '#ui-kit/dialogs/use-focus-return.ts';
import { stacking } from '#ui-kit/stacking.ts';
import styles from './settings-dialog.module.css';

export interface DialogPlacementProps {
  /** "dock" places the dialog above the dock's bar. */
  placement?: 'center' | 'dock';
  /**
   * Space in pixels kept free below the dialog. It applies only to the "dock" placement, and
   * negative values count as 0.
   */
  dockBottomOffset?: number;
  maxWidth?: CSSProperties['maxWidth'];
  /**
   * Defaults to true for "center" and false for "dock".
   */
  showBackdrop?: boolean;
  /**
   * Follows showBackdrop unless set, so a plain "dock" dialog does not close on outside clicks.
   */
  closeOnOutsideClick?: boolean;
}

interface SettingsDialogProps extends DialogPlacementProps {
  name: string;
  height?: number;
  onClose: () => void;
  ref?: Ref<HTMLDivElement>;
  children: ReactNode;
}

/** The floating panel of the settings and the account. Its content handles Escape. */
export function SettingsDialog({
  placement = 'center',
  dockBottomOffset = 88,
  showBackdrop = placement === 'center',
  closeOnOutsideClick = showBackdrop,
  maxWidth,
  height,
  name,
  onClose,
  ref,
  children,
}: SettingsDialogProps) {
  const paddingBottom = placement === 'dock' ? Math.max(0, dockBottomOffset) : undefined;
  const { isShaded } = useDialogStack({ zIndex: stacking.settings, hasBackdrop: showBackdrop });
  const { finalFocus } = useFocusReturn();
  // Without closing on outside clicks, focus stays trapped but the page behind remains usable with
  // the pointer. The library's own pointer dismissal is off, so only the backdrop element reacts
  // to clicks outside.
  return (
    <Dialog.Root open modal={closeOnOutsideClick || 'trap-focus'} disablePointerDismissal>
      <Dialog.Portal>
        <Dialog.Viewport
          className={styles.layer}
          data-placement={placement}
          style={{ zIndex: stacking.settings, paddingBottom }}
        >
          {closeOnOutsideClick && (
            <div aria-hidden className={styles.backdrop} data-dimmed={isShaded} onClick={onClose} />
          )}
          <Dialog.Popup
            ref={ref}
            aria-label={name}
            initialFocus={() => document.querySelector<HTMLElement>(`.${styles.panel}`)}
            finalFocus={finalFocus}
            className={styles.panel}
            style={{ maxWidth, height }}
            // Prevents the editor behind the dialog from handling keys as its own shortcuts.
            onKeyDown={(event) => event.key !== 'Tab' && event.stopPropagation()}
          >
            {children}
          </Dialog.Popup>
        </Dialog.Viewport>
      </Dialog.Portal>
    </Dialog.Root>
  );
}

interface SettingsHeaderProps {
  closeLabel: string;
  onClose?: (() => void) | undefined;
  children: ReactNode;
}

/**
 * The close button appears only if onClose is given. The wrapper around the call keeps the click
 * event from reaching the callback.
 */
export const SettingsHeader = ({ closeLabel, onClose, children }: SettingsHeaderProps) => (
  <header className={styles.header}>
    {children}
    {onClose && (
      <IconButton
        className={styles.close}
        aria-label={closeLabel}
        size={28}
        chromeOpacity={0.6}
        onClick={() => onClose()}
      >
        <X size={16} />
      </IconButton>
    )}
  </header>
);

/** Elements that handle Escape themselves: open lists, focused fields and nested dialogs. */
const INNER_ESCAPE = 'select:open, input:focus, [role="dialog"] [role="dialog"], [role="alertdialog"]';

/** Calls back when Escape is pressed anywhere in the document, before the page's own shortcuts. */
export function useEscape(onEscape: (() => void) | undefined): void {
  // As an effect event, this sees the latest onEscape although the listener is registered only
  // once. When an inner element claims Escape, the event passes on untouched so that element can
  // react to it.
  const handleKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || !onEscape || document.querySelector(INNER_ESCAPE)) return;
    event.stopPropagation();
    onEscape();
  });
  // The third argument must be the same in both calls, or the capture listener would not be
  // removed.
  useEffect(() => {
    const listener = (event: KeyboardEvent) => handleKey(event);
    addEventListener('keydown', listener, true);
    return () => removeEventListener('keydown', listener, true);
  }, []);
}
