/*
 * Takes a screenshot of a document window, waits until its text is recognised, and copies growing
 * parts of it by keyboard, button and menu. Each copy goes through `copyWith`, which clears the
 * clipboard first and returns the text that arrives. A second screenshot of the heading is then
 * partly blurred and saved, and its file is recognised again to prove that the blurred words
 * cannot be read.
 */
import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { scenario } from '../support/scenario';
import { ScreenshotEditor } from '../support/screenshot-editor';

const button = (name: string) => ({ role: 'button', name });
const RECOGNITION_LIMIT_MS = 40_000;

/** A person copies a word, a line, several lines and all text from a screenshot of a document. */
await scenario(
  'screenshot-text',
  async (machine) => {
    const lumarek = await machine.start();
    const { desktop } = lumarek;
    const dock = await lumarek.window('/dock');
    await dock.waitUntilShown();
    // Takes the first window that is not the terminal, and relies on there being one.
    const { x, y, width, height } = (await dock.request('getWindowBounds')).find(({ name }) => name !== 'Terminal')!;
    // Leaves out the top 30 units, so that the window's title is not recognised as text of the
    // document.
    const belowTitle = { x, y: y + 30, width, height: height - 30 };
    const { window } = (await ScreenshotEditor.take(lumarek, belowTitle)).editor;

    async function selectText(): Promise<void> {
      const isOffered = async () => (await window.count(button('Select text'))) === 1 || undefined;
      await until('the text to be recognised', isOffered, RECOGNITION_LIMIT_MS);
      await window.click(button('Select text'));
      await window.waitFor(button('Copy all texts'));
    }
    await selectText();
    // Nothing is selected yet, so the button for copying a selection must be missing.
    assert.equal(await window.count(button('Copy selected')), 0);

    // Clearing first matters because consecutive copies can contain the same words; leftover text
    // would pass for the new copy.
    async function copyWith(copy: () => Promise<void>): Promise<string> {
      await desktop.setClipboard({ text: '' });
      await desktop.until('an empty clipboard', () => !desktop.state.clipboard.text);
      await copy();
      return desktop.until('text on the clipboard', () => desktop.state.clipboard.text);
    }
    const byKey = () => window.press('Meta+c');

    await window.click({ text: 'Harbour' }, { modifiers: { meta: true } });
    assert.equal(await copyWith(byKey), 'Harbour');

    // A plain click selects the whole line, while the click with Meta above selected one word.
    await window.click({ text: 'Harbour' });
    assert.equal(await copyWith(() => window.click(button('Copy selected'))), 'Harbour walk');
    await window.waitFor(button('Copied'));

    await desktop.drag(await window.place({ text: 'Boat' }), await window.place({ text: 'Salt' }));
    // The drag selected the second and third lines; the click with Shift extends the selection up
    // to the first. The pattern below allows no fourth line.
    await window.click({ text: 'Harbour' }, { modifiers: { shift: true } });
    machine.keep('selected.png', await window.picture());
    const copied = await copyWith(() => desktop.menu('Edit', 'Copy'));
    assert.match(copied, /^Harbour walk\nBoat sheds, coffee.*\nSalt marsh lookout[^\n]*$/);

    const all = await copyWith(() => window.click(button('Copy all texts')));
    // With the `s` flag, `.*` also crosses line breaks, so this checks the order of the passages
    // and not the lines between them.
    assert.match(all, /Harbour walk\n.*keep the water on your left.*Ferry landing.*Bring along/s);

    await window.press('Escape');
    await window.waitUntilGone({ text: 'Harbour' });

    await window.close();
    await window.waitUntilClosed();
    // Cuts out the heading by fractions of the window: 5% to 95% of its width and 5.8% to 16.5% of
    // its height.
    const heading = { x: x + 0.05 * width, y: y + 0.058 * height, width: 0.9 * width, height: 0.107 * height };
    const { editor, file } = await ScreenshotEditor.take(lumarek, heading);
    // Blurs the full width but only the upper 69%, so that the text below stays readable.
    await editor.draw('b', [0, 0], [1, 0.69]);
    await editor.menu('File', 'Save');
    await until('the blur to become pixels', async () => (await editor.countLayers()) === 0 || undefined);
    machine.keep('blurred.png', readFileSync(file));
    const recognised = await dock.request('captureRecognizeText', file);
    assert.ok(recognised.ok);
    const words = recognised.regions.map(({ text }) => text).join(' ');
    // The readable rest proves that recognition worked; an empty result would otherwise satisfy
    // the next check.
    assert.match(words, /weekend plan/);
    assert.doesNotMatch(words, /harbour|walk/i);
  },
  { displays: ['1600x1000@2'], withWindows: true },
);
