/*
 * Tests what a page can do without the consent of the application or the system: move elsewhere,
 * open windows, and use devices or the clipboard. Both tests share one sample application, so each
 * destroys its window at the end. They act inside a page through `inPage` and return plain
 * results, which are compared outside the application.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { endSamples, type SampleApplication, startSample } from '../../testing/sample-application';

let sample: SampleApplication;

beforeAll(async () => {
  sample = await startSample();
});
afterAll(endSamples);

test('a page whose moves are refused stays where it is and opens nothing', async () => {
  const result = await sample.run(async ({ electron: { BrowserWindow }, openWindow, inPage }) => {
    const window = await openWindow();
    const { webContents } = window;
    const asked: string[] = [];
    webContents.setWindowOpenHandler(({ url }) => {
      asked.push(`open ${new URL(url).pathname}`);
      return { action: 'deny' };
    });
    webContents.on('will-navigate', (event) => {
      asked.push(`go ${new URL(event.url).pathname}`);
      event.preventDefault();
    });
    // Checks every 5 milliseconds, because refusals arrive some time after the page's action. If
    // one never comes, the test runner's time limit ends the test.
    const until = async (isReached: () => boolean) => {
      while (!isReached()) await new Promise((resolve) => setTimeout(resolve, 5));
    };
    await inPage(window, () => {
      const link = Object.assign(document.createElement('a'), { href: '/link', textContent: 'link' });
      document.body.append(link);
      link.click();
    });
    // Waits for the first refusal, so that the next move doesn't start while this one is pending.
    await until(() => asked.includes('go /link'));
    await inPage(window, () => {
      location.href = '/script';
    });
    await until(() => asked.includes('go /script'));
    const isRefused = await inPage(window, () => {
      // Turns the same link into one that opens a window, so it reaches the window handler and not
      // `will-navigate`.
      Object.assign(document.querySelector('a')!, { href: '/blank', target: '_blank' }).click();
      // A move within the document isn't put to the application: it adds nothing to `asked` but
      // changes the address.
      location.hash = 'same-page';
      return globalThis.open('/popup') === null;
    });
    // Two refused moves and two refused windows make four entries. The new address is reported
    // separately, so it is awaited too.
    await until(() => asked.length === 4 && webContents.getURL().includes('#'));
    const path = new URL(webContents.getURL()).pathname + new URL(webContents.getURL()).hash;
    const count = BrowserWindow.getAllWindows().length;
    // The application's own reload must still work after the refusals and must add no entry to
    // `asked`.
    webContents.reload();
    await new Promise<void>((resolve) => webContents.once('did-finish-load', () => resolve()));
    window.destroy();
    return { asked: asked.sort(), isRefused, path, count };
  });
  expect(result).toEqual({
    asked: ['go /link', 'go /script', 'open /blank', 'open /popup'],
    isRefused: true,
    path: '/page.html#same-page',
    count: 1,
  });
});

test('devices and the clipboard are the application’s to give, and the system’s', async () => {
  const result = await sample.run(async ({ electron: { session }, desktop, openWindow, inPage }) => {
    const window = await openWindow();
    // Grants every request except those whose name starts with `clipboard`, so the clipboard is
    // refused in both rounds.
    session.defaultSession.setPermissionRequestHandler((_page, name, answer) => answer(!name.startsWith('clipboard')));
    session.defaultSession.setPermissionCheckHandler(() => true);
    const tryAll = () =>
      inPage(window, async () => {
        const outcome = (attempt: Promise<unknown>) =>
          attempt.then(
            () => 'given',
            (error: Error) => error.name,
          );
        return [
          await outcome(navigator.mediaDevices.getUserMedia({ audio: true })),
          await outcome(navigator.mediaDevices.getUserMedia({ video: true })),
          await outcome(navigator.clipboard.readText()),
          await outcome(navigator.clipboard.writeText('text')),
        ];
      });
    const results = [await tryAll()];
    // In the second round the application still agrees, but the system refuses the camera. The
    // undecided microphone leads to a dialog, and button 0 there grants it.
    desktop.patch('permissions', { camera: 'denied', microphone: 'not-determined' });
    desktop.answerNextDialog({ button: 0 });
    results.push(await tryAll());
    const { microphone } = desktop.state.permissions;
    desktop.patch('permissions', { camera: 'granted', microphone: 'granted' });
    window.destroy();
    return { results, microphone };
  });
  const refused = 'NotAllowedError';
  expect(result).toEqual({
    results: [
      ['given', 'given', refused, refused],
      ['given', refused, refused, refused],
    ],
    microphone: 'granted',
  });
});
