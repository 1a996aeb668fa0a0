import assert from 'node:assert/strict';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { scenario } from '../support/scenario';

const isServed = (address: string) =>
  fetch(address).then(
    () => true,
    () => false,
  );

/** An installed application serves its sign-in page itself and only trusts HTTPS addresses. */
await scenario('installed-sign-in', async (machine) => {
  const { backend } = machine.cloud;
  const lumarek = await machine.start({ isSignedOut: true, runtimeOptions: ['--packaged'] });
  const signIn = await lumarek.window('/auth');
  await signIn.click({ role: 'button', name: 'Continue with Google' });
  await signIn.waitFor({ css: '[role=alert]' });
  assert.match(await signIn.text({ css: '[role=alert]' }), /rejected an unexpected origin/);
  assert.deepEqual(lumarek.desktop.state.openedAddresses, []);
  // The application requires a captcha, although the local service says that it is off: an answer over plain HTTP isn't
  // trusted.
  assert.deepEqual(await signIn.request('authGetRuntimeConfig', true), { turnstileEnabled: true });

  const pageAddress = String(await signIn.evaluate('location.href'));
  assert.match(pageAddress, /^http:\/\/127\.0\.0\.1:\d+\/auth$/);
  backend.captcha.isRequired = true;
  await signIn.fill({ role: 'textbox', name: 'Email' }, 'ada@example.org\n');
  await signIn.waitFor({ text: 'Check your email' });
  const { url: callback } = await fetch(backend.origin + backend.signIn.outbox[0]!.link);
  await (await lumarek.window('/permissions')).waitUntilShown();
  await signIn.waitUntilClosed();
  for (const address of [pageAddress, callback]) {
    await until(`the port of ${new URL(address).origin} to close`, async () => !(await isServed(address)) || undefined);
  }
});
