import type { Net } from 'electron';
import { mapHost } from '../mapped-hosts';
import { app } from './app';
import { openRequest } from './open-request';

function assertReady(): void {
  if (!app.isReady()) throw new Error('net module can only be used after app is ready');
}

export const net = {
  /** Sends a request. Redirects are errors even with `redirect: 'manual'`, as in the real runtime. */
  async fetch(url: string, init: RequestInit = {}) {
    assertReady();
    const redirect = init.redirect === 'manual' ? 'error' : (init.redirect ?? 'follow');
    return fetch(mapHost(url), { ...init, redirect });
  },
  request(options) {
    assertReady();
    return openRequest(typeof options === 'string' ? { url: options } : options);
  },
} satisfies Pick<Net, 'fetch' | 'request'>;
