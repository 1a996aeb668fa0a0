/*
 * Tests capture, colour picking, input and live pictures against real programs on an X screen
 * opened for this run. The hooks open the screen, paint it and start one sample application on it,
 * and the tests share both. The first two tests run code in that application through sample.run
 * and in its pages through inPage, while the last two drive the screen from the test process.
 * Order matters: the first two expect the colour painted at the start, and the last test paints
 * over it.
 */
import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { exitOf, startProgram } from '../../../start-program';
import { type CapturedScreen, openCapturedScreen } from '../../captured-screen/captured-screen';
import { screenInput } from '../../captured-screen/screen-input';
import { watchScreen } from '../../captured-screen/screen-pictures';
import { endSamples, type SampleApplication, startSample } from '../../testing/sample-application';

let screen: CapturedScreen;
let sample: SampleApplication;

/**
 * Paints the X screen until it has this colour. Its wallpaper appears a moment after it opens and would cover an
 * earlier colour.
 */
async function paintScreen(color: string): Promise<void> {
  const env = { ...process.env, DISPLAY: screen.display };
  const grab = ['-v', 'error', '-f', 'x11grab', '-video_size', '1x1', '-i', screen.display, '-frames:v', '1'];
  const isPainted = () => {
    // Grabs one pixel as three raw bytes, so 20 40 60 in hex becomes "#204060". The colour passed
    // in must therefore be six lower-case digits, or the comparison never holds.
    const { stdout } = spawnSync('ffmpeg', [...grab, '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-']);
    return `#${stdout.toString('hex')}` === color;
  };
  // Counts successful checks, not attempts: a painting that was covered adds 0 and is repeated
  // until three checks have found the colour.
  for (let paintings = 0; paintings < 3; paintings += isPainted() ? 1 : 0) {
    spawnSync('hsetroot', ['-solid', color], { env });
    await delay(100);
  }
}

beforeAll(async () => {
  // The screen comes first because both the painting and the application need its display name.
  screen = await openCapturedScreen({ width: 1000, height: 600 });
  const environment = { DISPLAY: screen.display };
  await paintScreen('#204060');
  sample = await startSample({ runtimeOptions: ['--display=1000x600'], environment });
});
afterAll(async () => {
  // The application ends before the screen that it runs on is closed.
  await endSamples();
  await screen.close();
});

test('a page gets a display as a video stream, which ends with its track', async () => {
  const result = await sample.run(async ({ electron: { desktopCapturer }, openWindow, inPage }) => {
    const window = await openWindow({ show: false });
    const [source] = await desktopCapturer.getSources({ types: ['screen'], thumbnailSize: { width: 16, height: 16 } });
    const frame = await inPage(
      window,
      async (chromeMediaSourceId) => {
        // A width limit of 500 halves the 1000x600 display, which gives the 500x300 expected
        // below.
        const mandatory = { chromeMediaSource: 'desktop', chromeMediaSourceId, maxFrameRate: 30, maxWidth: 500 };
        const constraints = { audio: false, video: { mandatory } } as unknown as MediaStreamConstraints;
        const stream = await navigator.mediaDevices.getUserMedia(constraints);
        const { width, height } = stream.getVideoTracks()[0]!.getSettings();
        const video = Object.assign(document.createElement('video'), { srcObject: stream, muted: true });
        await video.play();
        const context = new OffscreenCanvas(1, 1).getContext('2d')!;
        // Shifts the video so that its pixel at 100,100 lands on the canvas's single pixel.
        context.drawImage(video, -100, -100);
        const pixel = [...context.getImageData(0, 0, 1, 1).data];
        for (const track of stream.getTracks()) track.stop();
        // No display has the id 9, so the request must fail with the message from findSource.
        const wrong = { video: { mandatory: { ...mandatory, chromeMediaSourceId: 'screen:9:0' } } };
        const refusal = await navigator.mediaDevices
          .getUserMedia(wrong as unknown as MediaStreamConstraints)
          .catch(({ message }: Error) => message);
        return { size: [video.videoWidth, video.videoHeight], settings: [width, height], pixel, refusal };
      },
      source!.id,
    );
    window.destroy();
    return { ...frame, displayId: source!.display_id, thumbnail: source!.thumbnail.getSize() };
  });
  expect(result).toMatchObject({
    size: [500, 300],
    settings: [500, 300],
    displayId: '1',
    thumbnail: { width: 16, height: 10 },
  });
  expect(result.refusal).toBe('There is nothing to capture under the id "screen:9:0".');
  // Compares red, green and blue with a tolerance of 6, because the JPEG pictures of the stream
  // don't keep colours exactly.
  for (const [index, value] of [0x20, 0x40, 0x60].entries()) {
    expect(Math.abs(result.pixel[index]! - value)).toBeLessThanOrEqual(6);
  }
});

