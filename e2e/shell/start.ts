/*
 * Starts the application twice on one machine, first signed out and then with the cloud closed,
 * and compares the windows, tray icons and shortcuts of the two runs. The first run has quit
 * before the cloud closes.
 */
import assert from 'node:assert/strict';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { scenario } from '../support/scenario';

/**
 * Checks that only the sign-in is available without an account, and that a signed-in application works without a
 * network.
 */
await scenario('start', async (machine) => {
  const signedOut = await machine.start({ isSignedOut: true });
  const signIn = await signedOut.window('/auth');
  await signIn.waitUntilShown();
  await signIn.waitFor({ role: 'heading' });
  machine.keep('signed-out.png', await signedOut.picture());
  const routes = (await signedOut.desktop.windows()).map(({ route }) => route);
  assert.deepEqual(routes, ['/auth']);
  const { trays, shortcuts, applicationMenu } = signedOut.desktop.state;
  assert.deepEqual([trays, shortcuts], [[], []]);
  assert.ok(applicationMenu[0]?.submenu.some(({ label }) => label === 'Check for Updates...'));
  await signedOut.quit();

  await machine.cloud.close();
  const offline = await machine.start();
  const dock = await offline.window('/dock');
  await dock.waitUntilShown();
  // The log text shows that the application has noticed the closed cloud. Without this wait, the
  // checks below could pass before the outage had any effect.
  await until('the backend to be missed', () => /keeping local session/.test(offline.output) || undefined);
  assert.equal(offline.desktop.state.trays.length, 1);
  assert.ok(offline.desktop.state.shortcuts.length > 0);
  assert.ok((await offline.desktop.windows()).every(({ route }) => route !== '/auth'));
  machine.keep('offline.png', await offline.picture());
});
