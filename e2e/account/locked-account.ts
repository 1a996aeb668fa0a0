import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import path from 'node:path';
import { LOCAL_ACCOUNT } from '../../stand-ins/machine/prepare-sign-in';
import { scenario } from '../support/scenario';

/**
 * Tests that a person whose account is locked can work until the backend reports it, and then only sees the sign-in.
 */
await scenario('locked-account', async (machine) => {
  const { accounts } = machine.cloud.backend;
  accounts.setAccess(accounts.ensure(LOCAL_ACCOUNT.email, LOCAL_ACCOUNT.names).id, 'locked');
  const lumarek = await machine.start();
  const { desktop } = lumarek;
  const signIn = await lumarek.window('/auth');
  await signIn.waitUntilShown();
  await desktop.until('everything else to close', () => desktop.state.windows.length === 1);
  assert.deepEqual([desktop.state.trays, desktop.state.shortcuts], [[], []]);
  assert.equal(existsSync(path.join(machine.userData, 'auth.bin')), false);

  await desktop.call('activate');
  await lumarek.quit();
  assert.match(lumarek.output, /stored session rejected during background revalidation: locked/);
  assert.equal(lumarek.exitCode, 0);
});
