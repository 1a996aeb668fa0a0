/*
 * Renders the recording editor's preview in a real browser and operates it with pointer and
 * keyboard, then compares the project document, the view state, element boxes and canvas pixels
 * with what the gesture should have caused. `show` builds a sample editor, puts its state in place
 * and renders it; a test then acts through `grab` or `drag` and reads the result back from the
 * editor it received. The expected numbers depend on the fixed viewport, in which the canvas is
 * 960 × 540 pixels: 96 pixels across are 0.1 of its width, and 54 pixels down are 0.1 of its
 * height. Where drawing or loading lags behind the state, the tests poll instead of reading once.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { Point } from '#contracts/base/geometry';
import type { VideoSegment } from '#contracts/project/video-segment';
import { makeGrayVideo } from '#export-engine/testing/gray-video';
import { afterTwoFrames } from '#page-services/window/animation-frames';
import { DEFAULT_TEXT_OVERLAY } from '#render-model/text/text-overlay-style';
import { getFillerLayers } from '#render-model/title-cards/title-card-layers';
import { centreOf, createPointer, type Modifier } from '#ui-kit/testing/pointer.ts';
import { getActions } from '../actions/editor-actions';
import {
  DEFAULT_FILLER_BLOCK,
  DEFAULT_FILLER_IMAGE_LAYER,
  DEFAULT_PROJECT_SETTINGS,
} from '../document/project-defaults';
import type { RecordingProjectState } from '../document/recording-project';
import type { Editor } from '../editor/editor';
import { transcriptOf } from '../transcript/testing/transcripts';
import { createSampleEditor, SamplePreview } from './testing/sample-preview';

/**
 * Plain red, so that `colorAt` can recognise it, and twice as wide as high, which the tests of
 * resizing and cropping rely on.
 */
const RED = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="400" height="200"><rect width="400" height="200" fill="red"/></svg>')}`;
/**
 * Contains second 2, where `show` puts the playhead, so an overlay with this span is in view from
 * the start.
 */
const span = { startTime: 0, endTime: 4 };
const box = { x: 0.25, y: 0.25, width: 0.25, height: 0.25 };
/**
 * Follows the first segment, which ends at second 4, and so fills seconds 4 to 9 of the timeline.
 * Its pure blue is what `colorAt` reports as 'blue'.
 */
const card = { ...DEFAULT_FILLER_BLOCK, id: 'card', sequenceIndex: 1, duration: 5, backgroundColor: '#0000FF' };

const canvas = () => document.querySelector('canvas')!;
const button = (name: string) => page.getByRole('button', { name, exact: true });
/**
 * The `!` only satisfies the type checker. Without a selected element the result is null, which
 * some tests check for.
 */
const handle = (side: string) => document.querySelector(`[data-overlay-handle="${side}"]`)!;
/**
 * Accepts a difference below 0.005, which is 4.8 pixels across or 2.7 pixels down on the canvas.
 */
const near = (value: number) => expect.closeTo(value, 2);

// The pixel distances in the tests are converted to fractions of a 960 × 540 canvas, so another
// window size would make the expected values wrong.
beforeEach(() => page.viewport(1040, 620));

/** Shows a preview whose video fills an area of 960 × 540 pixels. */
async function show(pieces: Partial<RecordingProjectState>, arrange: (editor: Editor) => void = () => {}) {
  // Without padding and rounded corners, fractions of the video equal fractions of the canvas. A
  // test that needs the padding passes its own `settings`, which win because `pieces` is spread
  // last.
  const video = { ...DEFAULT_PROJECT_SETTINGS.video, padding: 0, borderRadius: 0 };
  const editor = await createSampleEditor({ settings: { ...DEFAULT_PROJECT_SETTINGS, video }, ...pieces });
  // Runs before `arrange`, so that a test can still move the playhead elsewhere, as `onCard` does.
  // Both come before the first render.
  editor.store.seekCurrentTime(2);
  arrange(editor);
  await render(<SamplePreview editor={editor} />);
  await expect.element(page.getByRole('img', { name: 'Preview' })).toBeVisible();
  return editor;
}

/**
 * Second 6.5 of the timeline is 2.5 s into the card, its middle. The time in the recording stays
 * at 4, the cut at which the card stands.
 */
