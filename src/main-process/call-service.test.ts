/*
 * Runs calls to web services against local servers that misbehave: they redirect, stall or never
 * stop sending. A redirect or a stall must end in an UnreachableError, while an answer that is too
 * large counts as an invalid response. Each server is closed when its test finishes.
 */
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test, vi } from 'vitest';
import { callBackend } from './account/call-backend';
import { callService } from './call-service';
import { ShareApiClient } from './sharing/service/share-api-client';
import { UnreachableError } from './unreachable-error';

async function serve(listener: RequestListener): Promise<string> {
  const server = createServer(listener);
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  // Port 0 lets the system pick a free port, so the address can be read only after the server has
  // started to listen.
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

test.each([
  ['of the share service', (url) => new ShareApiClient(url).revokeShare('share', 'owner')],
  [
    'with both tokens',
    (url) => new ShareApiClient(url).completeUpload('id', { idempotencyKey: '', parts: [] }, 'a', 'b'),
  ],
  ['for a thumbnail', (url) => new ShareApiClient(url).getShareThumbnail('share', 'version', 'owner')],
  ['of the backend', () => callBackend('owner', 'PUT', '/auth/v1/user', {})],
] satisfies [string, (url: string) => Promise<unknown>][])(
  'a call %s takes its token nowhere else',
  async (_, call) => {
    const stranger = vi.fn<RequestListener>((_request, response) => void response.end('{"data":{}}'));
    const strangerUrl = await serve(stranger);
    // Status 307 keeps the method and the body, so a client that followed it would repeat the
    // whole request at the other server.
    const url = await serve((_request, response) => void response.writeHead(307, { Location: strangerUrl }).end());
    vi.stubEnv('VITE_SUPABASE_URL', url);
    vi.stubEnv('VITE_SUPABASE_PUBLISHABLE_KEY', 'public');
    await expect(call(url)).rejects.toThrow(UnreachableError);
    expect(stranger).not.toHaveBeenCalled();
  },
);

// In the second case the headers arrive and the body never ends, so the time limit must also cover
// reading the body.
test.each([
  ['no answer', () => {}],
  ['an answer that stops', (_request, response) => void response.write('{')],
] satisfies [string, RequestListener][])('%s ends the call after a while', async (_, listener) => {
  const url = await serve(listener);
  await expect(callService(url, {}, 300)).rejects.toThrow(UnreachableError);
});

test('an endless answer is cut off', async () => {
  const chunk = Buffer.alloc(1024 * 1024, ' ');
  let sentBytes = 0;
  let isOpen = true;
  const url = await serve((_request, response) => {
    const send = () => {
      // Stops when the buffer is full and goes on at the next "drain" event. Without this pause,
      // the loop would never let the event loop run.
      while (isOpen && response.write(chunk)) sentBytes += chunk.length;
    };
    response.on('drain', send).on('close', () => {
      isOpen = false;
    });
    send();
  });
  await expect(new ShareApiClient(url).getCapabilities()).rejects.toMatchObject({
    code: 'INTERNAL_ERROR',
    message: 'The share service returned an invalid response.',
  });
  // The server notices the closed connection a little later than the caller gets its error.
  await vi.waitFor(() => expect(isOpen).toBe(false));
  expect(sentBytes).toBeLessThan(64 * 1024 * 1024);
});
