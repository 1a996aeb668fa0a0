/*
 * Times copying a large framed screenshot, and finds the longest task in the page while a slider
 * is dragged. The copies come first, and each is divided by the time for a bare picture of the
 * framed size, measured just before it. After that longestTaskMs drags the padding slider three
 * times: in the document as it was opened, with effects added, and with an uploaded picture as the
 * background. Each state builds on the one before, so the order of the steps decides what the
 * numbers mean.
 */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { median, report } from '../support/bench';
import {
  barePictureMs,
  LARGE_SIZE,
  makeFramedEdits,
  openLargeScreenshot,
  readPhoto,
} from '../support/large-screenshot';
import { Machine } from '../support/machine';
import { NEXT_FRAMES, timeLongestTask } from '../support/page-work';

const FRAME_MS = 1000 / 60;
const STEPS = 30;
const COPIES = 5;
const PADDING = 160;
const button = (name: string) => ({ role: 'button', name });

const machine = await Machine.open('bench-screenshot-editor-panels', { displays: ['1728x1080@2'] });
const { lumarek, editor, manifestPath } = await openLargeScreenshot(machine, makeFramedEdits(PADDING));
const { desktop } = lumarek;
const { window } = editor;

/**
 * The padding lies on both sides, so it adds 320 pixels to the width and to the height.
 */
const BARE_PICTURE_MS = barePictureMs({
  width: LARGE_SIZE.width + 2 * PADDING,
  height: LARGE_SIZE.height + 2 * PADDING,
});

/** Measures from the click until the button reports that the picture is on the clipboard. */
const COPY_MS = `new Promise((resolve, reject) => {
  const copy = document.querySelector('[aria-label="Copy screenshot to clipboard"]');
  const status = copy.nextElementSibling;
  const start = performance.now();
  new MutationObserver((_, observer) => {
    if (!status.textContent) return;
    observer.disconnect();
    if (status.textContent === 'Copied!') resolve(performance.now() - start);
    else reject(new Error(status.textContent));
  }).observe(status, { childList: true, characterData: true, subtree: true });
  copy.click();
})`;

const copyRatios: number[] = [];
for (let round = 0; round < COPIES; round++) {
  // Changes the document, because an unchanged one is copied without drawing it.
  await editor.setNumber('Radius', 10 + round);
  // The elements are evaluated in order and each is awaited, so the two measurements never
  // overlap.
  const [bareMs, copyMs] = [Number(await window.evaluate(BARE_PICTURE_MS)), Number(await window.evaluate(COPY_MS))];
  copyRatios.push(copyMs / bareMs);
}

/** Returns the page's longest task while the slider is dragged. */
async function longestTaskMs(name: string): Promise<number> {
  // The name belongs to the value field. The element to drag is the div that follows the field's
  // parent, which the selector below expresses.
  const field = `[aria-label="${name}"]`;
  const readValue = () => window.evaluate(`document.querySelector('${field}').value`);
  const start = await window.place({ css: `div:has(> ${field}) + div` });
  // Goes from 30 pixels left of the starting place to 30 pixels right of it, in steps of two
  // pixels.
  const at = (step: number) => ({ x: start.x - STEPS + 2 * step, y: start.y });
  await desktop.movePointer(at(0));
  await desktop.call('sendPointer', { ...at(0), type: 'down', button: 'left', buttons: 1, clickCount: 1 });
  // The press alone can already move the slider. Waiting here keeps that work out of the
  // measurement, and the value read next includes the jump.
  await window.evaluate(NEXT_FRAMES);
  const firstValue = await readValue();
  const longestMs = await timeLongestTask(lumarek, window, async () => {
    // Waiting for frames after each movement makes the page handle them one by one instead of
    // merging several into one event.
    for (let step = 1; step <= STEPS; step++) {
      await desktop.call('sendPointer', { ...at(step), type: 'move', buttons: 1 });
      await window.evaluate(NEXT_FRAMES);
    }
  });
  await desktop.call('sendPointer', { ...at(STEPS), type: 'up', button: 'left', buttons: 0, clickCount: 1 });
  // A drag that missed the slider would cause hardly any work and would look like a very good
  // result.
  if ((await readValue()) === firstValue) throw new Error(`The drag has not changed "${name}".`);
  return longestMs;
}

const paddingMs = await longestTaskMs('Padding');
await window.click(button('Add Effects'));
await window.click(button('Blur'));
await window.click(button('Noise'));
/**
 * The slider for the blur only has something to change after the effects were added, so this drag
 * comes between the two of the padding.
 */
const effectMs = await longestTaskMs('Blur amount');
await window.click(button('Close'));
const paddingWithEffectsMs = await longestTaskMs('Padding');

// Uploads a picture as the background, because the document stores it as text of several megabytes.
const ownPicture = path.join(machine.home, 'own.png');
await readPhoto().resize(2560, 1440).png().toFile(ownPicture);
await window.click(button('Custom'));
await window.click({ css: '[aria-label^="Custom background"]' });
await window.click(button('Image'));
/**
 * The expectation is set up before the click and awaited after it, so that the dialog can't open
 * unnoticed.
 */
const chooser = desktop.expectDialog();
await window.click(button('Upload Image'));
await (await chooser).choosePaths(ownPicture);
await window.waitFor({ css: 'img[alt="Wallpaper crop preview"]' });
await window.click(button('Close'));
// The manifest contains image data only after the new background was saved. Waiting for it keeps
// this save out of the next drag.
await desktop.until('the autosave', () => readFileSync(manifestPath, 'utf8').includes('data:image'), 30_000);
const paddingOverOwnMs = await longestTaskMs('Padding');
await machine.close();

report([
  { name: 'Copy at 1x, to drawing and encoding the bare picture', ratio: median(copyRatios), limit: 1.5 },
  { name: 'the longest task in a drag of the padding slider, in frames', ratio: paddingMs / FRAME_MS, limit: 2 },
  { name: 'the same over a wallpaper with effects', ratio: paddingWithEffectsMs / FRAME_MS, limit: 2 },
  { name: "the same over the user's own picture", ratio: paddingOverOwnMs / FRAME_MS, limit: 2 },
  { name: "the longest task in a drag of an effect's slider, in frames", ratio: effectMs / FRAME_MS, limit: 2 },
]);