const onCard = (editor: Editor) => editor.store.patch({ currentTime: 4, isInFillerPeriod: true, seekTimelinePos: 6.5 });

/** Drags an element and returns the function that releases the button. */
async function grab(element: Element, by: Point, ...keys: Modifier[]) {
  // The button is still down when this returns, so a test can check what holds only during a drag,
  // or press Escape, before it calls the returned function.
  const pointer = createPointer();
  const start = centreOf(element);
  pointer.hold(...keys);
  await pointer.moveTo(start, { steps: 1, durationMs: 0 });
  await pointer.press();
  await pointer.moveTo({ x: start.x + by.x, y: start.y + by.y }, { steps: 3, durationMs: 0 });
  return pointer.release;
}

const drag = async (...way: Parameters<typeof grab>) => (await grab(...way))();

/** Returns the colour at a position, which is in fractions of the canvas. */
function colorAt(x: number, y: number): 'red' | 'blue' | 'other' {
  // Uses the canvas's own pixel size, not its size on the page, so the fractions hold at any
  // resolution.
  const { width, height } = canvas();
  const [red, green, blue] = canvas()
    .getContext('2d')!
    .getImageData(x * width, y * height, 1, 1).data;
  // Only nearly pure colours count. White fails because of its green, and an even mix of red and
  // blue fails because the two differ by less than 200.
  if (green! > 20 || Math.abs(red! - blue!) < 200) return 'other';
  return red! > blue! ? 'red' : 'blue';
}

test('a proxy that is gone from the cache gives way to its source', async () => {
  vi.spyOn(console, 'warn').mockImplementationOnce(() => {});
  const editor = await show({}, (shown) => shown.setView({ proxyUrls: [`${location.origin}/gone.mp4`] }));
  // The entry is emptied in place, so the list keeps its length and its indexes still match the
  // sources.
  expect(editor.getView().proxyUrls).toEqual([undefined]);
});

test('sound that arrives while the playhead is dragged stays there until the playhead rests', async () => {
  const editor = await show({ hasRecordedAudio: true, audioTrackEnabled: true });
  const sound = document.querySelector('audio')!;
  await expect.poll(() => sound.currentTime).toBeCloseTo(2);
  editor.store.seekCurrentTime(5);
  // Listeners run synchronously during the dispatch, so a handler that moved the sound at once
  // would already show in the next line. The later poll then proves that the sound does follow.
  sound.dispatchEvent(new Event('seeked'));
  expect(sound.currentTime).toBeCloseTo(2);
  await expect.poll(() => sound.currentTime).toBeCloseTo(5);
});

test('a blur and a split begin where the picture in view does, and the playhead goes there', async () => {
  // Makes 240 frames at 30 per second, which is 8 s. Second 1.52 is 45.6 frames in, so the picture
  // in view there is frame 45, which begins at 1.5.
  const videoSrc = URL.createObjectURL(await makeGrayVideo(Array.from({ length: 240 }, (_, frame) => frame / 30)));
  const editor = await show({ videoSrc, videoSources: [videoSrc] });
  const { segments, transport, overlays } = getActions(editor);
  transport.seek(1.52);
  // The start of a picture is known only once the video has delivered it, so the edits have to
  // wait for this.
  await expect.poll(() => editor.store.getPictureStart(1.52)).toBeCloseTo(1.5, 5);
  overlays.blur.addAtPlayhead();
  expect(editor.getDocument().blurOverlays[0]!.startTime).toBeCloseTo(1.5, 5);
  // Goes back into the middle of the frame, so that the split has to find the frame's start itself
  // instead of profiting from where the blur left the playhead.
  transport.seek(1.52);
  segments.splitAtPlayhead();
  expect(editor.getTimeMaps().sortedSegments[0]!.endTime).toBeCloseTo(1.5, 5);
  expect(editor.store.getSnapshot().currentTime).toBeCloseTo(1.5, 5);
});

