/*
 * Plays a whole first run with denied permissions, using a real browser next to the application's
 * own windows. The browser's page stands for the desktop around the application: it opens the
 * consent page and changes system settings there. Screen recording forces a restart halfway, so
 * the first process does the sign-in and permissions, and the second one the rest. The addresses
 * collected from the browser serve two later checks, one on outside requests and one on secrets in
 * files.
 */
import assert from 'node:assert/strict';
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { followToNewTab, openDesktopPage, withOwnBrowser } from '../support/browser/own-browser';
import { scenario } from '../support/scenario';

const button = (name: string) => ({ role: 'button', name });

/** Takes a new user from the sign-in through the onboarding to the dock. */
await scenario('first-run', async (machine) => {
  const lumarek = await machine.start({ isSignedOut: true });
  const { desktop } = lumarek;
  await desktop.setPermissions({
    screen: 'denied',
    accessibility: false,
    microphone: 'not-determined',
    camera: 'denied',
  });
  const signIn = await lumarek.window('/auth');
  await signIn.waitUntilShown();
  await desktop.until('the window to fit its panel', () => signIn.record.bounds.height === 630);

  await withOwnBrowser(async (browser) => {
    const address = await lumarek.address;
    const page = await openDesktopPage(browser, address);
    const reached: string[] = [];
    // Listens on the context and not on the page, so that requests from new tabs count too. It has
    // to start before the sign-in, because the authorization code is later taken from one of these
    // addresses.
    page.context().on('request', (request) => reached.push(request.url()));
    const changeSystemSetting = (name: string) => page.getByRole('button', { name }).click();

    await signIn.click(button('Continue with Google'));
    const consent = await followToNewTab(page, 'button', 'Open in your browser');
    await consent.getByLabel('Another address').fill('ada@example.org');
    machine.keep('consent.png', await consent.screenshot());
    await consent.getByRole('button', { name: 'Continue' }).click();
    await consent.getByText("You're signed in").waitFor();
    await signIn.waitUntilClosed();
    // All that the browser loaded, the consent tab included, must come from the desktop's own
    // address. The filter leaves only foreign addresses, so the failure message would list them.
    assert.deepEqual(
      reached.filter((url) => !url.startsWith(address)),
      [],
    );

    const onboarding = await lumarek.window('/permissions');
    await onboarding.waitFor({ text: 'Permissions Required' });
    machine.keep('permissions.png', await lumarek.picture());
    // The promise is made before the click that brings up the system's question and awaited only
    // afterwards.
    const question = desktop.expectDialog();
    await onboarding.click(button('Allow Microphone'));
    await (await question).choose('Allow');
    await onboarding.click(button('Allow Camera'));
    // Waits for two buttons that open the camera's settings. The second one appears after a failed test, until the
    // person tries again.
    const cameraSettings = page.getByRole('button', { name: 'Allow the camera' });
    await cameraSettings.nth(1).waitFor();
    await cameraSettings.first().click();
    // The setting is changed in the browser, while the next click happens in the application.
    // Without this wait, the application could test the camera again before it is allowed.
    await desktop.until('the camera to be allowed', () => desktop.state.permissions.camera === 'granted');
    await onboarding.click(button('Allow Camera'));
    await onboarding.click(button('Allow Accessibility'));
    await onboarding.click(button('Allow Screen Recording'));
    // Allows screen recording. On macOS, only newly started programs notice this.
    await desktop.setPermissions({ accessibility: true, screen: 'granted', staleScreen: 'denied' });
    // Clicks "restart Lumarek". The application may end before it confirms the click.
    await onboarding.waitFor({ css: 'button:has(u)' });
    // A lost connection during this click is expected, so its error is dropped. Whether the click
    // worked shows in the next step, which needs the restarted application.
    await onboarding.click({ css: 'button:has(u)' }).catch(() => {});

    // From here on, windows and state must be read through the new object, since the first process
    // has ended.
    const again = await lumarek.restarted();
    const steps = await again.window('/permissions');
    // The step with the permissions continues by itself, because all are granted.
    await steps.waitFor(button('Not now'));
    await steps.click(button('Continue'));
    await page.getByRole('link', { name: 'Mailbox' }).waitFor();
    await steps.click(button('Open Keyboard Settings'));
    await steps.waitFor({ text: 'Waiting for you…' });
    machine.keep('waiting.png', await page.screenshot());
    // The Command shortcuts collide with the system's own screenshot keys. The onboarding waits
    // until those are off, and only then can it be finished.
    await changeSystemSetting('Turn off the Screenshot shortcuts');
    await steps.click(button('Start using Lumarek'));
    await (await again.window('/dock')).waitUntilShown();
    // Looks at what is registered with the system, not at what the onboarding displays.
    const hasNewKeys = () => again.desktop.state.shortcuts.includes('Command+Shift+4');
    await again.desktop.until('the Command shortcuts', hasNewKeys);
    assert.equal(again.desktop.state.application.opensAtLogin, true);
    // Quits before the files are read, so that nothing is still being written while they are
    // searched.
    await again.quit();

    // The code that this run really used. Searching for its exact value finds it in whatever file
    // or format it was written.
    const code = new URL(reached.find((url) => url.includes('/auth-callback'))!).searchParams.get('code')!;
    // Includes files in subfolders. They are read as latin1 below, which maps each byte to one
    // character, so binary files can be searched for plain text as well.
    const files = readdirSync(machine.userData, { recursive: true, withFileTypes: true }).filter((it) => it.isFile());
    for (const text of [
      lumarek.output,
      ...files.map((it) => readFileSync(path.join(it.parentPath, it.name), 'latin1')),
    ]) {
      assert.ok(
        !text.includes(code) && !/eyJhbGci|refresh_token|code-verifier/.test(text),
        'A secret is in the clear.',
      );
    }
  });

  // Starts without a prepared sign-in, so reaching the dock proves that the application stored its
  // own sign-in and the finished onboarding.
  const next = await machine.start({ isSignedOut: true });
  await (await next.window('/dock')).waitUntilShown();
  assert.ok((await next.desktop.windows()).every(({ route }) => route !== '/auth' && route !== '/permissions'));
});
