/*
 * Checks the share service client against a stubbed global `fetch`, so the requests never leave
 * the process. A test hands a prepared response to `answerWith`, calls the shared client and then
 * checks the data, the request that was built or the error. The stub returns the same response
 * object for every call and a body can be read once, so a response serves a single call.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { MAX_SHARE_THUMBNAIL_BYTES } from '#contracts/sharing/share-service';
import { ShareApiClient } from './share-api-client';

const client = new ShareApiClient('http://127.0.0.1');
const answerWith = (response: Response) => vi.spyOn(globalThis, 'fetch').mockResolvedValue(response);
afterEach(() => vi.restoreAllMocks());

/**
 * `announced` sets the Content-Length apart from the real number of bytes, and null leaves the
 * header out. A response built from bytes doesn't get that header by itself.
 */
const picture = (type: string, byteCount: number, announced: number | null = byteCount) =>
  new Response(new Uint8Array(byteCount), {
    headers: { 'Content-Type': type, ...(announced !== null && { 'Content-Length': `${announced}` }) },
  });

test('a thumbnail of the largest size is taken, and its ids stay within their segments of the path', async () => {
  // The parameter after the semicolon must not matter for the type, and a size equal to the limit
  // must still pass.
  const fetch = answerWith(picture('image/jpeg; q=1', MAX_SHARE_THUMBNAIL_BYTES));
  expect((await client.getShareThumbnail('a/b', 'c?d', 'token')).data).toHaveLength(MAX_SHARE_THUMBNAIL_BYTES);
  expect(fetch).toHaveBeenCalledWith(
    'http://127.0.0.1/api/v1/shares/a%2Fb/versions/c%3Fd/thumbnail',
    expect.objectContaining({ headers: { Authorization: 'Bearer token' } }),
  );
});

test.each([
  ['of another type', picture('image/png', 8)],
  ['that is too large', picture('image/jpeg', MAX_SHARE_THUMBNAIL_BYTES + 1)],
  ['without a length', picture('image/jpeg', 8, null)],
  ['shorter than announced', picture('image/jpeg', 7, 8)],
])('a thumbnail %s is refused', async (_name, response) => {
  answerWith(response);
  await expect(client.getShareThumbnail('a', 'b', 'token')).rejects.toMatchObject({
    code: 'INTERNAL_ERROR',
    message: 'The share service returned an invalid thumbnail.',
  });
});

test('a share in a state that only a newer service knows does not spoil the list', async () => {
  const share = {
    ...{ id: 'a', title: 'Demo', state: 'archived', visibility: 'public', publicUrl: 'http://127.0.0.1/v/a' },
    ...{ createdAt: '2026-01-01T00:00:00Z', expiresAt: '2026-01-31T00:00:00Z', recoveryDeadline: null },
    ...{ currentVersionId: 'first', durationMs: 1000, sizeBytes: 1000 },
  };
  answerWith(Response.json({ ok: true, data: { shares: [share], nextCursor: null } }));
  expect((await client.listShares({}, 'token')).shares).toEqual([share]);
});

/**
 * These are functions, so that a call starts after its test has stubbed `fetch`.
 */
const calls = {
  owner: () => client.revokeShare('a', 'owner'),
  capability: () => client.getUploadSession('a', 'capability'),
  both: () => client.completeUpload('a', { idempotencyKey: 'key', parts: [] }, 'capability', 'owner'),
  thumbnail: () => client.getShareThumbnail('a', 'b', 'owner'),
};

// A refused capability stays a plain error, because a new owner token wouldn't help. For
// thumbnails the status 401 is enough, whatever the code.
test.each([
  ['owner', 'AUTH_REQUIRED', 'ShareApiAuthExpiredError'],
  ['owner', 'AUTH_INVALID', 'ShareApiError'],
  ['capability', 'AUTH_REQUIRED', 'ShareApiError'],
  ['both', 'AUTH_REQUIRED', 'ShareApiAuthExpiredError'],
  ['thumbnail', 'AUTH_INVALID', 'ShareApiAuthExpiredError'],
] as const)('a %s call answered 401 %s fails with a %s', async (call, code, name) => {
  answerWith(Response.json({ ok: false, error: { code, message: 'No.' } }, { status: 401 }));
  // Compares the name, since an expired-token error is also an instance of `ShareApiError`.
  await expect(calls[call]()).rejects.toMatchObject({ name, message: 'No.' });
});