test('the picture is drawn again for an edit that shows in it, and not for one elsewhere in the video', async () => {
  const editor = await show({ showSubtitles: true, transcriptData: transcriptOf([['now', 0, 3]], [['later', 5, 8]]) });
  // The spy still draws. It records what is written on any canvas, so a caption among its calls
  // means that the picture was drawn again.
  const write = vi.spyOn(CanvasRenderingContext2D.prototype, 'fillText');
  const readCaption = async () => {
    // Forgets earlier drawing, then gives the preview two frames to react. An empty result means
    // that no text was drawn in that time.
    write.mockClear();
    await new Promise<void>((drawn) => afterTwoFrames(drawn));
    return write.mock.calls.map(([letter]) => letter).join('');
  };
  // Waits until the drawing that belongs to the first render is over. Otherwise it could be
  // mistaken for a reaction to the first edit.
  await expect.poll(readCaption).toBe('');

  // Shortens only the second segment. The playhead is at second 2, in the first one, so nothing in
  // view changes.
  const trim = (segment: VideoSegment) => (segment.startTime === 4 ? { ...segment, endTime: 7 } : segment);
  editor.edit((project) => ({ ...project, videoSegments: project.videoSegments.map(trim) }));
  expect(await readCaption()).toBe('');
  editor.edit((project) => ({ ...project, transcriptWordEdits: { '0.0': 'corrected' } }));
  expect(await readCaption()).toContain('corrected');
  // The crop doesn't touch the text, but it changes the picture below, so the caption has to be
  // drawn again with it.
  editor.edit((project) => ({ ...project, cropRegion: { x: 0, y: 0, width: 0.5, height: 0.5 } }));
  expect(await readCaption()).toContain('corrected');
});

test('a blur box opens at a click, stops at the edge of the video, keeps its least size and is let go on the canvas', async () => {
  const editor = await show({ blurOverlays: [{ id: 'blur', ...span, ...box }] });
  const blur = () => editor.getDocument().blurOverlays[0];
  // The box isn't open yet, so this drag counts as the click that opens it and must not move it by
  // the 30 pixels.
  await drag(button('Blur overlay').element(), { x: 30, y: 0 });
  expect([blur(), editor.getView().editedOverlayKind]).toEqual([expect.objectContaining(box), 'blur']);

  // 600 pixels are 0.625 of the width, which would put the left side at 0.875. It stops at 0.75,
  // where the right side touches the edge, while the 54 pixels down count in full.
  await drag(button('Blur overlay').element(), { x: 600, y: 54 });
  expect(blur()).toMatchObject({ x: near(0.75), y: near(0.35) });
  // 260 pixels are more than the box's width of 240. The right side stays at 1 and the width stops
  // at 0.005 instead of turning negative.
  await drag(handle('w'), { x: 260, y: 0 });
  expect(blur()).toMatchObject({ x: near(0.995), width: near(0.005), height: near(0.25) });

  await page.getByRole('img', { name: 'Preview' }).click({ position: { x: 20, y: 20 } });
  expect(editor.getSelection().selectedBlurOverlayId).toBeNull();
});

test('a blur is made as low as one line of text, moved by its middle, and widened without becoming higher', async () => {
  const editor = await show({ blurOverlays: [{ id: 'blur', ...span, ...box }] }, (shown) =>
    getActions(shown).overlays.blur.openSettings('blur'),
  );
  const blur = () => editor.getDocument().blurOverlays[0]!;
  // The box is 135 pixels high, so moving its lower side by −126 leaves 9 pixels.
  await drag(handle('s'), { x: 0, y: 9 - box.height * 540 });
  const { height } = blur();
  expect(height).toBeCloseTo(9 / 540, 3);
  // At a height of 9 pixels, the handles could easily cover the whole box. The unchanged height
  // shows that its middle still moves it.
  await drag(button('Blur overlay').element(), { x: 48, y: 54 });
  expect(blur()).toMatchObject({ x: near(0.3), y: near(0.35), height });
  // The 5 pixels down imitate an unsteady hand. They would be about 0.009 of the height, which the
  // comparison to six digits would reveal.
  await drag(handle('e'), { x: 96, y: 5 });
  expect(blur()).toMatchObject({ width: near(0.35), height: expect.closeTo(height, 6) });
});

