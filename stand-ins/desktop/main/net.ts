import type { Net } from 'electron';
import { mapHost } from '../mapped-hosts';
import { app } from './app';
import { openRequest } from './open-request';

const REDIRECT_FAILURES = {
  error: "Attempted to redirect, but redirect policy was 'error'",
  manual: 'Redirect was cancelled',
};

function assertReady(): void {
  if (!app.isReady()) throw new Error('net module can only be used after app is ready');
}

export const net = {
  /** A redirect that isn't followed fails the call. So does every other fault, without Node.js's words for it. */
  async fetch(input, init) {
    assertReady();
    const url = mapHost(input instanceof Request ? input.url : input);
    const redirect = init?.redirect ?? 'follow';
    const options = { ...init, redirect: redirect === 'follow' ? redirect : 'manual' } as const;
    const response = await fetch(input instanceof Request ? new Request(url, input) : url, options).catch((error) => {
      throw init?.signal?.aborted ? error : new Error('net::ERR_FAILED');
    });
    if (redirect === 'follow' || !response.headers.has('location')) return response;
    await response.body?.cancel();
    throw new Error(REDIRECT_FAILURES[redirect]);
  },
  request(options) {
    assertReady();
    return openRequest(typeof options === 'string' ? { url: options } : options);
  },
} satisfies Pick<Net, 'fetch' | 'request'>;
