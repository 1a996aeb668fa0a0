import { randomInt } from 'node:crypto';
import type { BrowserWindow, WebContents } from 'electron';
import { onPageEnd } from '../shell/ipc/on-page-end';
import { registerIpcEvent, sendToPage } from '../shell/ipc/register-ipc';

const EDITOR_CLOSE_CONFIRMATION_ACK_TIMEOUT_MS = 3000;
const FLUSH_TIMEOUT_MS = 1000;

/** Result of asking an editor's page whether it may close. Only after `close` may its unsaved work be deleted. */
type CloseDecision = 'close' | 'keep-open' | 'unanswered';

const createToken = () =>
  `${Date.now().toString(36)}-${randomInt(36 ** 8)
    .toString(36)
    .padStart(8, '0')}`;

/** Listens for an editor's answers to one request. Returns a function that stops listening. */
function listenForAnswer(
  page: WebContents,
  token: string,
  channel: Parameters<typeof registerIpcEvent>[0],
  listener: (answer: Record<string, unknown>) => void,
): () => void {
  return registerIpcEvent(channel, (event, answer) => {
    if (event.sender !== page || typeof answer !== 'object' || answer === null) return;
    if ('token' in answer && answer.token === token) listener(answer as Record<string, unknown>);
  });
}

/**
 * Asks an editor whether its window may close. The page must confirm the request quickly, but the user may take any
 * time to decide.
 */
export function requestEditorCloseConfirmation(window: BrowserWindow): Promise<CloseDecision> {
  if (window.isDestroyed()) return Promise.resolve('close');
  const page = window.webContents;
  const token = createToken();

  return new Promise((resolve) => {
    const settle = (decision: CloseDecision) => {
      clearTimeout(timeout);
      stopListeningForReceipt();
      stopListeningForDecision();
      stopWaitingForEnd();
      resolve(decision);
    };
    const handleGone = () => settle('unanswered');
    const timeout = setTimeout(() => {
      console.warn('[editor] timed out waiting for close confirmation listener.');
      handleGone();
    }, EDITOR_CLOSE_CONFIRMATION_ACK_TIMEOUT_MS);
    const stopListeningForReceipt = listenForAnswer(page, token, 'editor:close-request-received', () =>
      clearTimeout(timeout),
    );
    const stopListeningForDecision = listenForAnswer(page, token, 'editor:close-decision', ({ confirmed, error }) => {
      if (error !== undefined) settle('unanswered');
      else settle(confirmed === false ? 'keep-open' : 'close');
    });
    const stopWaitingForEnd = onPageEnd(page, handleGone);
    sendToPage(page, 'editor:close-request', token);
  });
}

/**
 * Lets the capture editor save its last changes before it closes. Resolves with false unless the page confirms the
 * save.
 */
export function requestCaptureEditorFlush(window: BrowserWindow): Promise<boolean> {
  if (window.isDestroyed()) return Promise.resolve(false);
  const page = window.webContents;
  const token = createToken();

  return new Promise((resolve) => {
    const settle = (isSaved: boolean, problem?: unknown) => {
      clearTimeout(timeout);
      stopListening();
      if (problem) console.warn('[capture-editor] the last changes were not saved before closing:', problem);
      resolve(isSaved);
    };
    const timeout = setTimeout(() => settle(false, `no answer within ${FLUSH_TIMEOUT_MS} ms`), FLUSH_TIMEOUT_MS);
    const stopListening = listenForAnswer(page, token, 'capture-editor:flush-complete', ({ ok, error }) => {
      if (ok === false) settle(false, error ?? 'no reason given');
      else settle(true);
    });
    sendToPage(page, 'capture-editor:flush-request', token);
  });
}