test('the box of an image lies on its picture under a zoom and a canvas crop, and moves with the pointer there', async () => {
  const editor = await show(
    {
      imageOverlays: [{ id: 'image', ...span, x: 0.45, y: 0.45, width: 0.1, height: 0.1, src: RED }],
      zoomPoints: [{ id: 'zoom', ...span, centerX: 0.4, centerY: 0.5, zoomLevel: 2, mode: 'manual' }],
      canvasCropRegion: { x: 0.2, y: 0.1, width: 0.8, height: 0.8 },
    },
    (shown) => getActions(shown).overlays.image.openSettings('image'),
  );
  // Looks 3 pixels to each side of the box's left edge, a little below its top. 'other' outside
  // and 'red' inside mean that the box and the drawn picture begin at the same place.
  const colorsAroundLeftSide = () => {
    const [stage, image] = [canvas(), button('Image overlay').element()].map((element) =>
      element.getBoundingClientRect(),
    );
    return [-3, 3].map((by) =>
      colorAt((image!.x - stage!.x + by) / stage!.width, (image!.y - stage!.y + 3) / stage!.height),
    );
  };
  await expect.poll(colorsAroundLeftSide).toEqual(['other', 'red']);

  const start = centreOf(button('Image overlay').element());
  // 120 pixels are 0.125 of the canvas. The crop shows 0.8 of the full width and the zoom doubles
  // it, so the image moves by 0.125 × 0.8 / 2 = 0.05 of the video, from 0.45 to 0.4.
  await drag(button('Image overlay').element(), { x: -120, y: 0 });
  expect(centreOf(button('Image overlay').element()).x).toBeCloseTo(start.x - 120, 0);
  expect(editor.getDocument().imageOverlays[0]?.x).toBeCloseTo(0.4, 2);
  await expect.poll(colorsAroundLeftSide).toEqual(['other', 'red']);
});

test('an image resizes in proportion, and with Command is cropped at the same scale', async () => {
  // The box is 240 × 120 pixels, the same 2:1 as the source, so any distortion comes from the
  // drag.
  const image = { id: 'image', ...span, ...box, height: 120 / 540, src: RED, sourceWidth: 400, sourceHeight: 200 };
  const editor = await show({ imageOverlays: [image] }, (shown) =>
    getActions(shown).overlays.image.openSettings('image'),
  );
  // Doubles the width to 480 pixels. The pointer doesn't move down, so the height of 240 pixels
  // has to follow from the proportion.
  await drag(handle('se'), { x: 240, y: 0 });
  expect(editor.getDocument().imageOverlays[0]).toMatchObject({
    x: 0.25,
    y: 0.25,
    width: near(0.5),
    height: near(240 / 540),
  });
  // 120 of 480 pixels are a quarter: the crop begins at 0.25 of the source and keeps 0.75, and the
  // box narrows to 0.375. The height stays, so the picture's scale does too.
  await drag(handle('w'), { x: 120, y: 0 }, 'Meta');
  expect(editor.getDocument().imageOverlays[0]).toMatchObject({
    ...{ x: near(0.375), width: near(0.375), height: near(240 / 540) },
    crop: { x: near(0.25), y: 0, width: near(0.75), height: 1 },
  });
});

test('a text overlay snaps to the middle with a guide, takes a fixed width from its handle and is typed into', async () => {
  const text = { ...DEFAULT_TEXT_OVERLAY, id: 'text', ...span, x: 0.2, y: 0.2, width: 0.2, height: 0.1, text: 'Hello' };
  const editor = await show({ textOverlays: [text] }, (shown) => getActions(shown).overlays.text.openSettings('text'));
  const overlay = () => editor.getDocument().textOverlays[0]!;
  // The box's centre is at 0.3, 192 pixels from the middle, so this stops 3 pixels short and only
  // snapping can reach 0.5. Shift keeps the drag horizontal: the 20 pixels down leave the vertical
  // centre at 0.25.
  const release = await grab(button('Text overlay').element(), { x: 192 - 3, y: 20 }, 'Shift');
  // Has to be checked before the release, because the guide goes away with the end of the drag.
  await expect.poll(() => document.querySelectorAll('[data-snap-guide=vertical]').length).toBe(1);
  await release();
  expect([overlay().x + overlay().width / 2, overlay().y + overlay().height / 2]).toEqual([
    expect.closeTo(0.5, 4),
    near(0.25),
  ]);
  await expect.poll(() => document.querySelector('[data-snap-guide]')).toBeNull();

  const { x, width } = overlay();
  await drag(handle('e'), { x: 96, y: 0 });
  // `textWidth` is in units of a composition 1920 wide, so 96 pixels on screen add 192. A
  // precision of −1 allows a difference of up to 5 units.
  expect(overlay()).toMatchObject({ x: near(x), textWidth: expect.closeTo(1920 * width + 192, -1) });

  await button('Text overlay').dblClick();
  await userEvent.keyboard(' you{Enter}all{Escape}');
  expect(overlay().text).toBe('Hello you\nall');
  await expect.element(page.getByRole('textbox')).not.toBeInTheDocument();
  expect(editor.getSelection().selectedTextOverlayId).toBe('text');
});

