/*
 * Draws a menu of the desktop, with submenus to any depth. MenuPopup draws the list and MenuItem
 * one entry, and for a submenu MenuItem uses MenuPopup again. One click handler is handed down
 * through all levels and gets only the item's id.
 */
import { Menu } from '@base-ui/react/menu';
import { Check, ChevronRight } from 'lucide-react';
import { createContext, type ReactNode, useContext } from 'react';
import type { DesktopMenuItem } from '../../desktop-records';
import { acceleratorLabel } from './accelerator';

/** The element in which menus open. It is scaled with the desktop, unlike the browser's page. */
export const PopupLayer = createContext<HTMLElement | null>(null);

interface MenuPopupProps {
  items: readonly DesktopMenuItem[];
  onClick: (itemId: number) => void;
  /** Content shown below the menu's items. */
  children?: ReactNode;
  /**
   * A submenu opens to the right and a top menu below its trigger. The side also decides the
   * offset along the edge: a popup on the right moves up by 5 pixels.
   */
  side?: 'bottom' | 'right';
  sideOffset?: number;
}

/**
 * Separators and submenu triggers never call onClick; only plain items do. The span for the check
 * mark is drawn even when it is empty, so checked and unchecked items have the same structure.
 */
function MenuItem({ item, onClick }: { item: DesktopMenuItem; onClick: (itemId: number) => void }) {
  if (item.type === 'separator') return <Menu.Separator className="menu-separator" />;
  if (item.type === 'submenu') {
    return (
      <Menu.SubmenuRoot disabled={!item.isEnabled}>
        <Menu.SubmenuTrigger className="menu-item">
          <span className="menu-mark" />
          {item.label}
          <ChevronRight className="menu-arrow" size={13} />
        </Menu.SubmenuTrigger>
        <MenuPopup items={item.submenu} onClick={onClick} side="right" sideOffset={-2} />
      </Menu.SubmenuRoot>
    );
  }
  return (
    <Menu.Item className="menu-item" disabled={!item.isEnabled} onClick={() => onClick(item.id)}>
      <span className="menu-mark">{item.isChecked && <Check size={13} strokeWidth={2.5} />}</span>
      {item.label}
      {item.accelerator && <kbd>{acceleratorLabel(item.accelerator)}</kbd>}
    </Menu.Item>
  );
}

export function MenuPopup({ items, onClick, children, side = 'bottom', sideOffset = 0 }: MenuPopupProps) {
  // Without this container the popup would be placed in the body of the page, outside the element
  // that is scaled.
  const layer = useContext(PopupLayer);
  return (
    <Menu.Portal container={layer}>
      <Menu.Positioner
        className="menu-positioner"
        side={side}
        align="start"
        sideOffset={sideOffset}
        alignOffset={side === 'right' ? -5 : 0}
        collisionPadding={4}
      >
        {/* Keys belong to the windows again once a menu has closed. */}
        <Menu.Popup className="menu" finalFocus={false}>
          {items.map((item) => (
            <MenuItem key={item.id} item={item} onClick={onClick} />
          ))}
          {children}
        </Menu.Popup>
      </Menu.Positioner>
    </Menu.Portal>
  );
}
