import type { WebContents } from 'electron';
import { onPageEnd } from '../shell/ipc/on-page-end';
import { registerIpc, sendToPage } from '../shell/ipc/register-ipc';

/** Pages with a backend client, in the order of their registration. */
const refreshRenderers = new Set<WebContents>();
/** The only page that refreshes the tokens automatically. Two pages would invalidate each other's tokens. */
let refreshOwner: WebContents | null = null;

function electRefreshOwner(page: WebContents | null): void {
  if (page === refreshOwner) return;
  if (refreshOwner) sendToPage(refreshOwner, 'auth:refresh-owner', false);
  refreshOwner = page;
  if (page) sendToPage(page, 'auth:refresh-owner', true);
}

function forget(page: WebContents): void {
  refreshRenderers.delete(page);
  if (page !== refreshOwner) return;
  // Cleared before another page is chosen to refresh the tokens, so that the closed page isn't notified.
  refreshOwner = null;
  const [oldest = null] = refreshRenderers;
  electRefreshOwner(oldest);
}

export function registerRefreshOwner(): void {
  registerIpc('auth:refresh-register', ({ sender }) => {
    if (!refreshRenderers.has(sender)) {
      refreshRenderers.add(sender);
      onPageEnd(sender, () => forget(sender));
    }
    electRefreshOwner(sender);
    return true as const;
  });
}
