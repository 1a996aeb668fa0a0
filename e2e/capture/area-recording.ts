/*
 * Follows one area through drawing, cancelling, recording and restarting, until its video is in
 * the editor. The dock's buttons and the keyboard move it on, and the overlay's window record
 * shows the result: its bounds, whether it is shown and whether it takes the mouse. Coordinates
 * run across both displays, so the second one begins at x = 1600.
 */
import assert from 'node:assert/strict';
import { readdirSync } from 'node:fs';
import path from 'node:path';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { untilLoaded } from '../support/open-editor';
import { scenario } from '../support/scenario';

const PROMPT = { text: 'Draw a rectangle to select the capture area' };

/** A person selects an area, cancels, records an area on the other display, discards it and starts again. */
await scenario(
  'area-recording',
  async (machine) => {
    const lumarek = await machine.start();
    const { desktop } = lumarek;
    const dock = await lumarek.window('/dock');
    await dock.waitUntilShown();
    await desktop.pressShortcut('Alt+Shift+1');
    await dock.click({ role: 'button', name: 'Area' });
    const overlay = await lumarek.window('/area-select');
    await overlay.waitUntilShown();
    await desktop.drag({ x: 200, y: 600 }, { x: 600, y: 200 });
    // Clicks beside the area, which spans 200 to 600 both ways. This removes it, so the overlay
    // asks for a drawing again.
    await desktop.click({ x: 1300, y: 400 }, { window: overlay });
    await overlay.waitFor(PROMPT);
    // With no area drawn, this press must not start a recording: the overlay still follows the
    // pointer and still asks.
    await dock.click({ role: 'button', name: 'Record' });
    await desktop.movePointer({ x: 2000, y: 300 });
    await desktop.until('the overlay to follow to the other display', () => overlay.record.bounds.x === 1600);
    await overlay.waitFor(PROMPT);
    machine.keep('asked-to-draw.png', await lumarek.picture());
    await desktop.drag({ x: 1700, y: 600 }, { x: 2400, y: 200 });

    await dock.click({ role: 'button', name: 'Record' });
    // The first Escape only takes back the start, and the second ends the selection. Waiting in
    // between keeps them from running together.
    await desktop.until('the overlay to let clicks through', () => !overlay.record.takesMouse);
    await desktop.pressShortcut('Escape');
    await desktop.until('the selection to go on', () => overlay.record.takesMouse);
    await desktop.pressShortcut('Escape');
    await desktop.until('the selection to end', () => !overlay.record.isShown);
    await dock.click({ role: 'button', name: 'Area' });
    await desktop.until(
      'the area to be where it was',
      () => overlay.record.isShown && overlay.record.bounds.x === 1600,
    );
    machine.keep('area.png', await lumarek.picture());

    await overlay.press('Enter');
    await desktop.until('the keyboard to be free', () => !overlay.record.isFocused && !dock.record.isFocused);
    await dock.waitFor({ role: 'button', name: 'Stop recording' });
    await dock.click({ role: 'button', name: 'More controls' });
    await dock.click({ role: 'button', name: 'Restart' });
    await dock.waitFor({ role: 'button', name: 'Cancel recording countdown' });
    await dock.waitFor({ role: 'button', name: 'Stop recording' });
    assert.deepEqual([overlay.record.isShown, overlay.record.takesMouse], [true, false]);
    await dock.click({ role: 'button', name: 'Stop recording' });
    const editor = await lumarek.window('/');
    await untilLoaded(editor);
    assert.equal(overlay.isOpen, false);
    // Without a video, or before its size is known, the division gives NaN, which becomes 0 and
    // leads to another try. The area is 2400 - 1700 = 700 wide and 600 - 200 = 400 high, so the
    // ratio must be 1.75.
    const shape = await until('the video', async () => {
      const ratio = await editor.evaluate(
        '(({ videoWidth, videoHeight }) => videoWidth / videoHeight || 0)(document.querySelector("video") ?? {})',
      );
      return Number(ratio) > 0 ? Number(ratio) : undefined;
    });
    assert.equal(shape.toFixed(2), (700 / 400).toFixed(2));
    machine.keep('editor.png', await lumarek.picture());
    const recordings = readdirSync(path.join(machine.unsavedWork, 'lumarek-recordings'));
    // A second video here would mean that the restart had kept the discarded take.
    assert.equal(recordings.filter((name) => name.endsWith('.mp4')).length, 1, recordings.join(', '));
  },
  { displays: ['1600x1000', '1280x800@2'], withWindows: true },
);
