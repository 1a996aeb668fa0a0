/*
 * Takes screenshots through requests to the dock window and compares each kind with pixels grabbed
 * straight from the screen, so a wrong crop or a stale frame shows up as a difference. The steps
 * share one launch and one growing set of files: the counts of files, recent entries and shutter
 * sounds follow from the captures made before them. Adding or moving a capture therefore means
 * adjusting those numbers. `goOnFromCard` comes last and reuses the scenario's `take` for captures
 * that are acted on from the preview card.
 */
import assert from 'node:assert/strict';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import type { CaptureTakeOptions } from '../../src/contracts/capture/screenshot';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { Machine } from '../support/machine';
import { scenario } from '../support/scenario';
import { difference, grabPixels, readPicture, runOnScreen } from '../support/screen-pixels';

const SCREEN = { x: 0, y: 0, width: 1600, height: 1000 };
/** Area in which the Finder shows the desktop icons. */
const ICONS = { x: 1488, y: 36, width: 104, height: 300 };

/** A person takes screenshots of the display, a window and an area, and continues with them from their previews. */
await scenario(
  'screenshots',
  async (machine) => {
    const lumarek = await machine.start();
    const { desktop } = lumarek;
    const dock = await lumarek.window('/dock');
    await dock.waitUntilShown();
    // Fails with the whole response as the message if a capture is refused, so later steps can
    // rely on a path.
    const take = async (options: CaptureTakeOptions) => {
      const result = await dock.request('captureTake', options);
      assert.ok(result.ok, JSON.stringify(result));
      return result.path;
    };
    const takePixels = async (options: CaptureTakeOptions) => (await readPicture(await take(options))).pixels;

    const screenPath = await take({ mode: 'full-screen' });
    const card = await lumarek.window('/capture-preview');
    await card.waitUntilShown();
    // Keeps the pointer on the screenshot's preview, which would otherwise close while a busy machine compares the
    // pictures.
    await card.hover({ css: 'article' });
    machine.keep('screen.png', readFileSync(screenPath));
    // The picture is decoded from the saved file and compared with the live screen. The small
    // limit tolerates slight noise, but not a shifted or covered picture.
    assert.ok(difference((await readPicture(screenPath)).pixels, grabPixels(machine, SCREEN)) < 0.001);
    // The dock is hidden by now, but its page still answers the requests below.
    assert.equal(dock.record.isShown, false);
    machine.keep('desktop.png', await lumarek.picture());
    // The next screenshot must not contain the preview of the previous one, which is still visible.
    assert.ok(difference(await takePixels({ mode: 'full-screen' }), grabPixels(machine, SCREEN)) < 0.001);

    const area = { x: 700, y: 60, width: 640, height: 480 };
    // The same rectangle goes to the capture and to the grab, so a crop that is off by some pixels
    // differs.
    assert.ok(difference(await takePixels({ mode: 'area', rect: area }), grabPixels(machine, area)) < 0.001);

    // `Number` ignores the line break after the id. Two matching windows would give two lines and
    // therefore NaN.
    const windowId = Number(runOnScreen(machine, 'xdotool', 'search', '--name', 'Terminal'));
    const windowPath = await take({ mode: 'window', windowId });
    machine.keep('window.png', readFileSync(windowPath));
    const text = await dock.request('captureRecognizeText', windowPath);
    assert.ok(text.ok && text.regions.some((region) => region.text === 'Mounted'), JSON.stringify(text));

    // Takes an area screenshot, which must show the screen as it was when the selection started.
    const rect = { x: 100, y: 200, width: 400, height: 250 };
    await dock.request('openAreaOverlay');
    // Turns null into undefined, which makes `until` ask again. The steps below depend on the
    // frozen picture existing first.
    await until('the screen to be frozen', async () => (await dock.request('getLoupeScreenshot')) ?? undefined);
    // Grabbed after the freeze and before the terminal is minimized, so this is what the cut must
    // show.
    const frozen = grabPixels(machine, rect);
    runOnScreen(machine, 'xdotool', 'windowminimize', '--sync', String(windowId));
    // Proves that the screen really changed. Without this, a capture of the live screen would pass
    // the next comparison too.
    assert.ok(difference(frozen, grabPixels(machine, rect)) > 0.5);
    const cut = await takePixels({ mode: 'area', rect, useFrozenAreaScreenshot: true });
    assert.ok(difference(cut, frozen) < 0.001);

    const withoutIcons = await takePixels({ mode: 'full-screen', rect: ICONS, hideDesktopIcons: true });
    // The live screen differs from the picture only if the picture lacks the icons and they are
    // visible again. If the capture had contained them, the difference would stay near zero and
    // this wait would fail.
    await desktop.until('the icons to come back', () => difference(withoutIcons, grabPixels(machine, ICONS)) > 0.02);

    const wallpaper = await dock.request('importCurrentDesktopWallpaper');
    assert.ok(wallpaper.ok, JSON.stringify(wallpaper));
    const [imported, original] = await Promise.all([
      readPicture(wallpaper.path),
      readPicture(machine.screen.wallpaperPath!),
    ]);
    // The import must keep the pixels exactly, so no tolerance is allowed here.
    assert.equal(difference(imported.pixels, original.pixels), 0);

    // Takes two at the same moment, which must not end up in the same file.
    const pair = await Promise.all([take({ mode: 'full-screen' }), take({ mode: 'full-screen' })]);
    const files = readdirSync(path.dirname(screenPath));
    // Counts the captures so far: two of the full screen, the area, the window, the frozen cut,
    // the one without icons and the pair. If the pair shared a name, there would be seven.
    assert.equal(files.length, 8);
    assert.ok(pair.every((filePath) => files.includes(path.basename(filePath))));
    const recents = JSON.parse(readFileSync(path.join(machine.userData, 'receipts.json'), 'utf8'));
    assert.equal(recents.length, 8);

    const captureFolder = path.join(machine.home, 'Pictures', 'Screenshots');
    // Changes the folder after the files were counted, so the ninth capture lands elsewhere.
    await dock.request('updateAppPreferences', { captureFolder, copyCapturesToClipboard: true });
    const placed = await take({ mode: 'area', rect });
    assert.equal(path.dirname(placed), captureFolder);
    // The copy may arrive after the capture was answered, so this waits until the clipboard holds
    // the file's exact bytes.
    await desktop.until('the copy', () => desktop.state.clipboard.image === readFileSync(placed, 'base64'));
    // Turns copying off again, so that the clipboard check in `goOnFromCard` depends on the card's
    // own copy request.
    await dock.request('updateAppPreferences', { copyCapturesToClipboard: false });

    await dock.request('playRecordingSound');
    // Eight captures before the folder change and one after it give nine shutter sounds. This must
    // run before `goOnFromCard`, which takes more.
    await hearSounds(machine, { 'lumarek-shutter-v11.wav': 9, 'lumarek-record-countdown-v3.wav': 1 });

    await goOnFromCard(machine, take);
  },
  { withWindows: true },
);

