/*
 * Tests the sidebar in a real browser, together with the editor actions behind it. A test prepares
 * a sample project, renders the sidebar, uses its fields like a user would and then checks the
 * project rather than the markup. The cases cover where the keyboard focus goes after adding
 * something, how image sizes are converted and limited, how typing treats a new card's text, and
 * which settings remain reachable for the last clip and camera.
 */
import { expect, test } from 'vitest';
import { type Locator, page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { getFillerLayers } from '#render-model/title-cards/title-card-layers';
import { createSampleEditor } from '../testing/sample-editor';
import { SampleTimeline } from '../timeline/testing/sample-timeline';
import { ContextualSidebar } from './contextual-sidebar';

/**
 * The sidebar requires presets, but no test here uses them, so saving and removing do nothing.
 */
const NO_PRESETS = { presets: [], save() {}, remove() {} };

const click = (button: Locator) => button.click();
/**
 * Focuses the button and presses Enter, so that no pointer event is involved. The menu may handle
 * focus differently for a mouse and for keys, hence both are tested.
 */
const pressWithKeys = async (button: Locator) => {
  (button.element() as HTMLElement).focus();
  await userEvent.keyboard('{Enter}');
};

test.each([
  ['Text Overlay', 'a mouse', click, ['Hello there']],
  ['Text Overlay', 'keys', pressWithKeys, ['Hello there']],
  ['Blur Overlay', 'a mouse', click, []],
])('after "%s" with %s, the keys are for what was added and not for the menu', async (name, _means, press, texts) => {
  await page.viewport(1040, 720);
  const { editor, project } = createSampleEditor();
  await render(
    <div data-editor>
      <SampleTimeline editor={editor} />
      <ContextualSidebar editor={editor} subtitlePresets={NO_PRESETS} />
    </div>,
  );
  await press(page.getByRole('button', { name: 'Add new asset' }));
  await expect.element(page.getByRole('button', { name })).toBeVisible();
  await press(page.getByRole('button', { name }));
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  // If the menu's button still had the focus, the space or Enter would open the menu again. With a
  // text overlay the keys must end up in its text; with a blur overlay they must not create any
  // text.
  await userEvent.keyboard('Hello there{Enter}{Backspace}');
  expect(project().textOverlays.map(({ text }) => text)).toEqual(texts);
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});

async function uploadPicture(width: number, height: number): Promise<void> {
  // An SVG yields a picture of any exact size without a binary file.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"/>`;
  const file = new File([svg], 'a.svg', { type: 'image/svg+xml' });
  // Takes the first file input in the document, so the panel of the wanted image has to be
  // rendered before this is called.
  await userEvent.upload(document.querySelector('input[type="file"]')!, file);
}

test('a picture on a cropped video is measured in the pixels that the crop leaves', async () => {
  const { editor, project, overlays } = createSampleEditor([[0, 20]], {
    sourceVideoDimensions: { width: 1600, height: 1000 },
    cropRegion: { x: 0.5, y: 0, width: 0.5, height: 1 },
  });
  overlays.image.addAtPlayhead();
  await render(<ContextualSidebar editor={editor} subtitlePresets={NO_PRESETS} />);
  await uploadPicture(400, 300);
  const [width, height] = ['W', 'H'].map((name) => page.getByRole('spinbutton', { name, exact: true }));
  // The crop leaves 1600 × 0.5 = 800 by 1000 pixels, and overlays store their size as fractions of
  // that. A picture of 400 × 300 is therefore stored as 0.5 × 0.3.
  const sizeInPixels = () => project().imageOverlays.map((image) => [image.width * 800, image.height * 1000]);
  // The import finishes some time after the upload, so the size is polled.
  await expect.poll(sizeInPixels).toEqual([[400, 300]]);
  await expect.element(width!).toHaveValue('400');
  await expect.element(height!).toHaveValue('300');
  await width!.fill('200');
  await userEvent.keyboard('{Enter}');
  // The typed width of 200 brings the height along, from 300 to 150.
  expect(sizeInPixels()).toEqual([[200, 150]]);
});

// Both boxes are twice as wide as the cropped frame of 800 pixels and start left of it. A typed
// width of 400 is stored as 0.5. The sources measure 1600 × 500 and 1600 × 1000, so the heights
// become 125 and 250 pixels, or 0.125 and 0.25. The left edge has to move from -0.5 to 0, or the
// narrower picture would end at the frame's edge, out of view.
test.each([
  ['fitted into a crop', { y: 0.25, height: 0.5 }, '800', [0, 0.375, 0.5, 0.125]],
  ['reaching out of it', { y: 0, height: 1 }, '1600', [0, 0, 0.5, 0.25]],
])('a typed size of a picture that is %s leaves it in view', async (_what, box, width, resized) => {
  // The source height follows the box, so that source and box have the same proportions in both
  // cases.
  const picture = { id: 'a', src: '', startTime: 0, endTime: 9, sourceWidth: 1600, sourceHeight: 1000 * box.height };
  const { editor, project, overlays } = createSampleEditor([[0, 20]], {
    sourceVideoDimensions: { width: 1600, height: 1000 },
    cropRegion: { x: 0.5, y: 0, width: 0.5, height: 1 },
    imageOverlays: [{ ...picture, x: -0.5, width: 2, ...box }],
  });
  overlays.image.openSettings('a');
  await render(<ContextualSidebar editor={editor} subtitlePresets={NO_PRESETS} />);
  const field = page.getByRole('spinbutton', { name: 'W', exact: true });
  await expect.element(field).toHaveValue(width);
  await field.fill('400');
  await userEvent.keyboard('{Enter}');
  const { x, y, width: w, height: h } = project().imageOverlays[0]!;
  expect([x, y, w, h]).toEqual(resized);
});

test.each([
  // The card is 608 pixels wide, including a margin of 24 on each side.
  ['an upright title card', '9:16', 24, { width: 560, height: 420 }],
  ['one with a wide margin', '9:16', 300, { width: 200, height: 150 }],
  ['a wide one', '16:9', 24, { width: 800, height: 600 }],
] as const)('a large picture fits into %s', async (_what, aspectRatio, padding, size) => {
  // The picture of 1600 × 1200 is reduced by the tightest limit. The upright card leaves 608 - 48
  // = 560 pixels. With a margin of 300 only 8 would remain, so the minimum of 200 applies. The
  // wide card has room to spare, so the import limit of 800 decides.
  const { editor, project, cards, look, addCard } = createSampleEditor();
  look.updateSettings({ video: { ...project().settings.video, aspectRatio } });
  const id = addCard(0);
  cards.update(id, { padding });
  cards.addLayer(id, 'image');
  await render(<ContextualSidebar editor={editor} subtitlePresets={NO_PRESETS} />);
  await uploadPicture(1600, 1200);
  // The added layer is the last one, after the layers that the card already had.
  await expect.poll(() => project().fillerBlocks[0]!.layers!.at(-1)).toMatchObject(size);
});

test("typing in a new title card's settings replaces its text, and continues one that was written before", async () => {
  const { editor, project, cards } = createSampleEditor();
  cards.addAtPlayhead();
  const card = project().fillerBlocks[0]!;
  cards.selectLayer(card.id, getFillerLayers(card)[0]!.id);
  await render(<ContextualSidebar editor={editor} subtitlePresets={NO_PRESETS} />);
  // The first round has to replace the initial text. The second clicks into the same field again
  // and must append, as the text is no longer new.
  for (const [typed, text] of [
    ['Part', 'Part'],
    [' two', 'Part two'],
  ] as const) {
    await page.getByLabelText('Text layer content').click();
    await userEvent.keyboard(`${typed}{Escape}`);
    expect(project().fillerBlocks[0]?.text).toBe(text);
  }
});

test('what the last clip and the last camera keep from when there were others can still be changed', async () => {
  const ranges = [
    [0, 10],
    [10, 20],
  ] as const;
  // Two clips with a camera are needed at first, because individual settings can only be left over
  // from a time when there were others.
  const { editor, project, segments, camera, look } = createSampleEditor(ranges, { cameraOffset: 0 });
  const [kept, other] = project().cameraSegments;
  segments.setPadding('a', 7);
  segments.setCursorHidden('a', true);
  camera.setHidden(kept!.id, true);
  camera.remove(other!.id);
  // Reads the current settings at each call, so the later padding change keeps the new aspect
  // ratio.
  const setPadding = (padding: number) => look.updateSettings({ video: { ...project().settings.video, padding } });
  setPadding(80);
  // While there are two clips, a change of the general padding leaves the clip's own value alone.
  expect(project().segmentPaddingById).toEqual({ a: 7 });
  segments.remove('b');
  look.updateSettings({ video: { ...project().settings.video, aspectRatio: '1:1' } });
  expect(project().segmentPaddingById).toEqual({ a: 7 });
  setPadding(81);
  // With one clip left, changing the general padding removes the clip's own value, which would
  // otherwise hide the change. The aspect ratio before it did not, so only the padding setting has
  // this effect.
  expect(project().segmentPaddingById).toEqual({});

  editor.selection.selectSegment('a');
  await render(<ContextualSidebar editor={editor} subtitlePresets={NO_PRESETS} />);
  await page.getByRole('switch', { name: 'Hide Cursor' }).click();
  editor.selection.selectCameraSegment(kept!.id);
  await page.getByRole('button', { name: 'Yes' }).click();
  // Both lists are empty, so the remaining clip shows its cursor again and the remaining camera is
  // visible.
  expect([project().hiddenCursorSegmentIds, project().hiddenCameraSegmentIds]).toEqual([[], []]);
});
