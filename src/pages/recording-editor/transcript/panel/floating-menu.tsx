/*
 * Wraps the Base UI menu in the look of the transcript panel. FloatingMenu supplies the button,
 * the popup and the menu context that the items need, so they must be rendered as its children.
 * Items can report that they are being pointed at, and `onClose` lets the caller end such a
 * preview together with the menu.
 */
import { Menu } from '@base-ui/react/menu';
import type { LucideIcon } from 'lucide-react';
import type { ReactElement, ReactNode } from 'react';
import { useTriggerFocusReturn } from '#ui-kit/dialogs/use-focus-return.ts';
import { PanelSurface } from '#ui-kit/layout/panel-surface.tsx';
import { stacking } from '#ui-kit/stacking.ts';
import styles from './floating.module.css';

interface FloatingMenuProps {
  /**
   * Must accept the ref and the props that Base UI adds to it, because it is rendered as the menu
   * button itself.
   */
  trigger: ReactElement;
  onClose?: () => void;
  children: ReactNode;
}

/** Menu below its button, aligned with the button's right edge. */
export function FloatingMenu({ trigger, onClose, children }: FloatingMenuProps) {
  const { trigger: button, finalFocus } = useTriggerFocusReturn();
  return (
    <Menu.Root modal={false} onOpenChange={(isOpen) => !isOpen && onClose?.()}>
      <Menu.Trigger ref={button} render={trigger} />
      <Menu.Portal>
        <Menu.Positioner align="end" sideOffset={6} collisionPadding={8} style={{ zIndex: stacking.appMenu }}>
          <Menu.Popup render={<PanelSurface tone="floating" />} className={styles.menu} finalFocus={finalFocus}>
            {children}
          </Menu.Popup>
        </Menu.Positioner>
      </Menu.Portal>
    </Menu.Root>
  );
}

interface FloatingMenuItemProps {
  icon: LucideIcon;
  label: string;
  onSelect(): void;
  /** Called when the pointer or the focus enters or leaves the item. */
  onPreview?: (isPreviewed: boolean) => void;
  isDisabled?: boolean;
  isDestructive?: boolean;
}

export function FloatingMenuItem(props: FloatingMenuItemProps) {
  const { icon: Icon, label, onSelect, onPreview, isDisabled = false, isDestructive } = props;
  // A disabled item reports false even on entering, so it ends a preview instead of starting one.
  const [start, end] = [() => onPreview?.(!isDisabled), () => onPreview?.(false)];
  return (
    <Menu.Item
      className={styles.item}
      disabled={isDisabled}
      data-destructive={isDestructive || undefined}
      onClick={() => onSelect()}
      onPointerEnter={start}
      onFocus={start}
      onPointerLeave={end}
      onBlur={end}
    >
      <Icon size={16} />
      {label}
    </Menu.Item>
  );
}

export const FloatingMenuDivider = () => <Menu.Separator className={styles.separator} />;
