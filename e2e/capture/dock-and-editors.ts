/*
 * Takes the dock through situations in which another window opens, crashes or covers it, in one
 * continuous session. A generated video supplies the editors, first as an upload and later while a
 * recording is running. The steps depend on their order: the crashed upload leaves the work that
 * "Continue Editing" offers, and the recording started from the status menu lasts until the end.
 */
import assert from 'node:assert/strict';
import path from 'node:path';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { choosingPath } from '../support/editor-projects';
import { makeNumberedVideo } from '../support/numbered-video';
import { expectEditor } from '../support/open-editor';
import { scenario } from '../support/scenario';

const button = (name: string) => ({ role: 'button', name });
const row = (name: string) => ({ role: 'menuitem', name });

/** Opens other windows from the dock, and checks that a recording can always be stopped. */
await scenario(
  'dock-and-editors',
  async (machine) => {
    const video = await makeNumberedVideo(path.join(machine.home, 'own.mp4'), { seconds: 1, width: 320, height: 180 });
    const lumarek = await machine.start();
    const { desktop } = lumarek;
    const dock = await lumarek.window('/dock');
    await dock.waitUntilShown();

    await dock.click(button('Open dashboard'));
    const library = await lumarek.window('/library');
    await library.waitUntilShown();
    // Opening the dashboard hides the dock, so it has to be called back with the shortcut later.
    await desktop.until('the dock to close', () => !dock.record.isShown);
    await library.close();

    // Activates another application.
    await desktop.click({ x: 20, y: 100 });

    // Opens the settings and takes a screenshot, which hides the dock. The settings must still be open afterwards.
    await desktop.pressShortcut('Alt+Shift+1');
    await dock.click(button('Options'));
    await dock.click(row('Settings'));
    await dock.waitFor({ role: 'dialog', name: 'Settings' });
    await desktop.pressShortcut('Alt+Shift+3');
    await (await lumarek.window('/capture-preview')).waitUntilShown();
    await desktop.movePointer({ x: 20, y: 100 });
    await desktop.pressShortcut('Alt+Shift+1');
    // The dock's window lets the mouse through where it has nothing to click, so taking the mouse
    // shows that the settings are really back in use.
    await desktop.until('the settings to take the mouse again', () => dock.record.takesMouse);
    machine.keep('settings.png', await lumarek.picture());
    await dock.press('Escape');
    await dock.waitUntilGone({ role: 'dialog' });

    await dock.click(button('Options'));
    const uploaded = await expectEditor(lumarek, () =>
      choosingPath(lumarek, video, () => dock.click(row('Upload Video'))),
    );
    await uploaded.waitFor({ text: 'Video' });
    // Expected before the crash, so that a question that comes at once isn't missed. Cancelling it
    // opens no editor, but the dock must still offer the work.
    const prompt = desktop.expectDialog();
    await uploaded.crash();
    await (await prompt).choose('Cancel');

    // Opens the area overlay, which would cover the editor that is opened next.
    await dock.waitFor(button('Continue Editing'));
    await desktop.pressShortcut('Alt+Shift+1');
    await dock.click(button('Area'));
    const overlay = await lumarek.window('/area-select');
    await overlay.waitUntilShown();
    await expectEditor(lumarek, () => dock.click(button('Continue Editing')));
    // The overlay must be closed, not merely hidden.
    assert.equal(overlay.isOpen, false);

    await desktop.statusMenu('Record display');
    await dock.click(button('More controls'));
    await dock.click(button('Draw'));
    await dock.waitFor(button('Select drawing color #000000'));
    await expectEditor(lumarek, () => dock.request('openEditorWindow', JSON.stringify({ videoPath: video })));
    // Opening an editor normally may hide the dock, but now it holds the button that stops the
    // recording.
    assert.equal(dock.record.isShown, true);
    machine.keep('recording.png', await lumarek.picture());

    // Replaces the display with a smaller one. If the dock's bar stayed outside, nobody could stop the recording.
    const [display] = desktop.state.displays;
    const bounds = { x: 0, y: 0, width: 640, height: 480 };
    // Keeps the display's other properties and changes only its size, from 1280x720 to 640x480, as
    // if the same display had shrunk.
    await desktop.call('setDisplays', [{ ...display!, bounds, workArea: bounds }]);
    await until('the bar to be within reach', async () => {
      // Asks for the button's place again on each try, because the dock moves only after the
      // display has changed.
      const { x, y } = await dock.place(button('Stop recording'));
      return (x < bounds.width && y < bounds.height) || undefined;
    });
    await desktop.call('setDisplays', [display!]);
    await expectEditor(lumarek, () => dock.click(button('Stop recording')));
    assert.equal(dock.record.isShown, false);
  },
  { displays: ['1280x720'] },
);
