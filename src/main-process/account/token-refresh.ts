import { randomUUID } from 'node:crypto';
import { appWindows, isLiveWindow } from '../app-state';
import { oncePageListens } from '../shell/ipc/once-page-listens';
import { registerIpcEvent, sendToPage } from '../shell/ipc/register-ipc';

const TOKEN_REFRESH_TIMEOUT_MS = 15_000;

interface PendingRefresh {
  nudgeId: string;
  pageId: number;
  settle(succeeded: boolean): void;
}

let pending: PendingRefresh | null = null;
let running: Promise<boolean> | null = null;

/**
 * Finds an open page that can refresh the session. The main process never does so itself, because using a refresh token
 * twice ends the session.
 */
function findRefreshingPage() {
  const { recordingEditor, dock, captureEditor, library } = appWindows;
  return [recordingEditor, dock, captureEditor, library].find(isLiveWindow)?.webContents;
}

async function askPage(): Promise<boolean> {
  const page = findRefreshingPage();
  if (!page) return false;
  const nudgeId = randomUUID();
  let timeout: NodeJS.Timeout | undefined;
  const succeeded = await new Promise<boolean>((settle) => {
    pending = { nudgeId, pageId: page.id, settle };
    timeout = setTimeout(settle, TOKEN_REFRESH_TIMEOUT_MS, false);
    oncePageListens(page, () => sendToPage(page, 'share:token-refresh-requested', { nudgeId }));
  });
  clearTimeout(timeout);
  pending = null;
  return succeeded;
}

/**
 * Asks a page to refresh the session. Returns false if there is no new access token within 15 seconds. Simultaneous
 * calls share one request.
 */
export function requestRefresh(): Promise<boolean> {
  running ??= askPage().finally(() => {
    running = null;
  });
  return running;
}

export function registerTokenRefresh(): void {
  registerIpcEvent('share:token-refresh-completed', (event, completion) => {
    const { nudgeId, succeeded } = Object(completion);
    // Ignores answers that come from other pages or belong to earlier refresh requests.
    if (pending?.nudgeId === nudgeId && pending?.pageId === event.sender.id) pending?.settle(succeeded === true);
  });
}
