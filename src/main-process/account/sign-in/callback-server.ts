/** Receives the redirect with which the backend ends a sign-in in the browser. */
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { AccountResult } from '#contracts/account/account';
import { messageOf } from '#contracts/base/message-of';
import { authCallbackResponseHtml } from './callback-page';
import { armAuthFlowState, consumeAuthFlowState } from './flow-state';
import { LOOPBACK_HOST, LoopbackServer } from './loopback-server';

/**
 * Port to which the browser is redirected after a sign-in. The backend allows no other one; the setting is for local
 * backends.
 */
const AUTH_CALLBACK_PORT = 42813;
const AUTH_CALLBACK_PATH = '/auth-callback';

const wantedPort = () => Number(process.env.LUMAREK_AUTH_CALLBACK_PORT || AUTH_CALLBACK_PORT);

function answerCallback(request: IncomingMessage, response: ServerResponse, forwardCode: (code: string) => void): void {
  const showPage = (status: number, success: boolean) => {
    response.writeHead(status, { 'Content-Type': 'text/html; charset=utf-8' }).end(authCallbackResponseHtml(success));
  };
  const { pathname, searchParams } = new URL(`http://${LOOPBACK_HOST}${request.url}`);
  const code = searchParams.get('code');
  if (pathname !== AUTH_CALLBACK_PATH) {
    response.writeHead(404).end('Not found');
  } else if (!code || searchParams.get('error_description')) {
    showPage(200, false);
  } else if (consumeAuthFlowState(searchParams.get('state'))) {
    showPage(200, true);
    forwardCode(code);
  } else {
    console.warn('[auth] rejected callback with missing/invalid state');
    showPage(403, false);
  }
}

export function createAuthCallbackServer(forwardCode: (code: string) => void) {
  const server = new LoopbackServer(
    (request, response) => {
      try {
        answerCallback(request, response, forwardCode);
      } catch (error) {
        // Logs only the message. The error of a malformed address contains the address with its sign-in code.
        console.error('[auth] callback request failed:', messageOf(error));
        if (!response.headersSent) response.writeHead(500).end('Error');
      }
    },
    (error) => console.error('[auth] callback server error:', error),
  );

  async function listen<Given>(andGive: (port: number) => Given): Promise<AccountResult<Given>> {
    try {
      return { ok: true, ...andGive(await server.start(wantedPort())) };
    } catch (error) {
      const reason = messageOf(error) || 'Unknown listener error.';
      return { ok: false, message: `Could not start the sign-in callback listener: ${reason}` };
    }
  }

  return {
    ensureAuthCallbackServer: () => listen(() => ({})),
    stopAuthCallbackServer: () => server.stop(),
    beginFlow: () =>
      listen((port) => ({ redirectUrl: `http://localhost:${port}${AUTH_CALLBACK_PATH}?state=${armAuthFlowState()}` })),
  };
}
