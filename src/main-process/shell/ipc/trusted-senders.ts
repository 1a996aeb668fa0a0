import type { BrowserWindow, IpcMainEvent, IpcMainInvokeEvent, WebContents } from 'electron';
import type { TrustedWindowRole } from '#contracts/channels/define';

const roleByPageId = new Map<number, TrustedWindowRole>();

/** Allows the window's page to call the main process in this role. */
export function markTrustedWindow(window: BrowserWindow, role: TrustedWindowRole = 'app'): void {
  const page = window.webContents;
  const pageId = page.id;
  roleByPageId.set(pageId, role);
  page.once('destroyed', () => roleByPageId.delete(pageId));
}

export function isTrustedWebContents(page: WebContents | null | undefined): boolean {
  return page != null && roleByPageId.has(page.id);
}

/** Whether the page is a hidden one that renders an export. */
export const isExportPage = (page: WebContents): boolean => roleByPageId.get(page.id) === 'export';

export function assertTrustedSender(
  event: IpcMainInvokeEvent | IpcMainEvent,
  allowedRoles?: readonly TrustedWindowRole[],
): void {
  const role = roleByPageId.get(event.sender.id);
  if (role === undefined) throw new Error('IPC call from untrusted sender.');
  if (allowedRoles && !allowedRoles.includes(role)) throw new Error(`IPC call from disallowed ${role} window.`);
  // Also accepts null, which stands for a frame that was closed in the meantime. Its page has already been checked.
  if (event.senderFrame && event.senderFrame !== event.sender.mainFrame) {
    throw new Error('IPC call from non-main frame.');
  }
}
