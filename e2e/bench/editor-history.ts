/*
 * Checks that the editor's undo history doesn't keep a copy of large pictures for each step. Three
 * noise pictures are added once and then moved again and again, each move recorded as a step of
 * its own. The page's memory is read after 10, 50 and 200 moves in the same editor, and the later
 * readings are divided by the earlier ones.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { report } from '../support/bench';
import { EDITOR_ROOT } from '../support/editor-handle';
import { makeRecording } from '../support/editor-projects';
import { Machine } from '../support/machine';
import { openEditor } from '../support/open-editor';

/**
 * Pause after the last edit, so that memory used for writing a checkpoint isn't counted.
 */
const CHECKPOINT_WRITTEN_MS = 5000;

/** Adds PNG pictures of random noise, which can't be compressed: 10 MB each, stored like imported ones. */
const ADD_PICTURES = `async ({ editor }) => {
  const imageOverlays = [0, 1, 2].map((index) => {
    const image = new ImageData(1750, 1750);
    for (let at = 0; at < image.data.length; at++) image.data[at] = at % 4 === 3 ? 255 : Math.random() * 256;
    const canvas = Object.assign(document.createElement('canvas'), { width: image.width, height: image.height });
    canvas.getContext('2d').putImageData(image, 0, 0);
    const box = { x: index * 0.3, y: 0.1, width: 0.2, height: 0.3 };
    return { id: 'picture-' + index, src: canvas.toDataURL(), startTime: 0, endTime: 4, ...box };
  });
  editor.edit((project) => ({ ...project, imageOverlays }), { history: 'immediate' });
}`;

/**
 * Changes only the position, so the long src strings can be shared between the old and the new
 * project. Waiting for a frame after each step lets the page draw it.
 */
const MOVE_PICTURES = `async ({ editor, session }, count) => {
  for (let step = 0; step < count; step++) {
    const move = (overlay) => ({ ...overlay, y: Math.random() / 2 });
    editor.edit((project) => ({ ...project, imageOverlays: project.imageOverlays.map(move) }));
    session.history.recordPendingStep();
    await new Promise(requestAnimationFrame);
  }
}`;

const machine = await Machine.open('bench-editor-history');
const lumarek = await machine.start();
const editor = await openEditor(lumarek, await makeRecording(machine, 4));
const inspect = (command: string) => lumarek.desktop.call('inspectWindow', editor.id, command);

/**
 * Returns the memory that the editor uses after this many edits, including buffers, which V8 stores outside its heap.
 */
async function heapBytesAfter(editCount: number): Promise<number> {
  // Goes in batches of 10, so the count must be a multiple of 10: 45 would make 50 edits.
  for (let done = 0; done < editCount; done += 10) await editor.evaluate(`(${MOVE_PICTURES})(${EDITOR_ROOT}, 10)`);
  await wait(CHECKPOINT_WRITTEN_MS);
  // A second pass frees what became unreachable only through the first.
  for (let pass = 0; pass < 2; pass++) await inspect('HeapProfiler.collectGarbage');
  // Both readings belong together: the used heap alone would miss pictures held in buffers.
  const usage = (await inspect('Runtime.getHeapUsage')) as { usedSize: number; backingStorageSize: number };
  return usage.usedSize + usage.backingStorageSize;
}

await editor.evaluate(`(${ADD_PICTURES})(${EDITOR_ROOT})`);
/**
 * The counts add up, because the same editor goes on: 10, then 10 + 40 = 50, then 50 + 150 = 200.
 * The order of these calls therefore matters.
 */
const afterOne = await heapBytesAfter(10);
const afterFifty = await heapBytesAfter(40);
const afterTwoHundred = await heapBytesAfter(150);
await machine.close();
report([
  {
    name: 'heap after 200 edits with three 10 MB images, to that after 50',
    ratio: afterTwoHundred / afterFifty,
    limit: 1.1,
  },
  // The history is full after 50 edits, so a larger ratio would mean that its entries copy the pictures.
  { name: 'heap after 50 edits, to that after 10', ratio: afterFifty / afterOne, limit: 1.1 },
]);
