import { execFile } from 'node:child_process';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { promisify } from 'node:util';
import { Transformer } from '@napi-rs/image';
import { build } from 'plist';
import { expect, onTestFinished, test } from 'vitest';
import type { DesktopWindow } from '../desktop/desktop-records';
import { Desktop, type WindowContent } from '../desktop/desktop-state';
import { serveDesktopPage } from '../desktop/page/serve-desktop-page';
import { playVideo } from '../video';
import { writeSetting } from './settings';
import { ToolBench, until } from './testing/tool-bench';

const SIZE = { width: 800, height: 500 };
const bench = new ToolBench(SIZE);
const execute = promisify(execFile);
const WINDOW = { x: 300, y: 100, width: 200, height: 100 };

/** Runs a shell script that finds the system tools by their usual names, like launch agents do. */
const shell = async (script: string, ...args: string[]) =>
  (await execute('/bin/sh', ['-c', script, 'sh', ...args], { env: bench.environment })).stdout;

/** The colour at the centre of the first desktop icon's place. */
const iconColour = async () => (await bench.capture('-R', '700,40,90,60')).at(38, 34);

test('settings are written, read and converted to JSON', async () => {
  const shortcuts = 'defaults export com.apple.symbolichotkeys - | plutil -convert json -o - -';
  // A domain that was never written has no file and must export as an empty record, not fail.
  expect(JSON.parse(await shell(shortcuts))).toEqual({});
  const AppleSymbolicHotKeys = { 28: { enabled: false, value: { type: 'standard' } }, 30: { enabled: true } };
  // Writes past the tool, so that nested records and booleans are tested on the reading side
  // alone.
  writeSetting(bench.systemFolder, 'com.apple.symbolichotkeys', 'AppleSymbolicHotKeys', AppleSymbolicHotKeys);
  expect(JSON.parse(await shell(shortcuts))).toEqual({ AppleSymbolicHotKeys });

  await bench.run('defaults', 'write', 'com.apple.finder', 'CreateDesktop', 'false');
  expect(await bench.run('defaults', 'read', 'com.apple.finder', 'CreateDesktop')).toBe('false\n');
  // The domain becomes part of a file name, so a slash must be refused, or the tool could write
  // outside the settings folder.
  await expect(bench.run('defaults', 'write', '../outside', 'Key', 'value')).rejects.toThrow('no domain');
  await bench.run('defaults', 'write', 'com.apple.finder', 'CreateDesktop', 'true');
});

test('the desktop icons follow the settings once the Finder starts again', async () => {
  // Sets the starting value itself, so that the test doesn't depend on the one before.
  await bench.run('defaults', 'write', 'com.apple.finder', 'CreateDesktop', 'true');
  await bench.run('killall', 'Finder');
  const shown = await iconColour();
  await bench.run('defaults', 'write', 'com.apple.finder', 'CreateDesktop', 'false');
  // The setting alone changes nothing on the screen; the icons are painted anew only when the
  // Finder starts.
  expect(await iconColour()).toBe(shown);
  await bench.run('killall', 'Finder');
  expect(await iconColour()).not.toBe(shown);

  // The space and the "&" in the name test the quoting in the shell script and the escaping in the
  // property list.
  const [flag, agent] = ['flag', 'agent & co.plist'].map((name) => path.join(bench.folder, name)) as [string, string];
  const script = 'defaults write com.apple.finder CreateDesktop true; killall Finder; rm -f -- "$1" "$2"';
  writeFileSync(flag, '1');
  // With "sh -c", the argument after the script becomes $0. The word "restore" fills that place,
  // so that $1 is the flag and $2 the agent's own file.
  writeFileSync(agent, build({ RunAtLoad: true, ProgramArguments: ['/bin/sh', '-c', script, 'restore', flag, agent] }));
  await bench.run('launchctl', 'load', agent);
  // This check follows without waiting, so "launchctl load" must return only once the agent's
  // script is done.
  expect(await iconColour()).toBe(shown);
  expect([flag, agent].filter(existsSync)).toEqual([]);

  // Node.js is running at this moment, yet the tool must find no match, because it may not end
  // real processes.
  await expect(bench.run('killall', 'node')).rejects.toThrow('No matching processes');
});

