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

/** Only pages refresh the session: two refreshers of one token would end it. The first of these that is open is asked. */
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

/** False when no page has brought a new access token within 15 seconds. Callers at the same time share one request. */
export function requestRefresh(): Promise<boolean> {
  running ??= askPage().finally(() => {
    running = null;
  });
  return running;
}

export function registerTokenRefresh(): void {
  registerIpcEvent('share:token-refresh-completed', (event, completion) => {
    const { nudgeId, succeeded } = Object(completion);
    // Only the page that was asked may answer.
    if (pending?.nudgeId === nudgeId && pending?.pageId === event.sender.id) pending?.settle(succeeded === true);
  });
}
