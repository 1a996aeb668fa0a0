/*
 * Follows several editor windows through one session with the dock. Two recordings of different
 * length are made one after the other and opened together; one editor is then closed and the other
 * crashed, and the dock must stay hidden until both are gone. After that, an area screenshot is
 * taken and opened in its own editor from the preview card.
 */
import assert from 'node:assert/strict';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import { DockRecorder } from '../support/dock-recorder';
import { scenario } from '../support/scenario';

const lengthOfVideo = (editor: RemoteWindow) =>
  until('the video to be loaded', async () => {
    // Without a video or its metadata, the value becomes 0 or NaN. Neither is above 0, so the
    // polling goes on.
    const seconds = Number(await editor.evaluate('document.querySelector("video")?.duration'));
    return seconds > 0 ? seconds : undefined;
  });

/** A person records, edits two recordings at the same time, and returns to the dock. */
await scenario(
  'editors',
  async (machine) => {
    const lumarek = await machine.start();
    const { desktop } = lumarek;
    const dock = await lumarek.window('/dock');
    await dock.waitUntilShown();
    const recorder = new DockRecorder(dock);
    const record = async (lengthMs: number) => {
      await recorder.start({ type: 'display', displayId: desktop.state.displays[0]!.id, fps: 30, resolution: '1080p' });
      await wait(lengthMs);
      const { videoPath } = await recorder.stop();
      // The reply to the stop request isn't taken as the end of the recorder. Its process must be
      // gone too, so that the second recording starts without the first one's recorder.
      const isRecording = () => machine.processes().some(({ command }) => command.includes('sck-recorder'));
      await until('the recorder to end', () => !isRecording() || undefined);
      return videoPath;
    };
    const videos = [await record(1000), await record(3000)];

    // The overlay is opened only so that the editors can replace it; further down, no window may
    // have its route any more.
    await dock.request('openAreaOverlay');
    await Promise.all(
      videos.map((videoPath) =>
        dock.request(
          'openEditorWindow',
          JSON.stringify({ videoPath, hasMicAudio: false, recordingResolution: '1080p' }),
        ),
      ),
    );
    await until('two editors', async () => {
      const editors = (await desktop.windows()).filter(({ route }) => route === '/');
      return editors.length === 2 && editors.every(({ record: { isShown } }) => isShown) ? true : undefined;
    });
    // Sorting by id gives a fixed order to the two windows, and the requests were sent with the
    // short recording first. The length check then confirms the pairing: about 1 s plus 1 is less
    // than about 3 s.
    const [short, long] = (await desktop.windows())
      .filter(({ route }) => route === '/')
      .toSorted((one, other) => one.id - other.id) as [RemoteWindow, RemoteWindow];
    assert.ok((await lengthOfVideo(short)) + 1 < (await lengthOfVideo(long)));
    assert.equal(long.record.title, 'Recording Editor');
    assert.equal(dock.record.isShown, false);
    assert.ok((await desktop.windows()).every(({ route }) => route !== '/area-select'));
    machine.keep('recording.png', await lumarek.picture());

    // Closing leads to a question in the page, and the window goes away only after "Discard".
    await short.close();
    await short.click({ role: 'button', name: 'Discard' });
    await short.waitUntilClosed();
    // The other editor is still open, so the dock must not return yet.
    assert.equal(dock.record.isShown, false);
    const prompt = desktop.expectDialog();
    await long.crash();
    await long.waitUntilClosed();
    await (await prompt).choose('Cancel');
    await desktop.until('the dock to come back', () => dock.record.isShown && dock.record.opacity === 1);

    const shot = await dock.request('captureTake', { mode: 'area', rect: { x: 700, y: 60, width: 640, height: 480 } });
    assert.ok(shot.ok, JSON.stringify(shot));
    const card = await lumarek.window('/capture-preview');
    await card.waitUntilShown();
    // Calls the page's bridge directly, with the token taken from the address of the card's first
    // image.
    await card.evaluate(
      'pageBridge.capturePreviewEdit({ token: Number(new URL(document.images[0].src).searchParams.get("token")) })',
    );
    const editor = await lumarek.window('/capture-editor');
    await editor.waitUntilShown();
    assert.equal(editor.record.title, 'Capture Editor');
    const opened = await editor.request('consumePendingCaptureData');
    assert.equal(opened?.pngPath, path.join(machine.home, 'Desktop', path.basename(shot.path)));
    // At one pixel per point, the image has exactly the 640 by 480 of the requested area.
    assert.deepEqual(opened.pngDimensions, { width: 640, height: 480, pixelsPerPoint: 1 });
    machine.keep('screenshot.png', await lumarek.picture());
  },
  { withWindows: true },
);
