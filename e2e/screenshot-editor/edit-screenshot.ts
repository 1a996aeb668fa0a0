/*
 * Edits one screenshot through the real window and compares the editor's canvas with the pictures
 * it copies or exports. `createSteps` binds the actions to one application and editor, and the
 * scenario runs them in a fixed order, because later steps rely on the layers, selection and
 * autosaved project that earlier ones leave. The comparison tolerates small shifts and noise.
 * Exact checks of colours, sizes and bytes cover the crop, the blur, undo and redo, and the
 * exported files.
 */
import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import sharp, { type Sharp } from 'sharp';
import type { Rectangle, Size } from '../../src/contracts/base/geometry';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { Lumarek, Machine } from '../support/machine';
import { scenario } from '../support/scenario';
import { ScreenshotEditor, untilAutosaved } from '../support/screenshot-editor';

const button = (name: string) => ({ role: 'button', name });
const field = (name: string) => ({ role: 'spinbutton', name });
const PHOTO = path.join(import.meta.dirname, '../../stand-ins/desktop/captured-screen/wallpaper.jpg');

/** Colour of the sea in the screenshot, which the crop removes. */
const SEA = [0x4f, 0x8a, 0x83];
/** Tolerance for positions, since the editor's canvas isn't aligned to whole pixels. */
const REACH_PX = 2;
/** Width of the picture's edge that isn't compared, because the surroundings of the canvas affect its colours. */
const EDGE_PX = 5;
/**
 * Largest accepted differences of 255 levels. Mosaics differ because their cells are averaged from another size; a
 * missing line differs by over 100.
 */
const LARGEST_DIFFERENCE = { frame: 36, layers: 68 };

/**
 * Gives three bytes per pixel, row by row. The index calculations below depend on the missing
 * alpha channel.
 */
const pixelsOf = (picture: Sharp) => picture.removeAlpha().raw().toBuffer();
const sizeOf = async (picture: Buffer): Promise<Size> => {
  const { width, height } = await sharp(picture).metadata();
  return { width, height };
};

/** Returns the largest distance of a pixel's colour from all colours near the same position in the other picture. */
async function largestDifference(stage: Buffer, file: Buffer): Promise<number> {
  const { width, height } = await sizeOf(stage);
  // Blurs the picture, to remove the grain of noisy backgrounds.
  const read = (picture: Buffer) => pixelsOf(sharp(picture).resize({ width, height, fit: 'fill' }).blur(1.5));
  const [shown, written] = await Promise.all([read(stage), read(file)]);
  // Gives -2 to 2, and so 25 neighbours including the position itself.
  const steps = Array.from({ length: 2 * REACH_PX + 1 }, (_, index) => index - REACH_PX);
  // Turns the neighbours into byte offsets. At a width of 100, one row down and one pixel to the
  // left is 3 × (100 - 1) = 297.
  const around = steps.flatMap((down) => steps.map((across) => 3 * (down * width + across)));

  // Measures how far one channel lies outside the range of its neighbourhood in the other picture.
  // For 120 against 100 to 110 the result is 10. For 105 it is -5, and a result of 0 or less means
  // that the value lies within the range.
  function distanceAt(at: number, one: Buffer, other: Buffer): number {
    let [low, high] = [255, 0];
    for (const offset of around) {
      low = Math.min(low, other[at + offset]!);
      high = Math.max(high, other[at + offset]!);
    }
    return Math.max(low - one[at]!, one[at]! - high);
  }

  let largest = 0;
  // The skipped edge must be at least as wide as `REACH_PX`, or the offsets would lead outside the
  // buffer.
  for (let y = EDGE_PX; y < height - EDGE_PX; y++) {
    for (let at = 3 * (y * width + EDGE_PX); at < 3 * ((y + 1) * width - EDGE_PX); at++) {
      // The neighbourhood includes the position itself, so the distance can't exceed the direct
      // difference. A byte that differs by no more than the current maximum can't raise it and
      // needs no search.
      if (Math.abs(shown[at]! - written[at]!) <= largest) continue;
      // Both directions are needed. Where a thin line is missing from one picture, the background
      // there still finds its colour beside the line in the other. The line's own colour finds no
      // match.
      largest = Math.max(largest, distanceAt(at, shown, written), distanceAt(at, written, shown));
    }
  }
  return largest;
}

async function countPixels(
  picture: Buffer,
  isCounted: (color: number[]) => boolean,
  part?: Rectangle,
): Promise<number> {
  const { width, height } = await sizeOf(picture);
  const { x, y, ...share } = part ?? { x: 0, y: 0, width: 1, height: 1 };
  // The part is given in fractions of the picture. Rounding the corner up and the size down keeps
  // the rectangle inside: at a width of 101, a part from 0.25 with a width of 0.5 starts at 26 and
  // is 50 pixels wide.
  const [left, top] = [Math.ceil(x * width), Math.ceil(y * height)];
  const size = { width: Math.floor(share.width * width), height: Math.floor(share.height * height) };
  const pixels = await pixelsOf(sharp(picture).extract({ left, top, ...size }));
  let count = 0;
  for (let at = 0; at < pixels.length; at += 3) if (isCounted([...pixels.subarray(at, at + 3)])) count++;
  return count;
}

