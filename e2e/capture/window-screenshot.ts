/*
 * Goes through a window capture by hand: cancel the picker, open it again, choose the terminal,
 * then drag the result out of its card and delete it. The cancelled attempt comes first, so the
 * single file found later also proves that it captured nothing. The path of that file then links
 * the remaining steps, from the drag to the deletion.
 */
import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import { scenario } from '../support/scenario';
import { difference, grabPixels, readPicture } from '../support/screen-pixels';
import { screenshotsOnDisk } from '../support/screenshots-on-disk';

const button = (name: string) => ({ role: 'button', name });
const IN_TERMINAL = { x: 400, y: 500 };
/**
 * Waits for running animations, so that the kept picture shows a settled page. Ends in `true`
 * because the animation objects themselves are of no use outside the page.
 */
const MOTION_ENDS = 'Promise.all(document.getAnimations().map(({ finished }) => finished)).then(() => true)';

/** A person selects a window, drags its screenshot from the preview into another application, and deletes the file. */
await scenario(
  'window-screenshot',
  async (machine) => {
    const lumarek = await machine.start();
    const { desktop } = lumarek;
    const dock = await lumarek.window('/dock');
    await dock.waitUntilShown();

    await dock.click(button('Capture'));
    await dock.click(button('Window'));
    const picker = await lumarek.window('/window-select');
    await picker.waitUntilShown();
    await desktop.pressShortcut('Escape');
    await desktop.until('the picker to go', () => !picker.record.isShown);

    // One click is enough now, as the dock still offers the window choice after the cancellation.
    await dock.click(button('Window'));
    await picker.waitUntilShown();
    await desktop.movePointer(IN_TERMINAL, picker);
    await picker.waitFor({ text: 'XTerm' });
    await picker.evaluate(MOTION_ENDS);
    machine.keep('picker.png', await lumarek.picture());
    await desktop.click(IN_TERMINAL, { window: picker });

    const card = await lumarek.window('/capture-preview');
    await card.waitUntilShown();
    assert.equal(picker.record.isShown, false);
    const [file, ...others] = screenshotsOnDisk(machine);
    // There must be exactly one file, so a capture made by Escape would fail here.
    assert.ok(file && others.length === 0);
    const terminal = (await dock.request('getWindowBounds')).find(({ name }) => name === 'Terminal')!;
    const { width, height, pixels } = await readPicture(file);
    assert.deepEqual({ width, height }, { width: terminal.width, height: terminal.height });
    assert.ok(difference(pixels, grabPixels(machine, terminal)) < 0.01);

    // Runs while the button is still held, when the dragged file is visible in the desktop's
    // state. After the release that state is null again.
    const beforeRelease = async () => {
      await desktop.until('the file to be dragged', () => desktop.state.fileDrag?.paths[0] === file);
      machine.keep('drag.png', await lumarek.picture());
    };
    await desktop.drag(await card.place({ css: 'article' }), IN_TERMINAL, { beforeRelease });
    assert.equal(desktop.state.fileDrag, null);
    await card.click(button('Delete'));
    await desktop.until('the card to go', () => !card.record.isShown);
    // Waited for separately, because the card may disappear before the file does.
    await desktop.until('the file to be deleted', () => !existsSync(file));
  },
  { withWindows: true },
);
