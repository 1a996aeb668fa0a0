/*
 * Runs the screenshot tool on a shared test bench and checks the size and colours of the pictures
 * that come back. Tests first paint the screen or open coloured windows, then capture, since the
 * expected pixels depend on what stands there. Areas are given in points and pictures are measured
 * in pixels. State that a test changes on the bench lasts into the next one.
 */
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { ToolBench } from './testing/tool-bench';

/** Two displays side by side, the left one at negative coordinates, on a screen with two pixels a point. */
const bench = new ToolBench(
  { width: 1200, height: 400 },
  {
    displays: [
      { id: 1, bounds: { x: 0, y: 0, width: 300, height: 200 }, scaleFactor: 2 },
      { id: 2, bounds: { x: -300, y: 0, width: 300, height: 200 }, scaleFactor: 1 },
    ],
  },
);

test('pictures have the pixels of the display that they are of', async () => {
  await bench.paint('#204060');
  const window = await bench.openWindow('Marker', '#ff8000', '10x5+800+100');
  const [left, top] = [window.x, window.y];
  // Pixel 800 of the X screen is point 800 / 2 - 300 = 100, so the window stands on the display
  // with two pixels a point.
  expect(left).toBeGreaterThan(0);

  // The display's scale sets the size: 50.5 points give 101 pixels on the first display, but 300
  // stay 300 on the second. The last area reaches past the display's edge and still keeps its full
  // size.
  const cases: [args: string[], size: string][] = [
    [[], '600x400'],
    [['-R', '0,0,2,2'], '4x4'],
    [['-R', '10.25,20.5,100,50.5'], '200x101'],
    [['-R', '-300,0,300,200'], '300x200'],
    [['-R', '250,150,100,100'], '200x200'],
  ];
  for (const [args, size] of cases) expect([args, (await bench.capture(...args)).size]).toEqual([args, size]);

  const middle = [left + window.width / 2, top + window.height / 2] as const;
  const around = await bench.capture('-R', [middle[0] - 10, middle[1] - 10, 20, 20].join());
  expect(around.at(20, 20)).toBe('#ff8000');
  const whole = await bench.capture();
  expect(whole.at(middle[0] * 2, middle[1] * 2)).toBe('#ff8000');
  expect(whole.at(4, 396)).toBe('#204060');
});

test('a window is taken whole and alone, also where another covers it', async () => {
  const lower = await bench.openWindow('Lower', '#00c040', '20x8+700+50');
  await bench.openWindow('Upper', '#c00040', '20x8+720+70');
  const picture = await bench.capture('-o', '-l', String(lower.id));
  const [width, height] = [lower.width * 2, lower.height * 2];
  expect(picture.size).toBe(`${width}x${height}`);
  // The upper window is shifted by 20 pixels both ways, so it covers this corner on the screen.
  expect(picture.at(width - 20, height - 20)).toBe('#00c040');
  expect(picture.at(width / 2, height - 60)).toBe('#00c040');
});

test('what can’t be taken fails and says why', async () => {
  await expect(bench.capture('-l', '12345')).rejects.toThrow('could not create image from window 12345');
  await expect(bench.capture('-R', '5000,0,10,10')).rejects.toThrow('could not create image from display');
  await expect(bench.capture('-R', '1,2,3')).rejects.toThrow('"1,2,3" is no region');
  bench.change({ canCaptureScreen: false });
  await expect(bench.capture('-R', '0,0,2,2')).rejects.toThrow('could not create image from display');
  expect(await bench.run('lumarek-screen-permission-helper')).toBe('denied\n');
  // Later captures on the shared bench need the permission again.
  bench.change({ canCaptureScreen: true });
  expect(await bench.run('lumarek-screen-permission-helper')).toBe('granted\n');
});

test('a capture that is called off writes nothing afterwards', async () => {
  const file = path.join(bench.folder, 'called-off.png');
  const capture = bench.start('screencapture', '-x', '-t', 'png', file);
  capture.kill('SIGTERM');
  await once(capture, 'exit');
  // Leaves time for a process that outlived the tool to write the file.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(existsSync(file)).toBe(false);
});
