import { clsx } from 'clsx';
import { type ComponentProps, type KeyboardEvent, useEffect, useRef } from 'react';
import styles from './dock-menu.module.css';

const itemsOf = (menu: HTMLElement) => [...menu.querySelectorAll<HTMLElement>('[role^="menuitem"]:enabled')];

const steps: Record<string, (index: number, count: number) => number> = {
  ArrowDown: (index, count) => (index + 1) % count,
  ArrowUp: (index, count) => (index + count - 1) % count,
  Home: () => 0,
  End: (_, count) => count - 1,
};

/** A menu above the bar. Takes the focus when it opens, and arrow keys move between its rows. */
export function DockMenu({ className, ...rest }: ComponentProps<'div'>) {
  const menu = useRef<HTMLDivElement>(null);

  useEffect(() => {
    const items = itemsOf(menu.current!);
    const first = items.find((item) => item.ariaChecked === 'true') ?? items[0];
    first?.focus();
  }, []);

  const move = (event: KeyboardEvent<HTMLDivElement>) => {
    const step = steps[event.key];
    if (!step) return;
    event.preventDefault();
    const items = itemsOf(event.currentTarget);
    items[step(items.indexOf(document.activeElement as HTMLElement), items.length)]?.focus();
  };

  // Makes the menu itself focusable, so that a click between the rows doesn't remove the focus from it.
  return (
    <div ref={menu} role="menu" tabIndex={-1} className={clsx(styles.menu, className)} onKeyDown={move} {...rest} />
  );
}
