/*
 * Takes a picture of a drawn area and compares it with what the screen showed there. The overlay
 * is opened, dismissed and opened again before the drawing, so the picture comes from a reopened
 * overlay. The pixels are grabbed before the drag begins, and the saved file must match the area
 * in size and the grabbed pixels to within 0.001.
 */
import assert from 'node:assert/strict';
import { readdirSync } from 'node:fs';
import path from 'node:path';
import { until } from '../stand-ins/desktop/remote/deadline';
import { road } from './support/road';
import { difference, grabPixels, readPicture } from './support/screen-pixels';

const SHORTCUT = 'Alt+Shift+4';
const AREA = { x: 720, y: 420, width: 560, height: 340 };

/** A person presses the shortcut, draws an area with the loupe and finds its picture on the card and on disk. */
await road(
  'area-screenshot',
  async (machine) => {
    const lumarek = await machine.start();
    const { desktop } = lumarek;
    const dock = await lumarek.window('/dock');
    await dock.waitUntilShown();
    // Reads the folder at each call, so the wait further down sees a new file.
    const pictures = () =>
      readdirSync(machine.home, { recursive: true, encoding: 'utf8' }).filter((name) =>
        /Screenshot LK-.*\.png$/.test(name),
      );

    await desktop.pressShortcut(SHORTCUT);
    const overlay = await lumarek.window('/area-select');
    await overlay.waitUntilShown();
    assert.equal(dock.record.isShown, false);
    await overlay.waitFor({ text: 'Draw a rectangle to select the capture area' });
    machine.keep('overlay.png', await lumarek.picture());

    // Escape gives the dock back, and the next press begins anew.
    await desktop.pressShortcut('Escape');
    await desktop.until('the overlay to go', () => !overlay.record.isShown);
    await desktop.pressShortcut(SHORTCUT);
    // Being shown is not enough: the grab that follows could catch the overlay while it is still
    // fading in.
    await desktop.until('the overlay to come back', () => overlay.record.isShown && overlay.record.opacity === 1);

    const shown = grabPixels(machine, AREA);
    await desktop.drag(
      { x: AREA.x, y: AREA.y },
      { x: AREA.x + AREA.width, y: AREA.y + AREA.height },
      {
        modifiers: { meta: true },
        // The size label and the loupe cursor are looked for while the button is still held, in
        // the middle of the drag.
        beforeRelease: async () => {
          await overlay.waitFor({ text: `${AREA.width} × ${AREA.height}` });
          await overlay.waitFor({ css: '[style*="loupe-screenshot"]' });
          machine.keep('drawing.png', await lumarek.picture());
        },
      },
    );

    const card = await lumarek.window('/capture-preview');
    await card.waitUntilShown();
    machine.keep('card.png', await lumarek.picture());
    assert.equal(overlay.record.isShown, false);
    const [name, ...others] = await until('the picture', () => (pictures().length > 0 ? pictures() : undefined));
    // One completed drag must leave a single picture.
    assert.deepEqual(others, []);
    const { width, height, pixels } = await readPicture(path.join(machine.home, name!));
    assert.deepEqual({ width, height }, { width: AREA.width, height: AREA.height });
    assert.ok(difference(pixels, shown) < 0.001);
  },
  { withWindows: true },
);
