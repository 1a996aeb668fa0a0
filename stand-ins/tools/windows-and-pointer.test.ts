/*
 * Tests the helpers that report windows, the Dock, the cursor and mouse buttons, against real
 * windows on one X screen that all tests share. Each test changes the screen or the system state
 * through the bench, then compares what a helper prints. Helpers that keep running are read line
 * by line into a queue, which the tests either take from in order or inspect directly.
 */
import { once } from 'node:events';
import { createInterface } from 'node:readline';
import { expect, test } from 'vitest';
import { ToolBench, until } from './testing/tool-bench';

const bench = new ToolBench({ width: 900, height: 600 });

/** Starts a helper that prints lines. */
function listenTo(name: string, ...args: string[]) {
  const program = bench.start(name, ...args);
  const reports: unknown[] = [];
  createInterface({ input: program.stdout! }).on('line', (line) => reports.push(JSON.parse(line)));
  // Removes the oldest report. A null report counts as nothing to the waiting loop, so it would be
  // swallowed here; tests that expect null look at the queue instead.
  const next = (what: string) => until(what, () => reports.shift());
  return { program, reports, next };
}

test('windows are listed from the front, each with the place of its frame', async () => {
  const back = await bench.openWindow('Back “größer” 📏', '#aa0000', '30x10+100+80');
  const front = await bench.openWindow('Front', '#0000aa', '20x5+300+200');
  const windows = await bench.listWindows('--icons');

  expect(windows.map(({ id }) => id)).toEqual([front.id, back.id]);
  expect(windows[0]).toMatchObject({ name: 'Front', owner: 'XTerm', bundlePath: expect.stringContaining('xterm') });
  expect(windows[0]!.appIcon).toMatch(/^data:image\/png;base64,/);
  const picture = await bench.capture('-R', [front.x, front.y, front.width, front.height].join());
  expect(picture.at(front.width / 2, front.height / 2)).toBe('#0000aa');
  // A point 3 pixels inside the far corner still has the window's colour only if the listed size
  // isn't too large.
  expect(picture.at(front.width - 3, front.height - 3)).toBe('#0000aa');

  await bench.pointer('windowactivate', '--sync', back.id);
  await until('the new order', async () => (await bench.listWindows())[0]!.id === back.id);
});

test('a watched window reports where it moves, that it hides, and its end', async () => {
  const { id, ...window } = await bench.openWindow('Watched', '#00aaaa', '20x5+50+300');
  const { program, reports, next } = listenTo('lumarek-window-bounds-helper', '--watch', String(id));
  const { x, y, width, height } = window;
  expect(await next('the first place')).toEqual({ x, y, width, height });

  await bench.pointer('windowmove', id, 400, 350);
  // Reads on until a report has a new x and the old width, so reports from before the move are
  // passed over.
  await until('the new place', async () => {
    const bounds = (await next('a place')) as typeof window;
    return bounds.x !== x && bounds.width === width;
  });
  await bench.pointer('windowminimize', id);
  // Looks at the last report without removing it, because null stands for the hidden window.
  await until('the minimised window', () => reports.at(-1) === null);
  // The end of its input ends this helper. Listening begins in the same turn, before the exit
  // event can arrive.
  program.stdin!.end();
  await once(program, 'exit');
});

test('the system’s Dock is reported when it hides or shows', async () => {
  const { reports, next } = listenTo('lumarek-window-bounds-helper', '--watch-dock');
  await until('the first report', () => reports.length > 0);
  expect(reports.shift()).toBeNull();
  const systemDock = { x: 400, y: 530, width: 100, height: 62 };
  bench.change({ systemDock });
  // A change that leaves the Dock alone must cause no report. If it did, the Dock would appear a
  // second time before the null in the final comparison.
  bench.change({ recordsSegments: true });
  expect(await next('the Dock')).toEqual(systemDock);
  bench.change({ systemDock: null });
  await until('the end of the Dock', () => reports.length > 0);
  expect(reports).toEqual([null]);
});

test('the cursor reports the shape that a page would name, at once and at each change', async () => {
  await bench.openWindow('Text', '#333333', '20x5+600+60');
  // Puts the pointer in the lower left corner, away from the window, so that the first shape is
  // the plain one.
  await bench.pointer('mousemove', 5, 590);
  const { program, next } = listenTo('lumarek-cursor-type-helper');
  expect(await next('the first shape')).toEqual({ cursorType: 'default' });
  await bench.pointer('mousemove', 660, 120);
  expect(await next('the shape over text')).toEqual({ cursorType: 'text' });
  program.stdin!.write('stop\n');
  await once(program, 'exit');
});

test('mouse buttons are reported whatever window takes them', async () => {
  const { program, next } = listenTo('lumarek-mouse-button-tracker');
  // Presses repeatedly, because the helper prints nothing before it notices the first press.
  const presses = setInterval(() => void bench.pointer('click', 2), 100);
  await next('a press');
  clearInterval(presses);
  // Button 5 is the scroll wheel in X and must not show up among the reports. Control is held only
  // for the right click, so the left click has to report it as released.
  await bench.pointer('mousemove', 450, 10, 'click', 5, 'keydown', 'ctrl', 'click', 3, 'keyup', 'ctrl', 'click', 1);

  const heard: unknown[] = [];
  while (heard.length < 4) {
    const report = (await next('a button')) as { button: string };
    // Skips middle presses and releases still left over from the repeated clicking above.
    if (report.button !== 'middle') heard.push(report);
  }
  expect(heard).toEqual([
    { pressed: true, button: 'right', controlKey: true },
    { pressed: false, button: 'right', controlKey: true },
    { pressed: true, button: 'left', controlKey: false },
    { pressed: false, button: 'left', controlKey: false },
  ]);
  program.stdin!.write('stop\n');
  await once(program, 'exit');
});