const isSea = (color: number[]) => color.every((value, index) => value === SEA[index]);
/**
 * Counts a pixel as ink when all three channels are dark, so a strong single colour doesn't
 * qualify.
 */
const isInk = (color: number[]) => color.every((value) => value < 70);

function createSteps(machine: Machine, { desktop }: Lumarek, editor: ScreenshotEditor) {
  const { window } = editor;

  async function chooseFile(open: () => Promise<void>, file: string): Promise<void> {
    const chooser = desktop.expectDialog();
    await open();
    await (await chooser).choosePaths(file);
  }

  async function copy(): Promise<Buffer> {
    // Text replaces an earlier picture in the clipboard. Without this, the wait below could return
    // the previous copy.
    await desktop.setClipboard({ text: 'nothing' });
    await desktop.until('the clipboard to be emptied', () => !desktop.state.clipboard.image);
    await window.click(button('Copy screenshot to clipboard'));
    return Buffer.from(await desktop.until('the copy', () => desktop.state.clipboard.image), 'base64');
  }

  /** Waits until the canvas looks like the file, because effects and mosaics appear a moment after the edit. */
  async function expectOnStage(name: string, file: Buffer): Promise<void> {
    machine.keep(`${name}-file.png`, await sharp(file).png().toBuffer());
    // Uses the wider limit as soon as the screenshot has a layer.
    const limit = LARGEST_DIFFERENCE[(await editor.countLayers()) > 0 ? 'layers' : 'frame'];
    // Kept outside the attempts, so the last picture of the canvas can be stored when the wait
    // ends, even if it fails.
    let stage: Buffer = Buffer.alloc(0);
    const matches = async () => {
      stage = await editor.pictureOfCanvas();
      const difference = await largestDifference(stage, file);
      assert.ok(difference <= limit, `They differ by ${difference}.`);
      return true;
    };
    await until(`the stage to show "${name}" as the file does`, matches).finally(() =>
      machine.keep(`${name}-stage.png`, stage),
    );
  }

  // The copy is taken first, and then the canvas gets time to match it. The copied picture is
  // returned for further checks.
  const copyAndCompare = async (name: string) => {
    const picture = await copy();
    await expectOnStage(name, picture);
    return picture;
  };

  async function setNumber(name: string, value: number): Promise<void> {
    await window.fill(field(name), String(value));
    // The field is confirmed with Enter before the next step goes on.
    await window.press('Enter');
  }

  async function closeSheet(): Promise<void> {
    await window.press('Escape');
    await window.waitUntilGone({ role: 'dialog' });
  }

  async function chooseBackgrounds(): Promise<void> {
    // Collects the copy of every background. Each new one must differ from all before it, since a
    // choice without effect would still match the canvas.
    const pictures: Buffer[] = [];
    const look = async (name: string) => {
      // The open sheet has to go first, so that it doesn't lie over the canvas when its picture is
      // taken.
      await closeSheet();
      const picture = await copyAndCompare(name);
      assert.ok(!pictures.some((earlier) => earlier.equals(picture)), `"${name}" has changed nothing.`);
      pictures.push(picture);
    };
    const openPicker = () => window.click({ css: '[aria-label^="Custom background"]' });

    await window.click(button('Wallpapers'));
    await window.click(button('Custom'));
    await openPicker();
    await window.fill({ role: 'textbox', name: 'Hex color' }, '2F6FED');
    await look('color');
    // The first pixel is the top left corner, where the plain background must have exactly the
    // colour typed in.
    assert.deepEqual([...(await pixelsOf(sharp(pictures[0]))).subarray(0, 3)], [0x2f, 0x6f, 0xed]);

    await openPicker();
    await window.click(button('Gradient'));
    await look('gradient');

    await openPicker();
    await window.click(button('Image'));
    await chooseFile(() => window.click(button('Upload Image')), PHOTO);
    await setNumber('Zoom', 160);
    await window.drag(button('Reposition image'), { x: 30, y: -20 });
    await look('own-image');

    await window.click(button('Mac'));
    await window.click(button('Wallpaper 3'));
    await window.click(button('Add Effects'));
    await window.click(button('Monochrome'));
    await window.click(button('Noise'));
    await look('effects');
  }

  async function frame(): Promise<Buffer> {
    await setNumber('Padding', 72);
    await setNumber('Radius', 20);
    for (const name of ['Stroke', 'Shadow', 'Inset']) await window.click(button(name));
    await setNumber('Stroke width', 6);
    await window.click({ role: 'switch', name: 'Balance' });
    // The crop is stored some time after the click on the switch. Copying before that could catch
    // the picture without it.
    await untilAutosaved(machine, 'the balance crop', ({ cropRegionSource }) => cropRegionSource === 'balance');
    // Expects another border colour than black, which is the fallback for a colour that couldn't be read.
    await untilAutosaved(
      machine,
      "the border's colour",
      ({ settings }) => (settings.video.inset?.color ?? '#000000') !== '#000000',
    );
    return copyAndCompare('framed');
  }

  async function cropScreenshot(): Promise<void> {
    await editor.menu('Edit', 'Crop');
    const handle = await window.place({ css: '[data-crop-target] [data-overlay-handle="s"]' });
    // The lower handle goes to 48% of the height, so the part below that, with the sea, is cut
    // away.
    const [aboveDrawing] = await editor.locate([0.5, 0.48]);
    const beforeRelease = async () => machine.keep('cropping.png', await window.picture());
    await desktop.drag(handle, aboveDrawing!, { beforeRelease });
    await window.press('Enter');
  }

  async function annotate(): Promise<void> {
    // Positions are fractions of the canvas. This blur must remain the first one drawn, because
    // the scenario reads the first blur to find the text that it hides.
    await editor.draw('b', [0.16, 0.56], [0.6, 0.7]);
    await editor.draw('r', [0.7, 0.3], [0.8, 0.42]);
    await window.click(button('Choose Rectangle tool'));
    await window.click({ role: 'menuitem', name: 'Circle' });
    await editor.drag([0.04, 0.04], [0.12, 0.16], { modifiers: { shift: true } });
    await editor.draw('l', [0.2, 0.92], [0.4, 0.94]);
    await editor.draw('Shift+L', [0.5, 0.92], [0.8, 0.92]);
    await window.drag(button('Move curve anchor'), { x: 0, y: -40 });
    await window.press('n');
    // With Shift held, the tool stays chosen after the click, so the second marker needs no
    // further key press.
    await editor.click([0.3, 0.08], { modifiers: { shift: true } });
    await editor.click([0.38, 0.08]);
    await editor.draw('d', [0.5, 0.05], [0.7, 0.12]);
    await chooseFile(() => editor.draw('i', [0.82, 0.5], [0.98, 0.8]), PHOTO);
    await window.waitFor(button('Image layer'));
    await editor.draw('b', [0.86, 0.56], [0.96, 0.74]);
    await window.press('t');
    await window.click(button('Text layer'), { count: 2 });
    await window.fill({ role: 'textbox', name: 'Layer text' }, 'Look here');
    await window.press('Escape');
    await editor.drag([0.5, 0.5], [0.72, 0.78]);
    // Two blurs, a rectangle, a circle, a line, an arrow, two markers, the layer drawn with `d`,
    // an image and a text make 11.
    assert.equal(await editor.countLayers(), 11);
  }

  async function arrange(): Promise<void> {
    const beforeRelease = () => window.waitFor({ css: '[data-snap-guide="x"]' });
    // Drops the rectangle with its centre near 0.505, close enough to the middle to snap. The
    // guide must show before the button is released.
    await editor.drag([0.75, 0.36], [0.505, 0.33], { beforeRelease });
    await window.drag({ css: '[data-overlay-handle="s"]' }, { x: 0, y: 20 });

    // Drags a frame around both markers, so copying, pasting and moving apply to the two together.
    await editor.drag([0.25, 0.01], [0.42, 0.12]);
    await window.press('Meta+c');
    await window.press('Meta+v');
    await editor.drag([0.3, 0.08], [0.3, 0.2]);
    await window.press('Escape');
    // The project is saved with a delay. The last shape lies below 0.15 once the pasted markers
    // have been moved, so an earlier state isn't accepted.
    const { shapeOverlays } = await untilAutosaved(
      machine,
      'the copies',
      ({ shapeOverlays }) => shapeOverlays.at(-1)!.y > 0.15,
    );
    // Relies on the drawing order: rectangle, circle, line, arrow, then the markers and their
    // copies.
    const [rectangle, , , arrow, ...markers] = shapeOverlays;
    // The tiny tolerance separates a snapped centre of 0.5 from the 0.505 of the mouse. The height
    // started at 0.12, so more than 0.14 proves the pull on the lower handle.
    assert.ok(Math.abs(rectangle!.x + rectangle!.width / 2 - 0.5) < 1e-9 && rectangle!.height > 0.14);
    assert.ok(arrow!.curveY! < arrow!.startY! - 0.05);
    // The copies keep the numbers 1 and 2 instead of continuing with 3 and 4.
    assert.deepEqual(
      markers.map(({ number, y }) => [number, y > 0.15]),
      [
        [1, false],
        [2, false],
        [1, true],
        [2, true],
      ],
    );
  }

  async function cropCanvas(): Promise<void> {
    await editor.menu('Edit', 'Crop');
    await window.click(button('Canvas'));
    await editor.drag([1, 1], [0.95, 0.97]);
    await window.press('Enter');
  }

  async function exportAs(format: 'PNG' | 'JPG', scale: number): Promise<Buffer> {
    const file = path.join(machine.home, `export-${scale}.${format.toLowerCase()}`);
    await window.click(button('Export settings'));
    await window.click(button(format));
    await window.click(button(`${scale}x`));
    await chooseFile(() => window.click(button('Export File')), file);
    await window.waitFor(button('Open in Finder'));
    await window.press('Escape');
    // The button must be gone before the next export, which takes its appearance as the sign that
    // the file is finished.
    await window.waitUntilGone(button('Open in Finder'));
    // The export settings may still be open after the Escape, so they are closed if their button
    // is there.
    if (await window.count(button('Export File'))) await window.click(button('Close export settings'));
    return readFileSync(file);
  }

  return {
    copy,
    expectOnStage,
    copyAndCompare,
    chooseBackgrounds,
    frame,
    cropScreenshot,
    annotate,
    arrange,
    cropCanvas,
    exportAs,
  };
}

