/*
 * Checks where `routeInput` sends the mouse and the keys, with a real `Desktop`, one simulated
 * window and a simulated screen. Both write down what reaches them: `heard` in coordinates of the
 * page, `onScreen` in those of the screen. Drags are sent without waiting between their events,
 * because the router itself must keep later events behind the decision about the press.
 */
import { expect, test, vi } from 'vitest';
import type { DesktopWindow, PointerInput } from '../desktop-records';
import { Desktop, type WindowContent } from '../desktop-state';
import { routeInput } from './input-router';

/**
 * The window covers x from 100 to 300 and y from 100 to 200. The point 150,180 is therefore 50,80
 * in the page, and 10,10 lies outside.
 */
const BOUNDS = { x: 100, y: 100, width: 200, height: 100 };

/** A desktop with one window, whose page has a title bar in its upper half. */
function setUp() {
  const desktop = new Desktop();
  const heard: string[] = [];
  const onScreen: string[] = [];
  const content = {
    pointer: async ({ type, x, y }: PointerInput) => void heard.push(`${type} ${x},${y}`),
    key: async ({ key }: { key: string }) => void heard.push(key),
    focus: () => desktop.changeWindow(1, { isFocused: true }),
    zoom: vi.fn(),
    setBounds: (bounds: typeof BOUNDS) => desktop.changeWindow(1, { bounds }),
    inspect: async (_command: string, params?: object) => {
      // Reads the height of the press, as a fraction of the page, out of the question that the
      // page is asked. At y 110 it is 0.1, which is in the title bar; at y 180 it is 0.8, which is
      // not.
      const y = Number(/, ([\d.]+) \* innerHeight/.exec(JSON.stringify(params))?.[1]);
      return { result: { value: y < 0.5 } };
    },
  };
  const window = { id: 1, bounds: BOUNDS, level: 0, isShown: true, isMinimized: false, takesMouse: true };
  desktop.addWindow(
    { ...window, isFocusable: true, isFocused: true } as DesktopWindow,
    content as unknown as WindowContent,
  );
  // The window loses the focus when the screen is pressed. Without this, the desktop would still
  // have a focused window to take the keys.
  desktop.on('screenPressed', () => desktop.changeWindow(1, { isFocused: false }));
  const input = routeInput(desktop, {
    pointer: ({ type, x, y }) => void onScreen.push(`${type} ${x},${y}`),
    key: ({ key }) => void onScreen.push(key),
    close() {},
  });
  const pointer = (type: PointerInput['type'], x: number, y: number, buttons = 0) =>
    input.pointer({ type, x, y, buttons, button: 'left', clickCount: 1 });
  return { desktop, content, heard, onScreen, input, pointer };
}

test('a drag stays where it began, and the keys follow the press', async () => {
  const { heard, onScreen, input, pointer } = setUp();
  // Sends the events without waiting in between, like a person.
  await Promise.all([pointer('down', 10, 10, 1), pointer('move', 150, 180, 1), pointer('up', 150, 180)]);
  await input.key({ type: 'down', key: 'a', code: 'KeyA' });
  expect(onScreen).toEqual(['down 10,10', 'move 150,180', 'up 150,180', 'a']);
  expect(heard).toEqual([]);

  await Promise.all([pointer('down', 150, 180, 1), pointer('move', 10, 10, 1), pointer('up', 10, 10)]);
  await input.key({ type: 'down', key: 'b', code: 'KeyB' });
  // The window keeps the drag after the mouse has left it, so positions can be negative: 10 - 100
  // = -90.
  expect(heard).toEqual(['down 50,80', 'move -90,-90', 'up -90,-90', 'b']);
  expect(onScreen).toHaveLength(4);
});

test('after a press on the captured screen, shortcuts still work, and a window that takes the focus has the keys', async () => {
  const { desktop, content, heard, onScreen, input, pointer } = setUp();
  desktop.takesShortcut = ({ modifiers }) => modifiers?.alt === true;
  await Promise.all([pointer('down', 10, 10, 1), pointer('up', 10, 10)]);
  expect(await input.key({ type: 'down', key: 'd', code: 'KeyD', modifiers: { alt: true } })).toBe('shortcut');
  content.focus();
  await input.key({ type: 'down', key: 'Enter', code: 'Enter' });
  // The shortcut is in neither list. Enter goes to the window although the last press hit the
  // screen, because the focus decides about keys.
  expect({ heard, onScreen }).toEqual({ heard: ['Enter'], onScreen: ['down 10,10', 'up 10,10'] });
});

test('a title bar moves its window, and the page hears nothing', async () => {
  const { desktop, heard, pointer } = setUp();
  await Promise.all([pointer('down', 150, 110, 1), pointer('move', 170, 140, 1), pointer('up', 170, 140)]);
  // The mouse went from 150,110 to 170,140, so the window moves by 20 and 30 and keeps its size.
  expect(desktop.state.windows[0]?.bounds).toEqual({ ...BOUNDS, x: 120, y: 130 });
  expect(heard).toEqual([]);
});

test('a page that does not answer holds up nothing', async () => {
  const { content, heard, pointer } = setUp();
  // The question about the title bar stays open forever. The press must reach the page all the
  // same, even though y 110 is in the title bar.
  content.inspect = () => new Promise(() => {});
  await pointer('down', 150, 110, 1);
  expect(heard).toEqual(['down 50,10']);
});

test('files that a page gives away are dropped where the person lets go', async () => {
  const { desktop, content, onScreen, pointer } = setUp();
  const dropFiles = vi.fn();
  Object.assign(content, { dropFiles });
  // The drag comes from window 2, but the release at 150,180 is over window 1, which must get the
  // files at its own 50,80.
  desktop.change('fileDrag', { windowId: 2, paths: ['/a.png'], icon: '' });
  await pointer('up', 150, 180);
  expect(dropFiles).toHaveBeenCalledWith(['/a.png'], { x: 50, y: 80 });
  expect([desktop.state.fileDrag, onScreen]).toEqual([null, []]);
});