test('what lies on a selected picture can be clicked, and what is typed lies on top', async () => {
  const editor = await show(
    {
      imageOverlays: [{ id: 'image', ...span, x: 0.1, y: 0.1, width: 0.5, height: 0.5, src: RED }],
      textOverlays: [{ ...DEFAULT_TEXT_OVERLAY, id: 'text', ...span, x: 0.5, y: 0.3, width: 0.2, height: 0.1 }],
    },
    (shown) => getActions(shown).overlays.image.openSettings('image'),
  );
  const { right, top, height } = button('Image overlay').element().getBoundingClientRect();
  // The text overlay covers the right edge of the picture, but not its handle.
  await expect.poll(() => document.elementFromPoint(right, top + height / 2)).toBe(handle('e'));
  // The text begins at 0.5 and the selected picture ends at 0.6, so this point lies inside both.
  await button('Text overlay').click({ position: { x: 10, y: 10 } });
  expect(editor.getSelection().selectedTextOverlayId).toBe('text');
});

test('a picture that reaches out of the video takes no clicks beside it', async () => {
  // Reaches from −0.5 to 1.5 of the video's width, so without clipping its box would also take
  // clicks on the padding.
  const wide = { id: 'image', ...span, x: -0.5, y: 0, width: 2, height: 1, src: RED };
  await show({ settings: DEFAULT_PROJECT_SETTINGS, imageOverlays: [wide] });
  const picture = button('Image overlay').element();
  const { left, top, height } = canvas().getBoundingClientRect();
  const isHitAt = (x: number) => document.elementFromPoint(left + x, top + height / 2) === picture;
  // The video begins 57 pixels from the edge of the preview.
  expect([40, 70].map(isHitAt)).toEqual([false, true]);
});

test('what is dragged or typed on the picture stays in view: playing stops, and the timeline previews nothing', async () => {
  const place = { x: 0.2, y: 0.2, width: 0.2, height: 0.1 };
  // Visible until the end of the video, because a busy machine may be late with the next press.
  const text = { ...DEFAULT_TEXT_OVERLAY, id: 'text', startTime: 0, endTime: 8, ...place, text: 'Hello' };
  const editor = await show({ textOverlays: [text] }, (shown) => getActions(shown).overlays.text.openSettings('text'));
  const { transport } = getActions(editor);
  // Tries out a hover and ends it again, so that none is left over for the next check. The result
  // is true only if the hover had no effect and playback is stopped.
  const isHeld = () => {
    transport.hover(6);
    const { hoverPreview } = editor.getView();
    transport.endHover();
    return hoverPreview === null && !editor.store.getSnapshot().isPlaying;
  };
  expect(isHeld()).toBe(false);
  // Starts playback first, so that the next check proves that the drag stopped it.
  editor.store.setIsPlaying(true);
  const release = await grab(button('Text overlay').element(), { x: 50, y: 20 });
  expect(isHeld()).toBe(true);
  await release();
  expect(isHeld()).toBe(false);

  editor.store.setIsPlaying(true);
  await button('Text overlay').dblClick();
  await expect.element(page.getByRole('textbox')).toHaveFocus();
  expect(isHeld()).toBe(true);
  await userEvent.keyboard('{Escape}');
  expect(isHeld()).toBe(false);
});

