import assert from 'node:assert/strict';
import { SUPABASE_STORAGE_KEY } from '../../src/contracts/account/account';
import { refuse } from '../../stand-ins/cloud/http-service';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { untilBackendAnswered } from '../support/backend-calls';
import { scenario } from '../support/scenario';

/**
 * Tests that two windows can refresh the tokens of one sign-in without using any twice, and that a crashed window
 * doesn't block the others.
 */
await scenario('one-session', async (machine) => {
  const { backend } = machine.cloud;
  const { accounts } = backend;
  const [exchanged, issued]: [string[], string[]] = [[], []];
  const refresh = accounts.refresh.bind(accounts);
  accounts.refresh = (token) => {
    const session = refresh(token);
    exchanged.push(token);
    issued.push(session.refresh_token);
    return session;
  };

  // Simulates a busy backend, which refuses the first refreshes. That must not end the sign-in.
  let refusalCount = 0;
  backend.intercept((name) =>
    name === 'POST /auth/v1/token' && refusalCount++ < 2
      ? refuse(409, 'conflict', 'Too many concurrent token refresh requests on the same session or refresh token')
      : undefined,
  );

  // Makes access tokens expire at once, as if the application was last used yesterday.
  accounts.accessTokenSeconds = 0;
  const starting = machine.start();
  accounts.accessTokenSeconds = 60;
  const lumarek = await starting;
  const dock = await lumarek.window('/dock');
  await untilBackendAnswered(dock, 'refresh_token');
  await dock.request('openAreaOverlay');
  const overlay = await lumarek.window('/area-select');
  await untilBackendAnswered(overlay, 'refresh_token');

  const pages = [dock, overlay];
  await until('both windows to have the newest tokens', async () => {
    const sessions = await Promise.all(pages.map((page) => page.request('authStorageGet', SUPABASE_STORAGE_KEY)));
    const tokens = sessions.map((session) => JSON.parse(session!).refresh_token);
    assert.deepEqual(tokens, [issued.at(-1), issued.at(-1)]);
    return true;
  });
  assert.equal(new Set(exchanged).size, exchanged.length);
  assert.deepEqual(exchanged.slice(1), issued.slice(0, -1));

  assert.ok((await overlay.request('authLockAcquire', 5000)).ok);
  assert.deepEqual(await dock.request('authLockAcquire', 0), { ok: false, reason: 'busy' });
  const next = dock.request('authLockAcquire', 15_000);
  await overlay.crash();
  assert.ok((await next).ok);

  // Kills the application, whose next start must use the newest tokens.
  await lumarek.kill();
  const restarted = await machine.start();
  await (await restarted.window('/dock')).waitUntilShown();
  await restarted.quit();
  assert.doesNotMatch(lumarek.output + restarted.output, /session rejected/);
});
