/*
 * Measures the page work that one pointer movement causes while layers are dragged in a large
 * screenshot. The screenshot holds fifty layers, ten in each of five rows, and the same page is
 * used for all drags. dragMs reads the work counter before and after each movement and returns a
 * high percentile, which the report divides by the length of a frame. Each drag changes the
 * document that the next one starts from, so it ends by waiting for the manifest to be saved.
 */
import { statSync } from 'node:fs';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { report } from '../support/bench';
import { openLargeScreenshot, readPhoto } from '../support/large-screenshot';
import { Machine } from '../support/machine';
import { followPageWork, NEXT_FRAMES } from '../support/page-work';
import type { Place } from '../support/screenshot-editor';

const FRAME_MS = 1000 / 60;
const MOVES = 60;

/** Positions for fifty layers, with a row for each kind of layer. */
const cell = (row: number, column: number) => ({
  x: 0.05 + 0.09 * column,
  y: 0.08 + 0.17 * row,
  width: 0.06,
  height: 0.1,
});
/**
 * Adds half of the cell's width and height. For row 2 and column 5 the cell starts at 0.5 and
 * 0.42, so the middle is 0.53 and 0.47.
 */
const middleOf = (row: number, column: number): Place => [cell(row, column).x + 0.03, cell(row, column).y + 0.05];
/**
 * The ids combine row and column, such as "0-0" for the first shape, which the mutation observer
 * below looks up by that id.
 */
const tenOf = (row: number, describe: (box: ReturnType<typeof cell>, column: number) => object) =>
  Array.from({ length: 10 }, (_, column) => ({ id: `${row}-${column}`, ...describe(cell(row, column), column) }));

const machine = await Machine.open('bench-screenshot-editor-gestures', { displays: ['1728x1080@2'] });
const src = `data:image/png;base64,${(await readPhoto().resize(600, 560).png().toBuffer()).toString('base64')}`;
const kinds = ['rectangle', 'circle', 'arrow', 'line', 'numbered'];
const { lumarek, editor, manifestPath } = await openLargeScreenshot(machine, {
  settings: { video: { padding: 200, shadow: { enabled: true } }, background: { wallpaperId: 'custom-1' } },
  shapeOverlays: tenOf(0, (box, column) => ({ ...box, kind: kinds[column % kinds.length], color: '#FF0000' })),
  textOverlays: tenOf(1, ({ x, y }) => ({ text: 'Look here', positionX: x + 0.03, positionY: y + 0.05 })),
  blurOverlays: tenOf(2, (box) => ({ ...box, pixelSize: 8 })),
  imageOverlays: tenOf(3, (box) => ({ ...box, src })),
  annotations: tenOf(4, ({ x, y }) => {
    // The 100 points end at x + 0.0594, and the sine keeps them between y and y + 0.1, so the
    // stroke stays inside its cell.
    const points = Array.from({ length: 100 }, (_, at) => ({
      x: x + at * 0.0006,
      y: y + 0.05 * (1 + Math.sin(at / 8)),
      timestamp: at,
    }));
    return { data: { version: 1, strokes: [{ id: 'stroke', color: '#0090FF', points, completedAt: 100 }] } };
  }),
});
const { desktop } = lumarek;
const { window } = editor;
const workMs = await followPageWork(lumarek, window);

/** Drags a layer and returns the 95th percentile of the page's processor time for a movement. */
async function dragMs(from: Place): Promise<number> {
  // Must be read before the drag starts, because the wait at the end looks for a later
  // modification time.
  const savedAtMs = statSync(manifestPath).mtimeMs;
  const [start] = await editor.locate(from);
  // Moves one pixel to the right for each step and one down for every second step, so the last of
  // 60 steps is at 60 and 30 pixels.
  const at = (move: number) => ({ x: start!.x + move, y: start!.y + (move >> 1) });
  await desktop.movePointer(at(0));
  await desktop.call('sendPointer', { ...at(0), type: 'down', button: 'left', buttons: 1, clickCount: 1 });
  // The first reading comes after the button is pressed, so the work of the press isn't counted as
  // part of the first movement.
  const times = [await workMs()];
  for (let move = 1; move <= MOVES; move++) {
    await desktop.call('sendPointer', { ...at(move), type: 'move', buttons: 1 });
    times.push(await workMs());
  }
  await desktop.call('sendPointer', { ...at(MOVES), type: 'up', button: 'left', buttons: 0, clickCount: 1 });
  // Waits for the autosave, which must not overlap the next drag.
  await until('the autosave', () => statSync(manifestPath).mtimeMs > savedAtMs || undefined, 30_000);
  // The slice shifts the list by one, so times[index] is the reading before time. The 61 readings
  // give 60 differences.
  const moves = times.slice(1).map((time, index) => time - times[index]!);
  // Index 57 of the 60 sorted values, which leaves out the two slowest movements.
  return moves.sort((one, other) => one - other)[Math.floor(MOVES * 0.95)]!;
}

// Waits for the mosaics, because the editor has finished opening when they are drawn.
await until(
  'the mosaics',
  async () => !(await window.evaluate(`document.querySelector('[aria-busy="true"]')`)) || undefined,
);

// Makes a first drag that isn't counted, because it still includes work of the opening.
await dragMs(middleOf(1, 6));

// Counts the changes of a shape's path, which the editor redraws whenever the document changes.
await window.evaluate(`
  globalThis.changes = 0;
  new MutationObserver((records) => { changes += records.length; })
    .observe(document.querySelector('svg[data-layer-id="0-0"] path'), { attributeFilter: ['d'] })`);
const shapeMs = await dragMs(middleOf(0, 0));
await window.evaluate(NEXT_FRAMES);
/**
 * Must be read before the next drags, since the observer keeps counting for as long as the page is
 * open.
 */
const changes = Number(await window.evaluate('changes'));
const textMs = await dragMs(middleOf(1, 3));
const blurMs = await dragMs(middleOf(2, 5));
// The image is clicked first, because the next drag starts at its lower right corner and is meant
// to resize it.
await editor.click(middleOf(3, 7));
const resizeMs = await dragMs([cell(3, 7).x + 0.06, cell(3, 7).y + 0.1]);
// Draws a selection around all layers, which lie between 0.05 and 0.92 across and between 0.08 and
// 0.86 down. The drag after it starts on one image of that selection.
await editor.drag([0.01, 0.01], [0.99, 0.99]);
const groupMs = await dragMs(middleOf(3, 2));
machine.keep('dragged.png', await window.picture());
await machine.close();
// Without this check a drag that missed its layer would pass, because 0 changes and very little
// work are both below the limits.
if (changes === 0) throw new Error('The drag has moved nothing.');

const perMove = (what: string, ms: number) => ({
  name: `a move of ${what} among 50 layers, 95 % of them, in frames`,
  ratio: ms / FRAME_MS,
  limit: 1,
});
report([
  perMove('a shape', shapeMs),
  perMove('a text', textMs),
  perMove('a blur', blurMs),
  perMove("an image's corner", resizeMs),
  perMove('all', groupMs),
  { name: 'changes of the document in one drag', ratio: changes, limit: 1 },
]);
