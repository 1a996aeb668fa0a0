import { shareDesktop } from '../../tools/share-desktop';
import { sizeOfScreen } from '../captured-screen/screen-size';
import { desktop } from '../desktop-state';
import { type DesktopPage, serveDesktopPage } from './serve-desktop-page';

/**
 * Serves this process's desktop if its starter asked for that, and reports the address. After a relaunch, the same port
 * is used again.
 */
export async function serveOwnDesktop(): Promise<DesktopPage | null> {
  const { LUMAREK_DESKTOP_TOKEN: token, LUMAREK_DESKTOP_PORT: port = '0', DISPLAY: display } = process.env;
  if (!token) return null;
  const page = await serveDesktopPage(desktop, {
    port: Number(port),
    token,
    screen: display ? { display, ...sizeOfScreen(desktop.state.displays) } : null,
    soundServer: process.env.PULSE_SERVER,
    mailbox: process.env.LUMAREK_MAILBOX_URL,
  });
  shareDesktop(desktop, page.address);
  process.env.LUMAREK_DESKTOP_PORT = new URL(page.address).port;
  process.send?.(page.address);
  return page;
}