test('a sound lasts as long as it is heard, and an attribute stays on its file', async () => {
  const sound = path.join(bench.folder, 'tick.wav');
  await execute('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'sine=duration=0.7', sound]);
  const start = performance.now();
  await bench.run('afplay', sound);
  // The limit lies below the 700 ms of the sound to leave room for inexact timing, but far above
  // an immediate return.
  expect(performance.now() - start).toBeGreaterThan(500);
  const played = readFileSync(path.join(bench.systemFolder, 'played-sounds.txt'), 'utf8').split('\n');
  // The path must be recorded exactly once. The filter ignores sounds that other runs on this
  // bench may have added.
  expect(played.filter((file) => file === sound)).toEqual([sound]);
  await expect(bench.run('afplay', '/no/such.wav')).rejects.toThrow('No such file');

  await bench.run('xattr', '-wx', 'com.apple.metadata:kMDItemIsScreenCapture', '62706c69', sound);
  // Reads the attribute with another program, which shows that the bytes were stored and not their
  // hexadecimal text.
  const attributes = await execute('getfattr', ['-d', '-e', 'hex', '--absolute-names', sound]);
  expect(attributes.stdout).toContain('com.apple.metadata:kMDItemIsScreenCapture=0x62706c69');
  await expect(bench.run('xattr', '-wx', 'name', 'no hex', sound)).rejects.toThrow('not hexadecimal');
});

test('text on the screen is recognised where it stands', async () => {
  await bench.paint('#ffffff');
  await bench.showText('Invoice 2048\n\n\nTotal due tomorrow');
  const file = path.join(bench.folder, 'text.png');
  let regions: { text: string; bounds: { x: number; y: number }; line: number }[] = [];
  // Gives undefined for text that isn't recognised yet, in spite of its type. The wait below
  // relies on that.
  const find = (text: string) => regions.find((region) => region.text === text)!;
  // The window may not be painted at the first capture, so capture and recognition repeat until
  // the last word appears.
  await until('the text to be painted', async () => {
    await bench.run('screencapture', '-x', '-t', 'png', file);
    regions = JSON.parse(await bench.run('lumarek-ocr-helper', file));
    return find('tomorrow');
  });
  expect(find('Total').line).toBe(find('tomorrow').line);
  expect(find('Total').line).not.toBe(find('Invoice').line);
  expect(find('Total').bounds.y).toBeGreaterThan(find('Invoice').bounds.y);
  expect(find('tomorrow').bounds.x).toBeGreaterThan(find('due').bounds.x);
  await expect(bench.run('lumarek-ocr-helper', '/no/such.png')).rejects.toThrow();
});

test('the wallpaper is given as PNG, and its absence as an answer', async () => {
  const file = path.join(bench.folder, 'wallpaper.png');
  expect(JSON.parse(await bench.run('lumarek-desktop-wallpaper', file))).toEqual({ path: file });
  // A PNG file starts with one byte that is no text, followed by these three letters.
  expect(readFileSync(file).toString('latin1', 1, 4)).toBe('PNG');
  // The failure comes as JSON on the standard output with a successful exit, so this call resolves
  // where other tools reject.
  const unwritable = await bench.run('lumarek-desktop-wallpaper', '/no/such/folder/wallpaper.png');
  expect(JSON.parse(unwritable)).toEqual({ error: expect.stringContaining('/no/such/folder') });
});

/** A desktop with this screen and one window of the application, which is partly green and partly transparent. */
async function openDesktop(): Promise<Desktop> {
  const desktop = new Desktop();
  const page = await serveDesktopPage(desktop, {
    port: 0,
    token: 'tools',
    screen: { display: bench.environment.DISPLAY!, ...SIZE, pixelsPerPoint: 2 },
  });
  onTestFinished(() => page.close());
  const pixels = Buffer.alloc(100 * 50 * 4);
  // Fills the first half of the bytes, which are the upper 25 of 50 rows, with opaque green. The
  // other rows stay at zero and are transparent.
  for (let at = 0; at < pixels.length / 2; at += 4) pixels.set([0, 200, 0, 255], at);
  const takePicture = async () => Transformer.fromRgbaPixels(pixels, 100, 50).pngSync();
  // Holds just the fields that these tests need, hence the casts below.
  const window = { id: 3, isShown: true, isProtected: false, opacity: 1, level: 0, bounds: WINDOW };
  desktop.addWindow(window as DesktopWindow, { takePicture } as Partial<WindowContent> as WindowContent);
  bench.change({ desktopAddress: page.address, hasCapturedWindows: true });
  // Without this, later captures would ask a closed page for windows.
  onTestFinished(() => bench.change({ desktopAddress: null, hasCapturedWindows: false }));
  return desktop;
}

test('captures show the application’s own windows, but no protected one', async () => {
  await bench.paint('#c00000');
  const desktop = await openDesktop();
  const { x, y } = WINDOW;
  // The area begins 10 points left of and above the window, at one pixel a point. Pixel (2, 2) is
  // outside the window, (20, 12) is 2 rows into its green half, and (20, 80) is 70 rows down in
  // the transparent half, where the red background shows through.
  const picture = await bench.capture('-R', [x - 10, y - 10, 40, 100].join());
  expect([picture.at(2, 2), picture.at(20, 12), picture.at(20, 80)]).toEqual(['#c00000', '#00c800', '#c00000']);

  const outputPath = path.join(bench.folder, 'sck-1.mp4');
  const config = { type: 'display', displayId: 1, cropRect: WINDOW, fps: 30, resolution: '720p', outputPath };
  const recorder = bench.start('lumarek-sck-recorder', JSON.stringify(config));
  // Gives null while the video can't be read yet, which differs from false for a readable video
  // without the green window.
  const showsWindow = async () => {
    const video = await playVideo(outputPath).catch(() => null);
    return video && video.frames.at(-1)!.green > 80;
  };
  await until('a video with the window', showsWindow);
  desktop.changeWindow(3, { isProtected: true });
  // Compares with false, so that an unreadable video isn't taken for one in which the window is
  // gone.
  await until('a video without it', async () => (await showsWindow()) === false);
  recorder.stdin!.end('stop\n');
  // The file is checked once more after the recorder has ended, when nothing more is written to
  // it.
  await new Promise((resolve) => recorder.once('exit', resolve));
  expect((await playVideo(outputPath)).frames.at(-1)!.green).toBeLessThan(10);
  // Relies on the order of the fields in WINDOW: x, y, width, height. The same pixel was green
  // before the window became protected.
  expect((await bench.capture('-R', Object.values(WINDOW).join())).at(20, 12)).toBe('#c00000');
});

test('files are copied and clicks are made on the desktop of the application', async () => {
  const desktop = await openDesktop();
  // Quotes and spaces would break a path pasted into the script; here it travels as an argument.
  const file = path.join(bench.folder, 'a "quoted" file.txt');
  writeFileSync(file, '');
  const script = 'on run argv\n  set the clipboard to POSIX file (item 1 of argv)\nend run';
  await bench.run('osascript', '-e', script, '--', file);
  expect(desktop.state.clipboard).toEqual({ files: [file] });
  await expect(bench.run('osascript', '-e', script, '--', '/no/such')).rejects.toThrow('wasn’t found');
  // The tool accepts known scripts only and must not run others.
  await expect(bench.run('osascript', '-e', 'do shell script "true"', '--', file)).rejects.toThrow('not known');

  const buttons = bench.start('lumarek-mouse-button-tracker');
  let pressed = '';
  buttons.stdout!.on('data', (text) => {
    pressed += text;
  });
  desktop.change('pointer', { x: 150, y: 100 });
  const input = bench.start('lumarek-input-event-helper');
  // The tracker may not be listening yet when the first click arrives, so clicks repeat until it
  // reports one.
  await until('a click on the screen', () => {
    input.stdin!.write('{"type":"scroll","deltaX":0,"deltaY":120}\n{"type":"click"}\n');
    return pressed.includes('"left"');
  });
  // The page has two pixels a point, so the pointer at (150, 100) stands at pixel (300, 200).
  expect(await bench.pointer('getmouselocation')).toMatch(/^x:300 y:200 /);
  input.stdin!.write('{"type":"stop"}\n');
  await new Promise((resolve) => input.once('exit', resolve));
});