test('overlays are hidden on a title card, and show at their own time when paused after it', async () => {
  // Begins at second 4, the recording time that `onCard` sets. An overlay chosen by that time
  // alone would therefore show on the card.
  const image = { id: 'image', startTime: 4, endTime: 6, ...box, src: RED };
  const editor = await show({ fillerBlocks: [card], imageOverlays: [image] }, onCard);
  await expect.poll(() => colorAt(0.3, 0.3)).toBe('blue');
  expect(button('Image overlay').query()).toBeNull();
  // Second 5 of the recording lies within the image's time, although the card before it moves that
  // moment to second 10 of the timeline.
  editor.store.patch({ isInFillerPeriod: false, currentTime: 5 });
  await expect.poll(() => colorAt(0.3, 0.3)).toBe('red');
  await expect.element(button('Image overlay')).toBeInTheDocument();
});

test("a card's main text goes into the project at the release, and an empty one never sends its placeholder", async () => {
  const editor = await show({ fillerBlocks: [{ ...card, text: '' }] }, onCard);
  const before = editor.getDocument();
  const start = centreOf(button('Title card text').element());
  const release = await grab(button('Title card text').element(), { x: 96, y: -108 });
  await expect.poll(() => centreOf(button('Title card text').element()).x).toBeCloseTo(start.x + 96, 0);
  // Compares identity: the text has already moved on screen, but the project must not have been
  // edited at all yet.
  expect(editor.getDocument()).toBe(before);
  await release();
  // 96 pixels are 0.1 of the width and −108 pixels are −0.2 of the height, so the text goes from
  // the middle to 0.6 and 0.3.
  expect(editor.getDocument().fillerBlocks[0]).toMatchObject({ textPositionX: near(0.6), textPositionY: near(0.3) });

  await button('Title card text').dblClick();
  await userEvent.keyboard('Part two');
  expect(editor.getDocument().fillerBlocks[0]?.text).toBe('Part two');
});

test('typing replaces the text of a new card, and continues one that was written before', async () => {
  const editor = await show({ fillerBlocks: [{ ...card, text: DEFAULT_FILLER_BLOCK.text }] }, onCard);
  // The order matters. The first round replaces the default text, and the second finds the text
  // that the first one wrote and adds to it.
  for (const [typed, text] of [
    ['Part', 'Part'],
    [' two', 'Part two'],
  ] as const) {
    await button('Title card text').dblClick();
    await userEvent.keyboard(typed);
    expect(editor.getDocument().fillerBlocks[0]?.text).toBe(text);
    await userEvent.keyboard('{Escape}');
  }
});

test("a card's image grows from its edge in units of the composition", async () => {
  const layers = [{ ...DEFAULT_FILLER_IMAGE_LAYER, id: 'logo', src: RED }];
  const editor = await show({ fillerBlocks: [{ ...card, layers }] }, onCard);
  await button('Title card image').click();
  await drag(handle('e'), { x: 50, y: 0 });
  const [layer] = getFillerLayers(editor.getDocument().fillerBlocks[0]!);
  // 50 pixels on screen are 100 units, so the width grows from 200 to 300, and the height with it.
  // The position is that of the centre, which moves by half of that, 50 units, because the left
  // edge stays.
  expect(layer).toMatchObject({ width: 300, height: 300, positionX: near(0.5 + 50 / 1920), positionY: near(0.5) });
});

test("the box of a card's layer follows its entrance, and both stand still while it is held", async () => {
  const animationSettings = { duration: 2, offsetY: 200, scaleFrom: 0.5 };
  const layers = [
    { ...DEFAULT_FILLER_IMAGE_LAYER, id: 'logo', src: RED, animation: 'scale' as const, animationSettings },
  ];
  const editor = await show({ fillerBlocks: [{ ...card, animationStyle: 'none', layers }] }, onCard);
  const shown = () => button('Title card image').element().getBoundingClientRect();
  // The card begins at second 4 of the timeline, so `offset` counts seconds since the card
  // appeared.
  const goTo = (offset: number) => editor.store.patch({ seekTimelinePos: 4 + offset });
  await expect.poll(() => shown().width).toBeCloseTo(100, 0);
  const { bottom } = shown();

  // Halfway through the animation, an eighth of the movement is left.
  goTo(1);
  // The scale starts at 0.5, so an eighth of the missing half is 0.0625, and 100 pixels become
  // 93.75.
  await expect.poll(() => shown().width).toBeCloseTo(93.75, 0);
  // The offset of 200 units is 100 pixels, of which an eighth, 12.5, is left. The box is also 6.25
  // pixels smaller around its centre, which lifts its bottom by 3.125.
  expect(shown().bottom).toBeCloseTo(bottom + 12.5 - 3.125, 0);

  const release = await grab(button('Title card image').element(), { x: 0, y: 0 });
  goTo(2.5);
  // Polling would succeed at once here, because nothing is supposed to change. Two frames give a
  // wrong movement time to show.
  await new Promise<void>((resolve) => afterTwoFrames(resolve));
  // 0.602 of the height is about 325 pixels. That is below the image's bottom at rest, 320, but
  // above its bottom while held, about 329, so this pixel shows whether the canvas stands still
  // along with the box.
  expect([shown().width, colorAt(0.5, 0.602)]).toEqual([expect.closeTo(93.75, 0), 'other']);
  await release();
  await expect.poll(() => [shown().bottom, colorAt(0.5, 0.602)]).toEqual([expect.closeTo(bottom, 0), 'blue']);
});

