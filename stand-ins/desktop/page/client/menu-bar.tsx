/*
 * Draws the menu bar of one display: the application's menus, the tray icons, a link to the
 * mailbox and a clock. Menus and trays come straight from the desktop's state, and choices go back
 * over the connection as calls. Nothing is changed locally, so a check mark or a new title appears
 * only once the state passed in has changed. The clock alone keeps state of its own.
 */
import { Menu } from '@base-ui/react/menu';
import { Menubar } from '@base-ui/react/menubar';
import { Check, Mail } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { DesktopDisplay, DesktopState, DesktopTray } from '../../desktop-records';
import type { DesktopConnection } from '../desktop-connection';
import { MenuPopup } from './desktop-menu';

const clockFormat = new Intl.DateTimeFormat(undefined, {
  weekday: 'short',
  day: 'numeric',
  month: 'short',
  hour: '2-digit',
  minute: '2-digit',
});

function Clock() {
  // Keeping the time in this small component means that each tick renders the clock again and not
  // the whole menu bar.
  const [now, setNow] = useState(() => new Date());
  useEffect(() => {
    // Ticks every second although only minutes are shown, so the display lags a new minute by
    // about a second at most. The cleanup stops the timer when the bar goes away.
    const timer = setInterval(() => setNow(new Date()), 1000);
    return () => clearInterval(timer);
  }, []);
  return <time className="clock">{clockFormat.format(now)}</time>;
}

function TrayIcon({ tray }: { tray: DesktopTray }) {
  const image = `url("${tray.image}")`;
  // A template image serves only as a mask: its opaque parts give the shape, and the colour comes
  // from the styling of the span. Other images are drawn with their own colours.
  return tray.isTemplateImage ? (
    <span className="tray-template" style={{ maskImage: image }} />
  ) : (
    <img className="tray-image" src={tray.image} alt="" />
  );
}

function OpenWindows({ connection, state }: { connection: DesktopConnection; state: DesktopState }) {
  // Lists only windows that are shown and have a `buttonsAt`. With none left the component returns
  // null, so that the menu doesn't end in a lone separator.
  const windows = state.windows.filter(({ isShown, buttonsAt }) => isShown && buttonsAt);
  if (windows.length === 0) return null;
  return (
    <>
      <Menu.Separator className="menu-separator" />
      {windows.map(({ id, title, isFocused }) => (
        <Menu.Item key={id} className="menu-item" onClick={() => void connection.call('focusWindow', id)}>
          <span className="menu-mark">{isFocused && <Check size={13} strokeWidth={2.5} />}</span>
          {title}
        </Menu.Item>
      ))}
    </>
  );
}

interface MenuBarProps {
  connection: DesktopConnection;
  state: DesktopState;
  display: DesktopDisplay;
}

export function MenuBar({ connection, state, display }: MenuBarProps) {
  // The bar fills the strip between the top of the display and the top of its work area: with
  // `bounds.y` at 0 and `workArea.y` at 25 it is 25 pixels high. Using `bounds` for the position
  // keeps this right on a display that doesn't start at 0.
  const { bounds, workArea } = display;
  // Serves the application's menus and the trays alike. Only the item's id is sent, so ids have to
  // be distinct across all of them.
  const clickItem = (itemId: number) => void connection.call('clickMenuItem', itemId);
  return (
    <Menubar
      className="menu-bar"
      style={{ left: bounds.x, top: bounds.y, width: bounds.width, height: workArea.y - bounds.y }}
    >
      {state.applicationMenu.map((item) => (
        <Menu.Root key={item.id} disabled={!item.isEnabled}>
          <Menu.Trigger className="menu-title">{item.label}</Menu.Trigger>
          <MenuPopup items={item.submenu} onClick={clickItem}>
            {item.listsWindows && <OpenWindows connection={connection} state={state} />}
          </MenuPopup>
        </Menu.Root>
      ))}
      <span className="menu-bar-space" />
      {state.trays.map((tray) => (
        <Menu.Root key={tray.id}>
          <Menu.Trigger className="menu-title tray" title={tray.toolTip}>
            <TrayIcon tray={tray} />
          </Menu.Trigger>
          <MenuPopup items={tray.menu} onClick={clickItem} />
        </Menu.Root>
      ))}
      <a
        className="menu-title tray"
        href="mailbox"
        target="_blank"
        rel="noreferrer"
        title="Mailbox"
        aria-label="Mailbox"
      >
        <Mail size={15} />
      </a>
      <Clock />
    </Menubar>
  );
}