/** Waits until exactly these sound files have been played, each the given number of times. */
async function hearSounds(machine: Machine, timesOf: Record<string, number>): Promise<void> {
  const folder = path.join(machine.userData, 'sounds');
  // Repeats each path as often as it is expected: counts of 9 and 1 give a list of ten paths.
  const expected = Object.entries(timesOf).flatMap(([name, times]) => Array(times).fill(path.join(folder, name)));
  const played = await until('the sounds', () => {
    const lines = readFileSync(path.join(machine.system, 'played-sounds.txt'), 'utf8').trim().split('\n');
    // Also stops waiting when there are too many sounds, which the comparison below then rejects.
    return lines.length >= expected.length ? lines : undefined;
  });
  // Sorts both lists, because the order of playing doesn't matter here.
  assert.deepEqual(played.sort(), expected.sort());
  for (const file of new Set(played)) {
    // Decodes the file to raw 16-bit samples. A single byte other than zero is enough to count as
    // sound.
    const samples = runOnScreen(machine, 'ffmpeg', '-v', 'error', '-i', file, '-f', 's16le', '-');
    assert.ok(samples.some(Boolean), `${file} is silent.`);
  }
}

/**
 * Copies, drags and deletes, and edits a screenshot from its card, each time with a new capture.
 */
async function goOnFromCard(machine: Machine, take: (options: CaptureTakeOptions) => Promise<string>): Promise<void> {
  const lumarek = machine.launches[0]!;
  const { desktop } = lumarek;
  const card = await lumarek.window('/capture-preview');
  const showNew = async () => {
    const filePath = await take({ mode: 'full-screen' });
    await card.waitUntilShown();
    // The card's requests need the token along with the path, and the page carries it in the
    // address of its image.
    const address = String(await card.evaluate('document.querySelector("img").src'));
    return { path: filePath, token: Number(new URL(address).searchParams.get('token')) };
  };
  const untilHidden = () => desktop.until('the card to go', () => !card.record.isShown);

  const copied = await showNew();
  assert.deepEqual(await card.request('capturePreviewCopy', copied), { ok: true });
  assert.ok(readFileSync(copied.path).equals(Buffer.from(desktop.state.clipboard.image ?? '', 'base64')));
  // Without this wait, `waitUntilShown` in the next `showNew` could be satisfied by the old card.
  await untilHidden();

  const dragged = await showNew();
  await card.request('capturePreviewStartDrag', dragged);
  await desktop.until('the file to be dragged', () => desktop.state.fileDrag?.paths[0] === dragged.path);
  await desktop.call('endFileDrag', { x: 300, y: 300 });
  assert.deepEqual(await card.request('capturePreviewDelete', dragged), { ok: true });
  // Checked without waiting, so the file must be gone by the time the deletion is answered.
  assert.equal(existsSync(dragged.path), false);
  await untilHidden();

  assert.deepEqual(await card.request('capturePreviewEdit', await showNew()), { ok: true });
  const editor = await lumarek.window('/capture-editor');
  await editor.waitUntilShown();
  await until('the editor to show the screenshot', async () => {
    // The image may not exist yet, and its natural width is 0 until it has loaded, so both cases
    // keep waiting.
    const width = await editor.evaluate(`document.querySelector('img[alt="Screenshot"]')?.naturalWidth`);
    return width === SCREEN.width || undefined;
  });
  machine.keep('editor.png', await lumarek.picture());
}