test.each(['screenshot', 'canvas'] as const)(
  'a corner crops the %s under a magnifier, and the crop moves whole',
  async (cropTarget) => {
    const editor = await show({ settings: DEFAULT_PROJECT_SETTINGS }, (shown) =>
      shown.setView({ isCropMode: true, cropTarget }),
    );
    const region = () => editor.getDocument()[cropTarget === 'canvas' ? 'canvasCropRegion' : 'cropRegion'];
    const crop = () => document.querySelector('[data-crop-region]')!;
    const { width, height } = crop().getBoundingClientRect();
    // The canvas crop covers the whole preview. The screenshot crop covers only the video, which
    // has about 57 pixels of padding on each side.
    expect(width).toBeCloseTo(cropTarget === 'canvas' ? 960 : 846.2, 0);
    await expect.element(page.getByText('Drag corners or edges to crop')).toBeVisible();

    const release = await grab(handle('nw'), { x: width / 4, y: height / 2 });
    // The second canvas is the magnifier. It exists only while the corner is held, as the last
    // check of this test confirms.
    await expect.poll(() => document.querySelectorAll('canvas').length).toBe(2);
    await release();
    expect(region()).toEqual({ x: near(0.25), y: near(0.5), width: near(0.75), height: near(0.5) });
    // 400 pixels are more than the free space to the left, so the region stops at 0. Its size must
    // not shrink there.
    await drag(crop(), { x: -400, y: 0 });
    expect(region()).toEqual({ x: 0, y: near(0.5), width: near(0.75), height: near(0.5) });
    expect(document.querySelectorAll('canvas')).toHaveLength(1);
  },
);

test('Escape during a drag on the picture takes it back', async () => {
  const editor = await show({ blurOverlays: [{ id: 'blur', ...span, ...box }] }, (shown) =>
    getActions(shown).overlays.blur.openSettings('blur'),
  );
  const before = editor.getDocument();
  // Functions instead of elements, because each round has to find what is on the page after the
  // mode has changed or a drag was taken back.
  const elements: (() => Element)[] = [() => button('Blur overlay').element(), () => handle('e'), () => handle('nw')];
  for (const isCropMode of [false, true]) {
    editor.setView({ isCropMode });
    // In crop mode, the blur box is left out and only the two handles are dragged.
    for (const find of elements.slice(isCropMode ? 1 : 0)) {
      await expect.poll(find).not.toBeNull();
      // The crop region already reaches the right edge, so in crop mode its right handle can only
      // change something by going left.
      const release = await grab(find(), { x: isCropMode ? -40 : 40, y: 30 });
      // Makes sure that the drag had an effect, since otherwise the comparison after Escape would
      // prove nothing.
      expect(editor.getDocument()).not.toEqual(before);
      await userEvent.keyboard('{Escape}');
      // The button is released after Escape, and this must not write the cancelled change after
      // all.
      await release();
      expect(editor.getDocument()).toEqual(before);
    }
  }
  // Escape was used up by the drags: it has neither closed the crop mode nor cleared the
  // selection.
  expect([editor.getSelection().selectedBlurOverlayId, editor.getView().isCropMode]).toEqual(['blur', true]);
});

