/*
 * Captures the second display by pointer and then the first one by keyboard, using the pickers
 * that open on both displays. The window at x 1600 serves as the picker throughout, because that
 * is where the second display begins. Each capture is checked through the newest file on the disk,
 * so the order of the two captures matters.
 */
import assert from 'node:assert/strict';
import { scenario } from '../support/scenario';
import { difference, grabPixels, readPicture } from '../support/screen-pixels';
import { screenshotsOnDisk } from '../support/screenshots-on-disk';

const button = (name: string) => ({ role: 'button', name });
const ON_SECOND = { x: 2000, y: 300 };

/** With two displays, a person chooses the one to capture. */
await scenario(
  'second-display-screenshot',
  async (machine) => {
    const lumarek = await machine.start();
    const { desktop } = lumarek;
    const dock = await lumarek.window('/dock');
    await dock.waitUntilShown();

    await dock.click(button('Capture'));
    await dock.click(button('Capture'));
    await desktop.until('the dock to make room', () => !dock.record.isShown);
    await lumarek.window('/display-select');
    // Both pickers have the same route, so their position tells them apart.
    const pickers = (await desktop.windows()).filter(({ route }) => route === '/display-select');
    const picker = pickers.find(({ record }) => record.bounds.x === 1600)!;
    await picker.waitUntilShown();
    await desktop.movePointer(ON_SECOND, picker);
    await picker.waitFor({ text: 'Display 2' });
    // Choosing with the pointer must not take the focus, unlike the shortcut further down.
    assert.ok(pickers.every(({ record }) => !record.isFocused));
    machine.keep('picker.png', await lumarek.picture());
    await desktop.click(ON_SECOND, { window: picker });

    const card = await lumarek.window('/capture-preview');
    await card.waitUntilShown();
    assert.ok(pickers.every(({ record }) => !record.isShown));
    const { width, height, pixels } = await readPicture(screenshotsOnDisk(machine)[0]!);
    // The display has 1280 × 800 points at a scale of 2, which makes 2560 × 1600 pixels.
    assert.deepEqual({ width, height }, { width: 2560, height: 1600 });
    // The offset is doubled as well: the display starts at 1600, so the grab starts at 3200.
    const shown = grabPixels(machine, { x: 3200, y: 0, width, height });
    assert.ok(difference(pixels, shown) < 0.001);

    // Uses only the keyboard, with another application in front.
    await desktop.pressShortcut('Alt+Shift+3');
    await desktop.until('the picker under the pointer to have the keyboard', () => picker.record.isFocused);
    await picker.waitFor({ text: 'Display 2' });
    // The pointer still rests on the second display, so the change of the label comes from the
    // key.
    await picker.press('Tab');
    await picker.waitFor({ text: 'Built-in Display, 1600 × 1000' });
    machine.keep('picker-by-keys.png', await lumarek.picture());
    // The old card must be gone before Enter, or the wait for the new card could end at once.
    await desktop.until('the last card to make room', () => !card.record.isShown);
    await picker.press('Enter');
    await card.waitUntilShown();
    // A width of 1600 identifies the first display, since the other one would give 2560.
    assert.equal((await readPicture(screenshotsOnDisk(machine)[1]!)).width, 1600);
  },
  { displays: ['1600x1000', '1280x800@2'], withWindows: true },
);
