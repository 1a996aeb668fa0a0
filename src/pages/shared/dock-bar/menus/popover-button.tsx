/*
 * Renders a bar button that opens its popover, or closes it if that popover is already requested.
 * The button holds no state and derives everything from the shared `popover`.
 */
import { DockButton, type DockButtonProps } from '../dock-button';
import type { DockPopover, DockPopoverName } from './use-dock-popover';

interface PopoverButtonProps extends Omit<DockButtonProps, 'name' | 'popover'> {
  name: DockPopoverName;
  popover: DockPopover;
  /** Called before the popover opens. */
  onOpen?: () => void;
}

export function PopoverButton({ name, popover, onOpen, ...rest }: PopoverButtonProps) {
  const isOpen = popover.requested === name;
  const toggle = () => {
    if (isOpen) {
      popover.close();
      return;
    }
    onOpen?.();
    popover.open(name);
  };
  // `rest` comes last, so an `onClick` in it would replace `toggle`.
  return (
    <DockButton
      tone="solid"
      isActive={isOpen}
      data-popover-anchor={name}
      aria-haspopup="menu"
      aria-expanded={isOpen}
      onClick={toggle}
      {...rest}
    />
  );
}
