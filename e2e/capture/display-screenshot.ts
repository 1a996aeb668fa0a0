/*
 * Takes two screenshots of the whole display, one with the dock's button and one with the
 * shortcut, and follows each from its preview card. The first must match the screen and reach the
 * clipboard, and the second must load in the editor. The same card window serves both, so the
 * first must be gone before the second is taken.
 */
import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { scenario } from '../support/scenario';
import { difference, grabPixels, readPicture } from '../support/screen-pixels';
import { screenshotsOnDisk } from '../support/screenshots-on-disk';

const SCREEN = { x: 0, y: 0, width: 1600, height: 1000 };
const button = (name: string) => ({ role: 'button', name });

/** A person takes a screenshot from the dock, copies it from its preview, and opens the next one in the editor. */
await scenario(
  'display-screenshot',
  async (machine) => {
    const lumarek = await machine.start();
    const { desktop } = lumarek;
    const dock = await lumarek.window('/dock');
    await dock.waitUntilShown();
    const shown = grabPixels(machine, SCREEN);

    await dock.click(button('Capture'));
    await dock.waitFor(button('Display'));
    machine.keep('dock.png', await lumarek.picture());
    // The first click only led to the choice of what to capture. This one takes the screenshot.
    await dock.click(button('Capture'));
    const card = await lumarek.window('/capture-preview');
    await card.waitUntilShown();
    // Moves the pointer onto the screenshot's preview, which would otherwise close by itself after some seconds.
    await card.hover(button('Copy'));
    assert.equal(dock.record.isShown, false);
    const [first] = screenshotsOnDisk(machine);
    const { width, height, pixels } = await readPicture(first!);
    assert.deepEqual({ width, height }, { width: SCREEN.width, height: SCREEN.height });
    assert.ok(difference(pixels, shown) < 0.001);

    machine.keep('card.png', await lumarek.picture());
    await card.click(button('Copy'));
    await card.waitFor({ text: 'Copied' });
    machine.keep('copied.png', await lumarek.picture());
    // The clipboard must hold exactly the bytes of the file, not just a similar picture.
    assert.ok(readFileSync(first!).equals(Buffer.from(desktop.state.clipboard.image ?? '', 'base64')));
    // If the card were still shown, the next wait for it would succeed at once, before the second
    // screenshot exists.
    await desktop.until('the card to go', () => !card.record.isShown);

    await desktop.pressShortcut('Alt+Shift+3');
    await card.waitUntilShown();
    await card.click(button('Edit'));
    const editor = await lumarek.window('/capture-editor');
    await editor.waitUntilShown();
    assert.equal(card.record.isShown, false);
    await until('the editor to show the screenshot', async () => {
      const size = await editor.evaluate(`document.querySelector('img[alt="Screenshot"]')?.naturalWidth`);
      return size === SCREEN.width || undefined;
    });
    // One file for each capture: neither copying nor opening the editor may add another.
    assert.equal(screenshotsOnDisk(machine).length, 2);
  },
  { withWindows: true },
);