test('a click on an enlarged, cropped and framed picture aims a zoom at what was clicked', async () => {
  const zoom = { id: 'zoom', startTime: 0, endTime: 4, centerX: 0.5, centerY: 0.5, zoomLevel: 2 } as const;
  const spot = { id: 'spot', ...span, x: 0.55, y: 0.55, width: 0.02, height: 0.02, src: RED };
  const editor = await show(
    {
      settings: DEFAULT_PROJECT_SETTINGS,
      zoomPoints: [{ ...zoom, mode: 'manual', zoomPositionMode: 'video-based' }],
      cropRegion: { x: 0.1, y: 0.1, width: 0.8, height: 0.8 },
      canvasCropRegion: { x: 0.2, y: 0.1, width: 0.8, height: 0.8 },
      imageOverlays: [spot],
    },
    (shown) => shown.selection.selectZoom('zoom'),
  );
  // The overlay's box tells where 0.55 of the video lies on screen, so the test needn't calculate
  // the combined effect of zoom, both crops and padding.
  const [stage, mark] = [canvas(), button('Image overlay').element()].map((element) => element.getBoundingClientRect());
  // Clicks just beside the image overlay, which would take the click itself.
  await userEvent.click(canvas().parentElement!, {
    position: { x: mark!.x - stage!.x - 2, y: mark!.y - stage!.y - 2 },
  });
  expect(editor.getDocument().zoomPoints[0]).toMatchObject({ centerX: near(0.55), centerY: near(0.55) });
});

test("a manual zoom's centre is set by a click, kept on the video, and moved by its handle", async () => {
  // The zoom begins after second 2, so the picture isn't enlarged and distances on screen convert
  // directly to fractions of the video.
  const zoom = { id: 'zoom', startTime: 5, endTime: 7, centerX: 0.5, centerY: 0.5, zoomLevel: 2 } as const;
  const editor = await show(
    { settings: DEFAULT_PROJECT_SETTINGS, zoomPoints: [{ ...zoom, mode: 'manual', zoomPositionMode: 'video-based' }] },
    (shown) => shown.selection.selectZoom('zoom'),
  );
  // 10 pixels from the left is still in the padding, so the centre is kept at the video's edge, 0.
  // The height of 270 pixels is the middle.
  await userEvent.click(canvas().parentElement!, { position: { x: 10, y: 270 } });
  expect(editor.getDocument().zoomPoints[0]).toMatchObject({ centerX: 0, centerY: near(0.5) });
  // The video is about 846 × 476 pixels within its padding, so this moves the centre by half the
  // width and a quarter of the height.
  await drag(button('Zoom center').element(), { x: 423, y: 119 });
  expect(editor.getDocument().zoomPoints[0]).toMatchObject({ centerX: near(0.5), centerY: near(0.75) });
});

test('the caption block moves and narrows; Escape lets go of it and then closes its settings', async () => {
  const editor = await show({ showSubtitles: true }, (shown) => shown.setView({ captionSettingsOpen: true }));
  const block = () => button('Caption block').element().getBoundingClientRect();
  await button('Caption block').click();
  const start = block();
  const stored = editor.getDocument();
  const release = await grab(handle('w'), { x: 100, y: 0 });
  await expect.poll(() => block().width).toBeCloseTo(start.width - 100, 0);
  await userEvent.keyboard('{Escape}');
  await release();
  // Both the block on screen and the stored project have to be back, even though the button was
  // released only after Escape.
  expect([block().width, editor.getDocument()]).toEqual([start.width, stored]);

  await drag(button('Caption block').element(), { x: 0, y: -100 });
  expect([block().x, block().y]).toEqual([expect.closeTo(start.x, 0), expect.closeTo(start.y - 100, 0)]);
  // Dragging by the whole width would leave nothing of the block. It stops at a `maxWidth` of 80,
  // and its right side stays in place.
  await drag(handle('w'), { x: start.width, y: 0 });
  expect([block().right, editor.getDocument().activeSubtitlePreset.maxWidth]).toEqual([
    expect.closeTo(start.right, 0),
    80,
  ]);

  await userEvent.keyboard('{Escape}');
  // The first Escape only lets go of the block, so its handles vanish while the settings stay
  // open.
  expect([handle('w'), editor.getView().captionSettingsOpen]).toEqual([null, true]);
  await userEvent.keyboard('{Escape}');
  expect(editor.getView().captionSettingsOpen).toBe(false);
});
