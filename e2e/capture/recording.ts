/*
 * Follows a person through two recordings in one session. The native recorder makes the first,
 * with a countdown, a pause and a drawing over another application, and the page makes the second,
 * which is ended by keyboard alone. The same dock window serves both, while each recording opens
 * an editor of its own, and the first editor must be closed before the second recording can start.
 * In between, the files on disk show whether the video and the cursor track both left out the
 * pause.
 */
import assert from 'node:assert/strict';
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { CursorData } from '../../src/contracts/capture/cursor-data';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { updateSystemState } from '../../stand-ins/tools/system-state';
import { playVideo } from '../../stand-ins/video';
import { EDITOR_ROOT } from '../support/editor-handle';
import { untilLoaded } from '../support/open-editor';
import { scenario } from '../support/scenario';

/**
 * Longer than a second, so a timer that kept running would show another value after the pause.
 */
const PAUSE_MS = 1500;
const CLOSE_KEYS = { key: 'w', code: 'KeyW', modifiers: { meta: true } };
const button = (name: string) => ({ role: 'button', name });

/** A person records the display from the dock, pauses, and gets the recording in the editor. */
await scenario(
  'recording',
  async (machine) => {
    const lumarek = await machine.start();
    const { desktop } = lumarek;
    const dock = await lumarek.window('/dock');
    const timer = () => dock.text({ role: 'timer' });
    await dock.waitUntilShown();

    // The first click leads to the choices for the recording. Only the second one, on a button
    // with the same name, starts the countdown.
    await dock.click(button('Record'));
    await dock.click(button('Record'));
    await dock.waitFor(button('Cancel recording countdown'));
    await dock.waitFor(button('Stop recording'));
    // The dock must have given up the keyboard before the next key is sent, or it would take
    // Command+W itself.
    await desktop.until('the keyboard to be free', () => !dock.record.isFocused);
    // Command+W must reach the recorded application, too.
    assert.equal(await desktop.call('sendKey', { ...CLOSE_KEYS, type: 'down' }), null);
    // Compares the times as text, character by character: `0:00` is below `0:01`, and `0:02` is
    // above it.
    await until('a second to be recorded', async () => (await timer()) >= '0:01' || undefined);
    await dock.click(button('More controls'));
    await dock.click(button('Pause'));
    await dock.waitFor(button('Resume'));
    const pausedAt = await timer();
    machine.keep('paused.png', await lumarek.picture());
    await sleep(PAUSE_MS);
    assert.equal(await timer(), pausedAt);
    await dock.click(button('Resume'));
    await dock.waitFor(button('Pause'));
    // Simulates another application in full screen, which would end if an ordinary window were shown.
    await desktop.call('patch', 'application', { isBehindFullScreen: true });
    await dock.click(button('Draw'));
    const drawing = await lumarek.window('/draw-overlay');
    // The window may be open before it takes the mouse, and a drag that starts too early would
    // miss it.
    await desktop.until('the pen to be ready', () => drawing.record.takesMouse);
    // Still true only if opening the drawing window left the other application in full screen.
    assert.equal(desktop.state.application.isBehindFullScreen, true);
    await desktop.drag({ x: 200, y: 300 }, { x: 560, y: 420 });
    await sleep(300);
    machine.keep('drawing.png', await lumarek.picture());
    await desktop.pressShortcut('Alt+Shift+1');
    // Escape depends on who has the keyboard: in the bar it gives the keyboard back, but in the
    // drawing it ends the drawing. The key must therefore wait for the bar.
    await desktop.until('the bar to have the keyboard', () => dock.record.isFocused);
    await dock.press('Escape');
    await desktop.until('Escape to end the drawing again', () => drawing.record.isFocused);
    await desktop.pressShortcut('Alt+D');
    // The drawing may either close or stay open and let the mouse through, so both count.
    await desktop.until('the mouse to be free again', () => !drawing.isOpen || !drawing.record.takesMouse);
    await sleep(1000);
    await dock.click(button('Stop recording'));

    const editor = await lumarek.window('/');
    await untilLoaded(editor);
    assert.equal(dock.record.isShown, false);
    machine.keep('editor.png', await lumarek.picture());

    const folder = path.join(machine.unsavedWork, 'lumarek-recordings');
    const files = readdirSync(folder).map((name) => path.join(folder, name));
    // Only the video and its cursor track may be left, so a forgotten temporary file fails here.
    assert.equal(files.length, 2, files.join(', '));
    const video = await playVideo(files.find((file) => file.endsWith('.mp4'))!);
    const track: CursorData = JSON.parse(readFileSync(files.find((file) => file.endsWith('.json'))!, 'utf8'));
    assert.deepEqual([video.width, video.height], [1280, 800]);
    // The recorder may run slightly longer than the cursor track, but both must stop during the pause.
    const trackSeconds = track.positions.at(-1)!.timestamp / 1000;
    // If the track alone had stopped during the pause of 1.5 s, the surplus would be about 1.5,
    // above the limit of 1. If the video alone had stopped, it would be about -1.5, below -0.1.
    const surplus = video.seconds - trackSeconds;
    assert.ok(surplus > -0.1 && surplus < 1, `${video.seconds} s of video, ${trackSeconds} s of cursor`);
    assert.ok(trackSeconds > 2);
    // The one pause must leave exactly one marker. A track without any markers fails this check
    // instead of throwing.
    assert.equal(track.sliceMarkers?.length, 1);

    await editor.close();
    await editor.click(button('Discard'));
    // The dock was hidden while the editor was open, and must be back before its buttons can be
    // clicked.
    await dock.waitUntilShown();

    // Hides all displays from the native recorder, so that the page records instead. The page's pictures contain the
    // cursor.
    updateSystemState(machine.system, { displays: [] });
    await dock.click(button('Record'));
    await dock.click(button('Record'));
    await dock.waitFor(button('Stop recording'));
    await until('a second to be recorded', async () => (await timer()) >= '0:01' || undefined);
    await dock.click(button('More controls'));
    await dock.click(button('Pause'));
    await dock.waitFor(button('Resume'));
    // Uses only the keyboard, with another application in front.
    assert.equal(dock.record.isFocused, false);
    await desktop.pressShortcut('Alt+Shift+1');
    await desktop.until('the bar to have the keyboard', () => dock.record.isFocused);
    await dock.press('Escape');
    await desktop.until('the keyboard to be free again', () => !dock.record.isFocused);
    // Presses the shortcut repeatedly, because two presses within a very short time count as one.
    await until('the bar to have the keyboard', async () => {
      if (!dock.record.isFocused) await desktop.pressShortcut('Alt+Shift+1');
      return dock.record.isFocused || undefined;
    });
    machine.keep('bar-with-keyboard.png', await lumarek.picture());
    // Tab and Enter press a button in the bar without the mouse. The editor that opens next shows
    // that this ended the paused recording.
    await dock.press('Tab');
    await dock.press('Enter');
    const second = await lumarek.window('/');
    await untilLoaded(second);
    machine.keep('page-recording.png', await lumarek.picture());
    const opened = await second.evaluate(
      `(({ videoSegments, cursorSettings, cursorData }) =>
        [videoSegments.length, cursorData.positions.length > 0, cursorSettings.enabled])(${EDITOR_ROOT}.editor.getDocument())`,
    );
    // There is one segment despite the pause, because nothing was recorded after it. Cursor
    // positions exist, but the editor's own cursor must be off, since the pictures already contain
    // one and it would appear twice.
    assert.deepEqual(opened, [1, true, false]);
  },
  { displays: ['1280x800'], withWindows: true },
);