/**
 * A person frames a screenshot, uses every tool on it and crops it. The exported files must look like the editor's
 * canvas.
 */
await scenario(
  'edit-screenshot',
  async (machine) => {
    const lumarek = await machine.start();
    const dock = await lumarek.window('/dock');
    await dock.waitUntilShown();
    await dock.request('updateAppPreferences', { autoSaveProjectPromptSeen: true });
    const { x, y } = (await dock.request('getWindowBounds')).find(({ name }) => name !== 'Terminal')!;
    const { editor, file } = await ScreenshotEditor.take(lumarek, { x: x + 4, y: y + 30, width: 620, height: 430 });
    const { window } = editor;
    const steps = createSteps(machine, lumarek, editor);

    // Taken before any edit. It is compared with the file here and again after everything has been
    // undone.
    const untouched = await steps.copy();
    const original = await pixelsOf(sharp(file));
    assert.ok(
      (await pixelsOf(sharp(untouched))).equals(original),
      'An untouched screenshot is copied pixel for pixel.',
    );

    await steps.chooseBackgrounds();
    // Shows that the sea is visible before the crop. Without this, finding none afterwards would
    // prove nothing.
    assert.ok((await countPixels(await steps.frame(), isSea)) > 1000);
    await steps.cropScreenshot();
    const cropped = await steps.copyAndCompare('cropped');
    assert.equal(await countPixels(cropped, isSea), 0);

    await steps.annotate();
    await steps.arrange();
    const marked = await steps.copyAndCompare('marked');
    // Accepts whatever has been saved last, as the blur isn't touched after `annotate`. Its
    // fractions fit both pictures compared below, since the canvas is cropped later.
    const [blur] = (await untilAutosaved(machine, 'the blur', () => true)).blurOverlays;
    // The text must be readable at this place without the blur, or its absence from the marked
    // pictures would mean nothing.
    assert.ok((await countPixels(cropped, isInk, blur)) > 100);
    for (const picture of [marked, await editor.pictureOfCanvas()])
      assert.equal(await countPixels(picture, isInk, blur), 0);

    await steps.cropCanvas();
    const finished = await steps.copyAndCompare('finished');
    const size = await sizeOf(finished);
    // The crop takes about 5% of the width, which must amount to more than 20 pixels.
    assert.ok(size.width < (await sizeOf(marked)).width - 20);
    machine.keep('editor.png', await window.picture());

    // Fifty presses must reach back to the first state, so a scenario with more edits than that
    // needs a higher number, here and for redoing.
    for (let step = 0; step < 50; step++) await window.press('Meta+z');
    assert.ok((await steps.copy()).equals(untouched), 'Everything is undone.');
    for (let step = 0; step < 50; step++) await window.press('Meta+Shift+z');
    assert.ok((await steps.copy()).equals(finished), 'Everything is redone.');

    for (const scale of [1, 2, 3]) {
      for (const format of ['PNG', 'JPG'] as const) {
        const exported = await steps.exportAs(format, scale);
        const { format: written, width, height } = await sharp(exported).metadata();
        assert.equal(written, format === 'PNG' ? 'png' : 'jpeg');
        // Allows one canvas pixel of rounding, which is `scale` pixels in the file: up to 3 at a
        // scale of 3.
        assert.ok(Math.abs(width - scale * size.width) <= scale && Math.abs(height - scale * size.height) <= scale);
        await steps.expectOnStage(`${format}-${scale}x`, exported);
      }
    }
  },
  { withWindows: true },
);