test('the eyedropper sees windows over the captured screen, and the press reaches nobody', async () => {
  const result = await sample.run(async ({ desktop, openWindow, inPage }) => {
    const window = await openWindow({ x: 0, y: 0, width: 200, height: 200 });
    await inPage(window, () => {
      document.body.style.background = '#ff8000';
      addEventListener('mousedown', () => {
        document.title = 'pressed';
      });
    });
    const pick = async (act: () => Promise<unknown>) => {
      // This promise is not awaited yet, because it settles only after act has pressed or typed
      // something.
      const color = inPage(window, () => {
        const Picker = (globalThis as unknown as { EyeDropper: new () => { open(): Promise<{ sRGBHex: string }> } })
          .EyeDropper;
        return new Picker().open().then(
          ({ sRGBHex }) => sRGBHex,
          ({ name }: Error) => name,
        );
      });
      // Input sent before picking has begun would go to the window as an ordinary press, so this
      // waits for the picker.
      while (!desktop.isPicking) await new Promise((resolve) => setTimeout(resolve, 5));
      await act();
      return color;
    };
    // The window covers x from 0 to 199, so a press at 100 picks its orange and one at 700 picks
    // the painted screen behind it.
    const press = (x: number) => async () => {
      await desktop.sendPointer({ type: 'down', x, y: 100, button: 'left', buttons: 1 });
      await desktop.sendPointer({ type: 'up', x, y: 100, button: 'left' });
    };
    const colors = [
      await pick(press(100)),
      await pick(press(700)),
      await pick(() => desktop.sendKey({ type: 'down', key: 'Escape', code: 'Escape' })),
    ];
    const title = await inPage(window, () => document.title);
    window.destroy();
    return { colors, title };
  });
  // The title is still 'Sample' because the page's mousedown listener never ran, although one
  // press was over its window.
  expect(result).toEqual({ colors: ['#ff8000', '#204060', 'AbortError'], title: 'Sample' });
});

test('a person moves the windows of the captured screen, and types any character into them', async () => {
  // The UTF-8 locale lets the terminal take characters outside ASCII, such as "ö" and "€".
  const env = { ...process.env, DISPLAY: screen.display, LC_CTYPE: 'C.UTF-8' };
  const folder = mkdtempSync(path.join(os.tmpdir(), 'typed-'));
  const typed = path.join(folder, 'typed.txt');
  const terminal = startProgram(
    'xterm',
    ['-title', 'Typed', '-geometry', '40x5+100+100', '-e', `read l; echo $l > ${typed}`],
    { env },
  );
  // With --sync, xdotool waits until a matching window is visible, so the first call of place
  // needs no polling.
  const find = ['search', '--sync', '--onlyvisible', '--name', '^Typed$', 'getwindowgeometry', '--shell'];
  const place = () => {
    const geometry = String(spawnSync('xdotool', find, { env }).stdout);
    return { x: Number(/X=(\d+)/.exec(geometry)![1]), y: Number(/Y=(\d+)/.exec(geometry)![1]) };
  };
  const input = screenInput(screen);
  const before = place();
  input.pointer({ type: 'down', x: 200, y: 110 });
  // Moves the pointer until the window follows, because the window manager starts the drag only after the first move.
  let step = 0;
  const dragOn = () => {
    // Gives each move a new position, so that a repeated attempt is a real movement.
    step += 1;
    input.pointer({ type: 'move', x: 210 + step, y: 120 });
    return place();
  };
  await expect.poll(dragOn).not.toEqual(before);
  input.pointer({ type: 'up', x: 250, y: 160 });
  // The pointer went from 200,110 to 250,160, so the window must have moved by 50 both ways,
  // whatever the steps between.
  await expect.poll(place).toEqual({ x: before.x + 50, y: before.y + 50 });

  for (const key of ['a', 'ö', '€', 'b', 'Enter']) input.key({ type: 'down', key, code: '' });
  // The file is complete only once the shell has ended, so it is read after that.
  await exitOf(terminal);
  expect(readFileSync(typed, 'utf8')).toBe('aö€b\n');
  input.close();
  rmSync(folder, { recursive: true });
});

test('the live picture shows a change within a few frames', async () => {
  let pictures = 0;
  const stop = watchScreen(screen, () => {
    pictures += 1;
  });
  // Waits for the first picture, so that starting the grabber doesn't count towards the delays.
  await expect.poll(() => pictures).toBeGreaterThan(0);
  const delaysMs: number[] = [];
  for (const color of ['#102030', '#f0e0d0', '#306090', '#f06020', '#20c060']) {
    // Leaves time for pictures of the previous colour to arrive before they are counted, since a
    // late one would look like a very fast response.
    await delay(600);
    const before = pictures;
    spawnSync('xsetroot', ['-display', screen.display, '-solid', color]);
    // The clock starts after xsetroot has ended, which leaves the program's own running time out
    // of the delay.
    const paintedMs = performance.now();
    await expect.poll(() => pictures, { interval: 5 }).toBeGreaterThan(before);
    delaysMs.push(performance.now() - paintedMs);
  }
  stop();
  // Checks only the fastest frame for a delay, because others may be slow on a busy machine.
  expect(Math.min(...delaysMs)).toBeLessThan(150);
});
