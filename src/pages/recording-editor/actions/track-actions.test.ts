/*
 * Checks zooms, overlays, title cards, sound and cameras while the clips under them are trimmed,
 * split, moved, sped up or deleted. The tests give commands to a sample editor and read the
 * project, the drawn overlays or the input of an export. Many expected values mix several clocks:
 * the time of the recording, the time of the video with its gaps, and the output time, which
 * leaves out gaps and counts title cards and speed. Sizes and positions are mostly fractions of
 * the frame, so a crop or another shape of clip changes the numbers of something that looks the
 * same.
 */
import { describe, expect, test } from 'vitest';
import type { CropRegion } from '#contracts/base/geometry';
import { DEFAULT_CAMERA_SETTINGS } from '#contracts/capture/camera-bubble';
import type { AudioSettings } from '#contracts/project/audio-settings';
import type { BlurOverlay } from '#contracts/project/overlays';
import type { FrameSettings } from '#contracts/project/project-settings';
import { getCameraSegmentOpacity } from '#render-model/frame/camera-bubble-track';
import { getBlurOverlayOpacity } from '#render-model/overlays/blur-overlay-render';
import { fitImageOverlay } from '#render-model/overlays/overlay-frame';
import { isActiveAt } from '#render-model/overlays/overlay-time';
import { normalizeTextOverlayGeometry } from '#render-model/text/text-overlay-geometry';
import { getTextOverlayOpacity } from '#render-model/text/text-overlay-render';
import type { Span } from '#render-model/timeline/timeline-spans';
import { getFillerLayers } from '#render-model/title-cards/title-card-layers';
import { getTitleCardTransitionState } from '#render-model/title-cards/title-card-transition';
import { getDrawnBlurs, getShownBlurs } from '../document/drawn-blurs';
import { applyPreset } from '../document/look-edits';
import { getDrawnImages } from '../document/overlay-frames';
import { findById, idsOf } from '../document/pieces';
import { DEFAULT_RECORDING_PRESET } from '../document/project-defaults';
import { hasAudioTrack } from '../editor/editor-state';
import { getExportInput } from '../output/export-input';
import { DEFAULT_EXPORT_SETTINGS } from '../output/export-settings';
import { findCameraClip } from '../preview/playback/camera-sync';
import { createSampleEditor, type Range, rangesOf } from '../testing/sample-editor';
import { addVoiceover } from '../voiceover/place-take';
import { getActions } from './editor-actions';

/**
 * Also spread into overlays and clips, so it holds nothing but the two times.
 */
const span = (startTime: number, endTime: number) => ({ startTime, endTime });

describe('zooms', () => {
  test('may touch but not overlap, and hold when the next one or the end is near', () => {
    const { zooms, project } = createSampleEditor();
    // The second range overlaps the first by a hundredth of a second and is refused, so four zooms
    // remain. The range from 6 touches the one before it and is accepted.
    for (const range of [span(1, 3), span(2.99, 5), span(3.5, 6), span(6, 8), span(17, 19.95)]) zooms.add(range);
    const holds = () => project().zoomPoints.map(({ holdZoom }) => holdZoom);
    const [first, second] = project().zoomPoints.map(({ id }) => id);
    // The first zoom holds over the half second up to 3.5, and the second touches the third. The
    // third has nine seconds until 17 and lets go. The last ends 0.05 seconds before the end of
    // the video.
    expect(holds()).toEqual([true, true, undefined, true]);
    zooms.update(second!, { startTime: 4, holdZoom: false });
    // The start at 4 leaves a whole second behind the first zoom, which is too much to hold. A
    // false that was set by hand stays false, although the next zoom touches.
    expect(holds()).toEqual([undefined, false, undefined, true]);

    // An end at 4.5 would reach into the zoom that now begins at 4, so the change is refused.
    expect(zooms.update(first!, { endTime: 4.5, zoomLevel: 2 })).toBe(false);
    // Values out of range are limited and not refused: the level to 2.5, the centre to 1 and the
    // padding to -80.
    zooms.update(first!, { zoomLevel: 4, centerX: 1.3, snapToVideoEdgePadding: -200 });
    expect(project().zoomPoints[0]).toMatchObject({ zoomLevel: 2.5, centerX: 1, snapToVideoEdgePadding: -80 });
  });

  type Sample = ReturnType<typeof createSampleEditor>;
  // In each row a zoom from 4 to 12 lies over three clips that meet at 5 and 9. The ranges are
  // those that remain after the edit.
  test.each<[string, (editor: Sample) => void, Range[]]>([
    ['go on over a cut', ({ segments }) => segments.remove('b'), [[4, 12]]],
    ['end with their footage', ({ segments }) => segments.remove('c'), [[4, 9]]],
    [
      'are divided at a title card',
      ({ addCard }) => addCard(1),
      [
        [4, 5],
        [5, 12],
      ],
    ],
    [
      'stay with a clip that is moved away',
      ({ segments }) => segments.move('b', 2),
      [
        [4, 5],
        [5, 9],
        [9, 12],
      ],
    ],
    [
      'leave out what is too short to be seen',
      ({ segments, addCard }) => {
        // The card divides the zoom at 11.5. The half second behind it is too short to be seen and
        // is left out.
        segments.split(11.5);
        addCard(3);
      },
      [[4, 11.5]],
    ],
    [
      'are deleted with their footage if only a short rest is left',
      ({ segments }) => {
        // Of the eight seconds, only the one from 4 to 5 has footage left, and no other zoom
        // follows for which it could hold the view.
        segments.remove('b');
        segments.remove('c');
      },
      [],
    ],
    [
      'leave a short rest where it holds the view until the next one',
      ({ zooms, segments, segmentIds }) => {
        // The same short rest stays here. With the footage from 5 to 12 gone, the next zoom
        // follows it directly, and the view stays zoomed in across the cut.
        zooms.add(span(12, 14));
        segments.split(12);
        // The ids are read once before the loop. Reading them again after the first removal would
        // pick another clip.
        for (const id of segmentIds().slice(1, 3)) segments.remove(id);
      },
      [
        [4, 5],
        [12, 14],
      ],
    ],
    [
      'stay if the footage between their ends is deleted, which may be recovered',
      ({ segments, segmentIds }) => {
        // Footage is left under both ends, from 4 to 5 and from 11.7 to 12. The zoom keeps its
        // full range, so it fits again if the footage between comes back.
        segments.split(11.7);
        for (const id of segmentIds().slice(1, 3)) segments.remove(id);
      },
      [[4, 12]],
    ],
    [
      'stay short if somebody has shortened them',
      ({ zooms, segments, project }) => {
        // This zoom was made 0.8 seconds long by hand, so its length is no reason to delete it.
        zooms.update(project().zoomPoints[0]!.id, { startTime: 4, endTime: 4.8 });
        segments.remove('b');
      },
      [[4, 4.8]],
    ],
  ])('%s', (_what, edit, expected) => {
    const editor = createSampleEditor([
      [0, 5],
      [5, 9],
      [9, 20],
    ]);
    editor.zooms.add(span(4, 12));
    edit(editor);
    expect(rangesOf(editor.project().zoomPoints)).toEqual(expected);
  });

  test('hold over a pause that was cut out, but not where another clip plays between', () => {
    const { zooms, segments, project } = createSampleEditor([
      [0, 5],
      [5, 9],
      [9, 20],
    ]);
    const holds = () => project().zoomPoints.map(({ holdZoom }) => holdZoom);
    for (const range of [span(2, 5), span(9.5, 12)]) zooms.add(range);
    expect(holds()).toEqual([undefined, undefined]);
    // Before this, the four seconds of "b" play between the zooms. Without them only the half
    // second from 9 to 9.5 does, and the first zoom holds over it.
    segments.remove('b');
    expect(holds()).toEqual([true, undefined]);
    // "c" now plays before "a". The second zoom is no longer followed by the first at once, as the
    // rest of "c" plays between them.
    segments.move('c', 0);
    expect(holds()).toEqual([undefined, undefined]);
    // The first zoom now ends with the video, but footage that was recorded later plays before it.
    zooms.remove(project().zoomPoints[1]!.id);
    expect(holds()).toEqual([undefined]);
    // This zoom ends with the recording, but an earlier clip plays after it.
    zooms.add(span(15, 20));
    expect(holds()).toEqual([undefined, undefined]);
  });

  test('are cut and pasted with as much footage as they covered', () => {
    const { zooms, clipboard, transport, editor, project } = createSampleEditor([
      [0, 5],
      [9, 14],
      [17, 20],
    ]);
    // Covers 3 to 5 and 9 to 11, which is four seconds of footage, although the range spans eight.
    zooms.add(span(3, 11));
    clipboard.cut();
    // From 12, the four seconds are 12 to 14 and 17 to 19. From 18, only two seconds are left, so
    // the zoom begins earlier, with 13 to 14 and 17 to 20.
    for (const [playhead, expected] of [
      [12, [12, 19]],
      [18, [13, 20]],
    ] as const) {
      transport.seek(playhead);
      clipboard.pasteCutItem(editor.getView().copiedTimelineItem!);
      expect(rangesOf(project().zoomPoints)).toEqual([expected]);
      // Takes the zoom away again, so that the next round pastes onto an empty track.
      clipboard.cut();
    }
  });
});

describe('overlays', () => {
  // The last clip lasts half a second, which is less than the shortest overlay.
  const SCRAP_AT_END: Range[] = [
    [0, 5],
    [8, 8.5],
  ];
  // Six clips of one second each, with two seconds removed between one and the next: 0 to 1, 3 to
  // 4 and so on up to 15 to 16.
  const CUT_EACH_SECOND = Array.from({ length: 6 }, (_, index): Range => [3 * index, 3 * index + 1]);

  // Ten seconds of footage give 2.2 seconds, which is 22 percent. For four seconds that would be
  // 0.88, so the shortest length of one second applies. Over the cuts, six seconds give 1.32, made
  // up of 3.5 to 4 and 6 to 6.82. An overlay cannot cross a title card, so the half second behind
  // the card is passed over and the overlay lands at the start.
  test.each<[string, Range[], number, Range[], cardSlot?: number]>([
    ['a short video gets the shortest', [[0, 4]], 1, [[1, 2]]],
    ['the length follows the footage', [[0, 10]], 1, [[1, 3.2]]],
    ['near the end it starts earlier', [[0, 10]], 9.5, [[8.4, 10]]],
    ['it starts before a cut if little footage follows', SCRAP_AT_END, 8.2, [[4.5, 8.5]]],
    ['it goes on over cuts', CUT_EACH_SECOND, 3.5, [[3.5, 6.82]]],
    ['a scrap of footage behind a title card passes it on, round to the start', SCRAP_AT_END, 8.2, [[0, 1]], 1],
    ['without room there is none', [[0, 0.5]], 0, []],
  ])('%s', (_what, footage, playhead, expected, cardSlot) => {
    const { overlays, transport, project, addCard } = createSampleEditor(footage);
    if (cardSlot !== undefined) addCard(cardSlot);
    transport.seek(playhead);
    overlays.blur.addAtPlayhead();
    expect(rangesOf(project().blurOverlays)).toEqual(expected);
  });

  test('a third one goes after the two that show, and opens its settings', () => {
    const { overlays, project, editor } = createSampleEditor([[0, 10]]);
    overlays.blur.addAtPlayhead();
    // The new area is centred: (1 - 0.125) / 2 = 0.4375.
    expect(project().blurOverlays[0]).toMatchObject({ width: 0.125, x: 0.4375 });
    expect(editor.getView().editedOverlayKind).toBeNull();
    overlays.text.addAtPlayhead();
    overlays.image.addAtPlayhead();
    // The blur and the text both show from 0 to 2.2, so the image begins where they end. A blur
    // leaves the settings closed, while an image opens them.
    expect(rangesOf(project().imageOverlays)).toEqual([[2.2, 4.4]]);
    expect(editor.getView().editedOverlayKind).toBe('image');
    expect(editor.getSelection().selectedSegmentId).toBe('a');
  });

  test('at the end of a title card, one goes to the footage that follows', () => {
    const { overlays, transport, segments, segmentIds, project, editor } = createSampleEditor([[0, 20]]);
    segments.split(5, true);
    // Second 5 is both the end of the first half and the start of the second. The overlay and the
    // selection must go to the second half. It lasts 3.3 seconds, which is 22 percent of the 15
    // seconds behind the card.
    transport.seek(5);
    overlays.blur.addAtPlayhead();
    expect(rangesOf(project().blurOverlays)).toEqual([[5, 8.3]]);
    expect(editor.getSelection().selectedSegmentId).toBe(segmentIds()[1]);
  });

  test('a blurred area stays on what it hides when the video is cropped, and comes back with the whole video', () => {
    const { overlays, crop, project } = createSampleEditor();
    overlays.blur.addAtPlayhead();
    const { id } = project().blurOverlays[0]!;
    overlays.blur.resize(id, { x: 0.5, y: 0.2, width: 0.25, height: 0.1 });
    crop.setRegion({ x: 0.25, y: 0.25, width: 0.5, height: 0.5 });
    const near = (value: number) => expect.closeTo(value, 9);
    // The region begins at 0.25 and is half as wide as the video, so x is (0.5 - 0.25) / 0.5 = 0.5
    // and y is (0.2 - 0.25) / 0.5 = -0.1. The video shows twice as large, and so the cells grow
    // from 14 to 28.
    expect(project().blurOverlays[0]).toMatchObject({
      x: near(0.5),
      y: near(-0.1),
      width: near(0.5),
      height: near(0.2),
      pixelSize: near(28),
    });
    // Leaves the area wholly outside the picture. Its place must survive that, since removing the
    // crop brings it back into view.
    crop.setRegion({ x: 0.9, y: 0, width: 0.1, height: 1 });
    crop.setRegion(null);
    expect(project().blurOverlays[0]).toMatchObject({
      x: near(0.5),
      y: near(0.2),
      width: near(0.25),
      height: near(0.1),
      pixelSize: near(14),
    });
  });

  test('a crop of the canvas goes on cutting off the same part of the video, and goes with another ratio', () => {
    const { crop, look, editor, project } = createSampleEditor();
    // Settings are replaced as a whole group, so the current frame is spread in first to keep its
    // other fields.
    const setFrame = (frame: Partial<FrameSettings>) =>
      look.updateSettings({ video: { ...project().settings.video, ...frame } });
    setFrame({ aspectRatio: '16:9', padding: 0 });
    // Switches back to the screenshot at the end, because the plain `setRegion` calls below are
    // meant to crop the video and not the canvas.
    const setCanvasCrop = (region: CropRegion) => {
      crop.setTarget('canvas');
      crop.setRegion(region);
      crop.setTarget('screenshot');
    };
    const drawn = { x: 0.4, y: 0, width: 0.6, height: 1 };
    setCanvasCrop(drawn);
    const start = () => project().canvasCropRegion?.x;
    // This padding halves the size of the video.
    setFrame({ padding: 270 });
    // The video now fills the middle half of the canvas, from 0.25 to 0.75. The crop began at 0.4
    // of the video, which is at 0.25 + 0.4 / 2 = 0.45 of the canvas.
    expect(start()).toBeCloseTo(0.25 + 0.4 / 2, 9);
    setFrame({ padding: 0 });
    // The drag passes 0.6, beyond the start of the canvas crop at 0.4, and returns. Only the last
    // region may count: it begins at 0.2 and is 0.8 wide, so the crop starts at (0.4 - 0.2) / 0.8
    // = 0.25.
    const endDrag = editor.beginDrag();
    for (const x of [0.2, 0.6, 0.2]) crop.setRegion({ x, y: 0, width: 1 - x, height: 1 - x });
    endDrag(true);
    expect(start()).toBeCloseTo((0.4 - 0.2) / 0.8, 9);
    // The new canvas is smaller but has the same ratio of 16:9, so the crop keeps its fraction.
    setFrame({ aspectRatio: 'custom', customCanvasWidth: 960, customCanvasHeight: 540 });
    expect(start()).toBeCloseTo(0.25, 9);
    // Keeps just the left 40 percent of the video, which is the part that the canvas crop cuts
    // off. Nothing would be left to show, so the export goes without the canvas crop. The crop
    // itself is kept and returns exactly as drawn.
    crop.setRegion({ x: 0, y: 0, width: 0.4, height: 0.4 });
    expect(getExportInput(editor.getState(), DEFAULT_EXPORT_SETTINGS).canvasCropRegion).toBeNull();
    crop.setRegion(null);
    expect(project().canvasCropRegion).toEqual(drawn);

    // Dragging the slider may pass a padding that leaves no room for the video.
    setFrame({ padding: 300 });
    // On a canvas 540 pixels high, a padding of 135 leaves 270 pixels, which is half. The start is
    // at 0.45 again, so the padding in between has lost nothing.
    setFrame({ padding: 135 });
    expect(start()).toBeCloseTo(0.25 + 0.4 / 2, 9);
    const redrawn = { ...project().canvasCropRegion!, x: 0.3 };
    setCanvasCrop(redrawn);
    // A crop that was just drawn by hand is its own original, so no separate record of it is kept.
    expect(project().canvasCropRegion).not.toHaveProperty('drawn');
    // Moves the crop as an earlier version of the application would, which leaves the field `drawn` unchanged.
    editor.edit((document) => ({ ...document, canvasCropRegion: redrawn }));
    setFrame({ padding: 0 });
    // The crop was moved to 0.3 while the video filled 0.25 to 0.75. That is (0.3 - 0.25) / 0.5 =
    // 0.1 of the video, and the stale field must not win over it.
    expect(start()).toBeCloseTo((0.3 - 0.25) / 0.5, 9);
    setFrame({ aspectRatio: '9:16' });
    expect(project().canvasCropRegion).toBeNull();
  });

  test('a text that was placed by hand ends where one move of the crop puts it, however the drag went', () => {
    // Runs one drag through the given widths in a fresh editor and returns the box of the text.
    // Comparing two runs shows whether the steps in between leave a trace. The text is moved
    // first, so that it counts as placed by hand.
    const cropBy = (...widths: number[]) => {
      const { overlays, crop, editor, project } = createSampleEditor(undefined, {
        sourceDimensions: [{ width: 1920, height: 1080 }],
      });
      overlays.text.addAtPlayhead();
      overlays.text.move(project().textOverlays[0]!.id, 0.1, 0.2);
      const endDrag = editor.beginDrag();
      for (const width of widths) crop.setRegion({ x: 0, y: 0, width, height: 1 });
      endDrag(true);
      const { x, y, width, height } = project().textOverlays[0]!;
      return { x, y, width, height };
    };
    expect(cropBy(0.8, 0.5, 0.5)).toEqual(cropBy(0.5));
    expect(cropBy(0.5, 1)).toEqual(cropBy(1));
  });

  test('a blurred area hides all of its span, and its fades leave out the clip next to it', () => {
    const place = { id: 'blur', x: 0, y: 0, width: 1, height: 1 };
    // The ranges lie away from the cut at 10, directly before it, directly behind it, and a tenth
    // of a second behind it.
    const fades = [span(2, 4), span(8, 10), span(10, 12), span(10.1, 12)].map((time) => ({
      ...{ ...place, ...time },
      animationStyle: 'fade' as const,
    }));
    const blurs: BlurOverlay[] = [...fades, { ...place, ...span(8, 10), animationStyle: 'none' }];
    const { project } = createSampleEditor([
      [0, 10],
      [10, 20],
    ]);
    // Looks at one blur alone, in the form in which it is drawn. The rounding removes the noise of
    // floating-point sums, so that exact values can be compared.
    const opacityAt = (blur: BlurOverlay, time: number) => {
      const [drawn] = getDrawnBlurs({ ...project(), blurOverlays: [blur] });
      return isActiveAt(drawn!, time) ? Number(getBlurOverlayOpacity(drawn!, time).toFixed(6)) : 0;
    };
    // Samples a blur shortly before its start, at its start, shortly before its end, at its end
    // and shortly behind its end.
    const opacities = blurs.map((blur) =>
      [blur.startTime - 0.1, blur.startTime, blur.endTime - 0.00001, blur.endTime, blur.endTime + 0.1].map((time) =>
        opacityAt(blur, time),
      ),
    );
    // The first row shows that the fades lie outside the span: the blur is complete from start to
    // end and half visible a tenth of a second beyond. In the second and third row the fade stops
    // at the cut, so nothing shows on the neighbouring clip. The last row has no fades and ends
    // exactly with its span.
    expect(opacities).toEqual([
      [0.5, 1, 1, 1, 0.5],
      // Beside a cut, the content is hidden for as long as the fades would last.
      [1, 1, 1, 0, 0],
      [0, 1, 1, 1, 1],
      [1, 1, 1, 1, 1],
      [0, 1, 1, 0, 0],
    ]);
  });

  test('a new image just before a cut is shown where its entrance has ended', () => {
    const { overlays, transport, editor } = createSampleEditor([
      [0, 5],
      [12, 20],
    ]);
    transport.seek(4.9);
    overlays.image.addAtPlayhead();
    // The image begins at 4.9. A tenth of a second plays up to the cut at 5 and 0.9 seconds from
    // 12, so the playhead stands one second of footage behind the start.
    expect(editor.store.getSnapshot().currentTime).toBeCloseTo(12.9, 5);
  });

  test('an export hides the first and last picture under a blurred area completely, but none of the next clip', () => {
    const { project, editor } = createSampleEditor([
      [0, 10],
      [10, 20],
    ]);
    const blurOverlays = [span(0.02, 9.98), span(2, 4), span(10, 12)].map((time, index) => ({
      ...{ id: `${index}`, x: 0, y: 0, width: 1, height: 1, ...time },
      animationStyle: 'none' as const,
    }));
    editor.edit((document) => ({ ...document, blurOverlays }));
    const exported = getExportInput(editor.getState(), DEFAULT_EXPORT_SETTINGS).blurOverlays;
    // In an export, the spans grow by up to 0.05 seconds on either side but stop at the edges of
    // their clip. The area that begins at the cut at 10 therefore grows at its end alone. The
    // preview further down keeps the exact spans.
    expect(rangesOf(exported)).toEqual([
      [0, 10],
      [1.95, 4.05],
      [10, 12.05],
    ]);
    expect(rangesOf(getDrawnBlurs(project()))).toEqual([
      [0.02, 9.98],
      [2, 4],
      [10, 12],
    ]);
  });

  test('a blurred area hides as much of the video once that shows larger, in any shape', () => {
    const { overlays, crop, project, editor } = createSampleEditor();
    // A video in portrait format, 540 by 1080. It fits the height of the 16:9 canvas without
    // enlargement.
    editor.edit((document) => ({ ...document, sourceVideoDimensions: { width: 540, height: 1080 } }));
    const { updateSettings } = getActions(editor).look;
    const setFrame = (frame: Partial<FrameSettings>) =>
      updateSettings({ video: { ...project().settings.video, ...frame } });
    setFrame({ aspectRatio: '16:9', padding: 0 });
    overlays.blur.addAtPlayhead();
    const sizeAfter = (edit: () => void) => {
      edit();
      return Number(project().blurOverlays[0]!.pixelSize!.toFixed(6));
    };
    // Half the height leaves a square of 540 pixels, which grows to 1080 and doubles the cells
    // from 14 to 28. A padding of 270 leaves 540 pixels of height, so the square is back at its
    // own size.
    expect(sizeAfter(() => crop.setRegion({ x: 0, y: 0, width: 1, height: 0.5 }))).toBe(28);
    expect(sizeAfter(() => setFrame({ padding: 270 }))).toBe(14);
    // The canvas is now narrow, and the width limits the square: 608 / 540 times 14 is about
    // 15.76. Without the crop, the height limits the video again and the cells return to 14.
    expect(sizeAfter(() => setFrame({ padding: 0, aspectRatio: '9:16' }))).toBeCloseTo(15.76, 2);
    expect(sizeAfter(() => crop.setRegion(null))).toBe(14);
  });

  const POINTS_480 = { width: 480, height: 270 };
  const CURSOR_480 = { positions: [], screenWidth: 480, screenHeight: 270 };
  const CLIP_OF_OTHER_SIZE = {
    sourceDimensions: [POINTS_480, { width: 960, height: 540 }],
    videoSegments: [{ id: 'clip', ...span(0, 10), sourceIndex: 1 }],
  };
  // The expected size is 8 times the enlargement of the video, and at least 14. A width of 480
  // points is shown four times as large, which gives 32, and 640 pixels three times, which gives
  // 24. The large video is shown at half size and would get 4, so it gets 14. The imported clip is
  // 960 pixels wide, but these may be 480 points of a sharp display, so it gets 32 and not 16.
  test.each([
    // The size of a blur's cells is in pixels of the canvas, which is 1920 pixels wide.
    ['an area of 480 points on a sharp display', { width: 960, height: 540 }, { displayDimensions: POINTS_480 }, 32],
    ['a whole sharp display of 480 points', { width: 960, height: 540 }, { cursorData: CURSOR_480 }, 32],
    ['a small video from elsewhere', { width: 640, height: 360 }, {}, 24],
    ['a large video from elsewhere', { width: 3840, height: 2160 }, {}, 14],
    ['a small video that a clip was added to', { width: 240, height: 135 }, { cursorData: CURSOR_480 }, 64],
    [
      'an imported clip, which can be of a sharper display than the first recording',
      { width: 480, height: 270 },
      { ...CLIP_OF_OTHER_SIZE, cursorData: CURSOR_480 },
      32,
    ],
  ])('a new blurred area hides the words in %s', (_, video, pieces, pixelSize) => {
    const { overlays, project, editor } = createSampleEditor();
    // Without padding, the video is as wide as the canvas, and the enlargement is simply 1920
    // divided by its width.
    getActions(editor).look.updateSettings({ video: { ...project().settings.video, padding: 0 } });
    editor.edit((document) => ({ ...document, sourceVideoDimensions: video, ...pieces }));
    overlays.blur.addAtPlayhead();
    expect(project().blurOverlays[0]!.pixelSize).toBeCloseTo(pixelSize, 6);
  });

  test('the cells of a blurred area follow the padding of the clip that it hides', () => {
    const { overlays, segments, look, transport, editor, project } = createSampleEditor([
      [0, 10],
      [10, 20],
    ]);
    const setPadding = (padding: number) => look.updateSettings({ video: { ...project().settings.video, padding } });
    // The padding halves the height of the video. The cells of the new blur over "b" start at 14
    // in this state, and 28 belongs to the full size.
    setPadding(270);
    transport.seek(12);
    overlays.blur.addAtPlayhead();
    const sizeAfter = (edit: () => void) => {
      edit();
      return Number(project().blurOverlays[0]!.pixelSize!.toFixed(6));
    };
    // "b" gets a padding of its own and fills the canvas. From then on, neither the project's
    // padding nor a preset nor the padding of "a" may change the cells.
    expect(sizeAfter(() => segments.setPadding('b', 0))).toBe(28);
    expect(sizeAfter(() => setPadding(64))).toBe(28);
    expect(sizeAfter(() => editor.edit((document) => applyPreset(document, DEFAULT_RECORDING_PRESET)))).toBe(28);
    expect(sizeAfter(() => segments.setPadding('a', 0))).toBe(28);
    // The first of the two paddings leaves no room for the video.
    for (const padding of [540, 270]) setPadding(padding);
    // Without its own padding, "b" follows the project's padding of 270 again and is back at half
    // size.
    expect(sizeAfter(() => segments.setPadding('b', undefined))).toBe(14);
    for (const padding of [540, 0]) setPadding(padding);
    expect(project().blurOverlays[0]!.pixelSize).toBeCloseTo(28, 6);
    // Gives clip "a" another scale than clip "b". Moving the blur from one to the other must then change its cells.
    segments.setPadding('a', 270);
    const { id } = project().blurOverlays[0]!;
    expect(sizeAfter(() => overlays.blur.update(id, span(2, 4)))).toBe(14);
    expect(sizeAfter(() => overlays.blur.update(id, span(12, 14)))).toBe(28);
  });

  test('a zoom on a spot of the video stays there when the video is cropped, one in the grid of the frame does not', () => {
    const { zooms, crop, project } = createSampleEditor();
    for (const range of [span(1, 3), span(5, 8)]) zooms.add(range);
    const [spot, grid] = project().zoomPoints.map(({ id }) => id);
    const aim = { mode: 'manual', centerX: 0.6, centerY: 0.5 } as const;
    // The crop keeps the right half. The spot at 0.6 of the video is then at (0.6 - 0.5) / 0.5 =
    // 0.2, while an aim in the frame's grid stays at 0.6 whatever the frame shows.
    zooms.update(spot!, { ...aim, zoomPositionMode: 'video-based' });
    zooms.update(grid!, { ...aim, zoomPositionMode: 'precise' });
    crop.setRegion({ x: 0.5, y: 0, width: 0.5, height: 1 });
    expect(project().zoomPoints.map(({ centerX }) => centerX)).toEqual([expect.closeTo(0.2, 9), 0.6]);
  });

  test('a picture keeps its shape and its corner when the video is cropped', () => {
    const { overlays, crop, project } = createSampleEditor();
    overlays.image.addAtPlayhead();
    const { id } = project().imageOverlays[0]!;
    overlays.image.resize(id, { x: 0.8, y: 0, width: 0.2, height: 0.2 });
    const near = (value: number) => expect.closeTo(value, 9);
    crop.setRegion({ x: 0, y: 0, width: 0.5, height: 1 });
    // The frame is half as wide now, so an unchanged picture takes up 0.4 of it. It stood at the
    // right edge and still does: 0.6 + 0.4 = 1. The height of the frame did not change.
    expect(project().imageOverlays[0]).toMatchObject({ x: near(0.6), y: 0, width: near(0.4), height: 0.2 });
    crop.setRegion(null);
    expect(project().imageOverlays[0]).toMatchObject({ x: near(0.8), width: near(0.2) });
  });

  describe('over clips of different shapes', () => {
    const clip = (id: string, startTime: number, sourceIndex: number) => ({
      id,
      ...span(startTime, startTime + 10),
      sourceIndex,
    });
    const CLIPS = [
      { width: 2000, height: 1000 },
      { width: 1000, height: 1000 },
    ];
    // Lies over the square clip, so its fractions refer to a frame as wide as it is high.
    const image = { id: 'image', ...span(12, 14), x: 0.1, y: 0, width: 0.2, height: 0.2, src: 'a.png' };
    const near = (value: number) => expect.closeTo(value, 9);
    const createClips = (pieces = {}) =>
      createSampleEditor([], {
        videoSegments: [clip('wide', 0, 0), clip('square', 10, 1)],
        sourceDimensions: CLIPS,
        imageOverlays: [image],
        ...pieces,
      });

    test('a picture is as large as it was on another clip, and is again itself on the way back', () => {
      const { overlays, project } = createClips();
      overlays.image.update('image', span(2, 4));
      // The wide clip has twice the ratio, so the same picture takes up half the fraction, 0.1.
      // Its place keeps the share of the free space: 0.1 of 0.8 is an eighth, and an eighth of 0.9
      // is 0.1125.
      expect(project().imageOverlays[0]).toMatchObject({ x: near(0.1125), width: near(0.1), height: 0.2 });
      overlays.image.update('image', span(12, 14));
      expect(project().imageOverlays[0]).toMatchObject({ x: near(0.1), width: near(0.2), height: 0.2 });
    });

    test.each<
      [string, (sample: ReturnType<typeof createClips>) => void, (sample: ReturnType<typeof createClips>) => void]
    >([
      [
        'comes to a narrower clip',
        ({ overlays }) => overlays.image.update('image', span(12, 14)),
        ({ overlays }) => overlays.image.update('image', span(2, 4)),
      ],
      [
        'is on a video that is cropped',
        ({ crop }) => crop.setRegion({ x: 0, y: 0, width: 0.5, height: 1 }),
        ({ crop }) => crop.setRegion(null),
      ],
    ])('a wide picture that %s is made to fit, and is as wide as before on the way back', (_what, narrow, widen) => {
      const sample = createClips({
        imageOverlays: [{ ...image, ...span(2, 4), x: 0.2, y: 0.3, width: 0.8, height: 0.4 }],
      });
      // Reads the picture as it is drawn, which can differ from what is stored.
      const shown = () => getDrawnImages(sample.project())[0]!;
      narrow(sample);
      // In a square frame the picture would be 1.6 wide. It is limited to 1, and its height
      // shrinks alike from 0.4 to 0.4 / 1.6 = 0.25. It had half of the free height above it, which
      // is now 0.375. The stored size must survive this, or the way back would give a smaller
      // picture.
      expect(shown()).toMatchObject({ x: near(0), y: near(0.375), width: near(1), height: near(0.25) });
      widen(sample);
      expect(shown()).toMatchObject({ x: near(0.2), y: near(0.3), width: near(0.8), height: near(0.4) });
      narrow(sample);
      // Moves the picture while it is shown narrowed. The values refer to the square frame that is
      // passed as 1.
      sample.overlays.image.move('image', 0, 0.1, 1);
      expect(shown()).toMatchObject({ x: near(0), y: near(0.1), width: near(1), height: near(0.25) });
    });

    test('a picture that covers a whole clip also covers a cropped one and a narrower one', () => {
      const { crop, project } = createClips({
        imageOverlays: [{ ...image, ...span(2, 14), x: 0, width: 1, height: 1 }],
      });
      // A picture that covers the frame must leave no border, so it is not shrunk to fit. In a
      // square frame it keeps its full height, is twice as wide as the frame and runs over by half
      // a frame on either side.
      const covers = { x: near(-0.5), y: near(0), width: near(2), height: near(1) };
      expect(fitImageOverlay(getDrawnImages(project())[0]!, 1)).toMatchObject(covers);
      crop.setRegion({ x: 0, y: 0, width: 0.5, height: 1 });
      expect(getDrawnImages(project())[0]).toMatchObject(covers);
    });

    test('a picture follows the pointer on a later clip than its own', () => {
      const { overlays, project } = createClips({ imageOverlays: [{ ...image, ...span(2, 14) }] });
      const shown = () => fitImageOverlay(getDrawnImages(project())[0]!, 1);
      const { x, width } = shown();
      // The picture begins on the wide clip with a width of 0.2. Shown on the square clip at the
      // same height, that is 0.4.
      expect(width).toBeCloseTo(0.4, 9);
      // The pointer is on the square clip, so the position comes in fractions of that frame. The
      // last argument tells this, and the stored values are converted to the clip where the
      // picture begins.
      overlays.image.move('image', x + 0.3, 0, 1);
      expect(shown()).toMatchObject({ x: near(x + 0.3), width: near(0.4), height: near(0.2) });
      overlays.image.resize('image', { x: 0.5, y: 0.5, width: 0.2, height: 0.1 }, 1);
      expect(shown()).toMatchObject({ x: near(0.5), y: near(0.5), width: near(0.2), height: near(0.1) });
    });

    test('what fills the width of a later clip keeps its side on its own when it is changed there', () => {
      const text = {
        id: 'text',
        ...span(2, 14),
        text: 'Step two: save '.repeat(3),
        x: 0.3,
        y: 0,
        width: 0.1,
        height: 0.1,
      };
      // The image would be 1.2 wide on the square clip, so it fills the width there and its
      // sideways position has no meaning.
      const { overlays, project } = createClips({
        imageOverlays: [{ ...image, ...span(2, 14), x: 0, width: 0.6 }],
        textOverlays: [text],
      });
      const { x } = project().textOverlays[0]!;
      overlays.text.update('text', { color: '#ff0000' }, 1);
      overlays.image.move('image', 0.1, 0.5, 1);
      // Changing the colour on the square clip must not carry the position that the text has there
      // over to its own clip.
      expect(project().textOverlays[0]!.x).toBe(x);
      // On the square clip the image is 0.2 / 1.2 high, about 0.167, so a y of 0.5 is 0.6 of the
      // free height. On its own clip the free height is 0.8, which gives 0.48. The x of 0.1 is
      // dropped.
      expect(project().imageOverlays[0]).toMatchObject({ x: 0, y: near(0.48), width: 0.6 });
    });

    test('the cells of a blurred area grow with the clip that it hides, and not with the largest one', () => {
      const blur = { id: 'blur', ...span(12, 14), x: 0, y: 0, width: 0.5, height: 0.5, pixelSize: 10 };
      const { segments, look, project } = createClips({ blurOverlays: [blur], imageOverlays: [] });
      const setFrame = (frame: Partial<FrameSettings>) =>
        look.updateSettings({ video: { ...project().settings.video, ...frame } });
      setFrame({ padding: 0, aspectRatio: 'fit' });
      const { pixelSize } = project().blurOverlays[0]!;
      // Leaves the square clip alone on the canvas, where its height grows from 960 to 1080 pixels.
      segments.remove('wide');
      // Compared as a ratio to the size before the removal, since that is what the growth of the
      // square clip must equal. On the 9:16 canvas its side is 608 pixels, and the ratio is again
      // taken to the first size.
      expect(project().blurOverlays[0]!.pixelSize! / pixelSize!).toBeCloseTo(1080 / 960, 9);
      setFrame({ aspectRatio: '9:16' });
      expect(project().blurOverlays[0]!.pixelSize! / pixelSize!).toBeCloseTo(608 / 960, 9);
    });

    test('a blurred area that comes with a larger clip hides as much as in its own project', () => {
      const blur = { id: 'blur', ...span(12, 14), x: 0, y: 0, width: 0.5, height: 0.5, pixelSize: 10 };
      const { editor, project } = createClips({ sourceDimensions: [CLIPS[0]!], blurOverlays: [blur] });
      const sourceDimensions = [CLIPS[0]!, { width: 4000, height: 2000 }];
      // The size of the second clip becomes known after the blur was placed. That tells how large
      // the clip has been shown all along and is no enlargement, so the cells must stay. It makes
      // no undo step either.
      editor.edit((document) => ({ ...document, sourceDimensions }), { history: 'none' });
      expect(project().blurOverlays).toEqual([blur]);
    });

    test('a text waits for the size of its own clip when its project is opened', () => {
      const text = { id: 'text', ...span(12, 14), text: 'Step two', x: 0.1, y: 0.1, width: 0.2, height: 0.1 };
      // Creates the text with all sizes known, so its box already fits its own clip.
      const { textOverlays } = createClips({ textOverlays: [text] }).project();
      const { editor, project } = createClips({ sourceVideoDimensions: null, sourceDimensions: [], textOverlays });
      // Here the size of the first clip arrives alone, while the text lies over the second.
      // Measuring it now would use the wrong shape, so the very same array must remain.
      editor.edit((document) => ({ ...document, sourceVideoDimensions: CLIPS[0]! }), { history: 'none' });
      expect(project().textOverlays).toBe(textOverlays);
    });

    test('a picture that an older version has measured by the largest clip gets its shape back', () => {
      // The picture is square, and so is its clip, so its width should equal its height of 0.2.
      // The stored 0.1 is what the frame of the wide clip would give, and this is how the wrong
      // measure is recognised.
      const squeezed = { ...image, width: 0.1, sourceWidth: 300, sourceHeight: 300 };
      const { project } = createClips({ imageOverlays: [squeezed] });
      expect(project().imageOverlays[0]).toMatchObject({ width: near(0.2), height: 0.2 });
      // For a picture three times as wide as high, 0.1 fits neither clip. The user must have
      // stretched it, and it is left alone.
      const stretched = { ...squeezed, sourceWidth: 900 };
      expect(createClips({ imageOverlays: [stretched] }).project().imageOverlays).toEqual([stretched]);
    });

    // The number is the point of the box that the alignment holds fast: its left edge, its middle
    // or its right edge.
    test.each([
      ['left', 0],
      ['center', 0.5],
      ['right', 1],
    ] as const)(
      'a text that an older version has measured by the largest clip stays in its place (%s)',
      (textAlign, anchor) => {
        const text = {
          id: 'text',
          ...span(12, 14),
          text: 'Step two',
          textAlign,
          x: 0.1,
          y: 0.1,
          width: 0.2,
          height: 0.1,
        };
        // Measures the text for a ratio of 2 although its clip has a ratio of 1. The sizes are
        // withheld at first, so the project opens with these values.
        const measured = normalizeTextOverlayGeometry(text, 2);
        const { editor, project } = createClips({ sourceDimensions: [], textOverlays: [measured] });
        editor.edit((document) => ({ ...document, sourceDimensions: CLIPS }), { history: 'none' });
        const [fitted] = project().textOverlays;
        // The square frame is half as wide at the same height, so the box needs twice the
        // fraction. It grows around the point that the alignment holds, which stays where it was.
        expect(fitted!.width).toBeCloseTo(2 * measured.width, 9);
        expect(fitted!.x + anchor * fitted!.width).toBeCloseTo(measured.x + anchor * measured.width, 9);
      },
    );
  });

  test('a blurred area that a crop has cut is moved and resized where it lies', () => {
    const { overlays, crop, project } = createSampleEditor();
    overlays.blur.addAtPlayhead();
    const { id } = project().blurOverlays[0]!;
    overlays.blur.resize(id, { x: 0.25, y: 0.2, width: 0.5, height: 0.1 });
    // The area now reaches from -0.5 to 0.5, so half of it lies outside the picture. The move and
    // the resize below use such values and must not be pushed back inside.
    crop.setRegion({ x: 0.5, y: 0, width: 0.5, height: 1 });
    overlays.blur.move(id, -0.5, 0.3);
    overlays.blur.resize(id, { x: -0.5, y: 0.3, width: 0.75, height: 0.1 });
    expect(project().blurOverlays[0]).toMatchObject({ x: -0.5, y: 0.3, width: 0.75, height: 0.1 });
  });

  test('only text may leave the frame, and its box follows its words', () => {
    const { overlays, project } = createSampleEditor();
    overlays.blur.addAtPlayhead();
    overlays.text.addAtPlayhead();
    const [blur, text] = [project().blurOverlays[0]!, project().textOverlays[0]!];
    overlays.blur.move(blur.id, 2, -1);
    overlays.text.move(text.id, -0.1, 0.5);
    // A blur is kept inside the frame: its width is 0.125, so its x can be 0.875 at most. The text
    // keeps its -0.1.
    expect([project().blurOverlays[0], project().textOverlays[0]]).toMatchObject([{ x: 0.875, y: 0 }, { x: -0.1 }]);
    overlays.text.update(text.id, { text: 'Hi' });
    expect(project().textOverlays[0]!.width).toBeLessThan(text.width / 2);
  });

  // In each row a picture from 4 to 10 gets other footage. The first row loses its end at 8, and
  // in the second 0.9 seconds remain, which is less than the shortest length. In the last row
  // cards leave 0.4, 0.7 and 0.5 seconds. The first two clips are shorter than a second
  // themselves, so the picture goes to the third and is lengthened to 10.5.
  test.each<[string, Range[], Range[], cardSlots?: number[]]>([
    ['shrinks with its clip', [[0, 8]], [[4, 8]]],
    ['goes when less than a second of its footage is left', [[0, 4.9]], []],
    [
      'goes on over the cut when a sentence is deleted',
      [
        [0, 5],
        [7, 20],
      ],
      [[4, 10]],
    ],
    [
      'ends before the cut when its last sentence is deleted',
      [
        [0, 8],
        [12, 20],
      ],
      [[4, 8]],
    ],
    [
      'keeps a second when title cards leave only shorter parts, and passes over footage without room for that',
      [
        [3.5, 4.4],
        [6.5, 7.2],
        [9.5, 20],
      ],
      [[9.5, 10.5]],
      [1, 2],
    ],
  ])('a picture %s', (_what, footage, expected, cardSlots = []) => {
    const { overlays, project, editor } = createSampleEditor();
    overlays.image.addAtPlayhead();
    overlays.image.update(project().imageOverlays[0]!.id, span(4, 10));
    const edited = createSampleEditor(footage);
    for (const slot of cardSlots) edited.addCard(slot);
    const { videoSegments, fillerBlocks } = edited.project();
    // Puts the footage and the cards of the other sample in place with one edit, so that the
    // picture meets the final state and no steps in between.
    editor.edit((document) => ({ ...document, videoSegments, fillerBlocks }));
    expect(rangesOf(project().imageOverlays)).toEqual(expected);
  });

  test('a picture stays whole where its clip is split, and keeps its longest part beside a title card', () => {
    const { overlays, segments, project } = createSampleEditor();
    overlays.image.addAtPlayhead();
    segments.split(1);
    expect(rangesOf(project().imageOverlays)).toEqual([[0, 4.4]]);
    segments.split(3, true);
    // The card divides the picture into 0 to 3 and 3 to 4.4. It is not repeated on both sides, and
    // the longer part stays.
    expect(rangesOf(project().imageOverlays)).toEqual([[0, 3]]);
  });

  test('a blurred area is out of reach while its footage is trimmed away, and hides that again when it comes back', () => {
    const { overlays, segments, look, project, editor } = createSampleEditor();
    overlays.blur.addAtPlayhead();
    const { id, pixelSize } = project().blurOverlays[0]!;
    overlays.blur.update(id, span(12.1, 14));
    overlays.blur.select(id);
    // The area begins at 12.1, so this trim removes all of its footage. It stays in the project
    // but is no longer selected, exported or shown.
    segments.update('a', { endTime: 12 });
    const { selectedBlurOverlayId } = editor.getSelection();
    const exported = getExportInput(editor.getState(), DEFAULT_EXPORT_SETTINGS).blurOverlays;
    expect([selectedBlurOverlayId, exported, getShownBlurs(project())]).toEqual([null, [], []]);

    // Enlarges the video while the area is out of sight. Its cells must grow all the same, or it
    // would hide less when it comes back.
    look.updateSettings({ video: { ...project().settings.video, padding: 0 } });
    segments.update('a', { endTime: 20 });
    expect(rangesOf(getShownBlurs(project()))).toEqual([[12.1, 14]]);
    expect(project().blurOverlays[0]!.pixelSize).toBeGreaterThan(pixelSize!);
  });

  test('a blurred area stays in one piece when the footage under its start goes and comes back behind a card', () => {
    const { overlays, segments, project, addCard } = createSampleEditor([
      [0, 10],
      [10, 20],
    ]);
    addCard(1);
    overlays.blur.addAtPlayhead();
    overlays.blur.update(project().blurOverlays[0]!.id, span(10, 14));
    const { blurOverlays } = project();
    // Trims away the first second under the area and brings it back. The card stands in front of
    // the clip, so this is where the returning second could wrongly become a part of its own.
    segments.update('b', { startTime: 11 });
    segments.update('b', { startTime: 10 });
    expect(project().blurOverlays).toEqual(blurOverlays);
  });

  test('a blurred area stays on what it hides when footage goes and comes back, is moved or gets a card', () => {
    const { overlays, segments, project, segmentIds, addCard } = createSampleEditor([
      [0, 5],
      [5, 9],
      [9, 20],
    ]);
    const blurs = () => rangesOf(getShownBlurs(project()));
    overlays.blur.addAtPlayhead();
    const { id } = project().blurOverlays[0]!;
    // Covers the end of "a", the whole of "b" and the first three seconds of "c". The trim to 9.5
    // then takes most of that footage away for a moment, and the area must again reach 12
    // afterwards.
    overlays.blur.update(id, span(4.5, 12));
    segments.remove('b');
    segments.update('c', { endTime: 9.5 });
    segments.update('c', { endTime: 20 });
    expect(blurs()).toEqual([[4.5, 12]]);

    // "c" now plays from 0 to 11 and "a" from 11 to 16. The hidden three seconds of "c" are at 0
    // to 3, and the last half second of "a" is at 15.5 to 16, so one area becomes two.
    segments.move('c', 0);
    expect(blurs()).toEqual([
      [0, 3],
      [15.5, 16],
    ]);
    // The parts go on fading at the ends that the user has placed.
    expect(project().blurOverlays).toMatchObject([{ id, animationStyle: 'fade' }, { animationStyle: 'fade' }]);
    segments.split(2);
    addCard(1);
    expect(blurs()).toEqual([
      [0, 2],
      [2, 3],
      [15.5, 16],
    ]);
    // Deletes the clip from 0 to 2 along with the part of the area on it. The parts on the other
    // clips stay.
    segments.remove(segmentIds()[0]!);
    expect(blurs()).toEqual([
      [2, 3],
      [15.5, 16],
    ]);
  });
});

describe('on a cut where footage was removed', () => {
  const CUT: Range[] = [
    [0, 5],
    [9, 19],
  ];

  // Seconds 5 and 9 are the two sides of the same cut. Whichever of them the playhead has, the
  // text begins at 9 with the second clip.
  test.each([5, 9])('what is added at the playhead goes to what follows (from %d s)', (time) => {
    const sample = createSampleEditor(CUT, { cameraOffset: 0 });
    const { cards, overlays, transport, project, editor } = sample;
    transport.seek(time);
    overlays.text.addAtPlayhead();
    expect(rangesOf(project().textOverlays)).toEqual([[9, 12.3]]);
    expect(editor.getSelection().selectedSegmentId).toBe('b');
    // The playhead has moved to show the new text, so it goes back to the cut. The card then fits
    // into slot 1 and no clip has to be split.
    transport.seek(time);
    cards.addAtPlayhead();
    expect(sample.readCards()).toEqual(['1:Type your text...']);
    expect(project().videoSegments).toHaveLength(2);
  });
});

// The columns are the playhead, the reach of a click in seconds and the expected slot. Most times
// lie 0.05 seconds or less from an edge, too close for a split. The time 4.5 is half a second from
// the cut, which counts as on it because the reach is 0.6.
test.each([
  ['at the start', 0.05, 0, 0],
  ['just before a cut', 4.95, 0, 1],
  ['just after a cut', 9.01, 0, 1],
  ['a few pixels beside a cut', 4.5, 0.6, 1],
  ['at the end', 18.95, 0, 2],
])('%s, a card leaves no sliver of a clip, and no split does', (_, time, clickReachSeconds, slot) => {
  const sample = createSampleEditor([
    [0, 5],
    [9, 19],
  ]);
  sample.editor.setView({ clickReachSeconds });
  sample.transport.seek(time);
  // Not checked for the row with a reach, since half a second beside the cut a split can be
  // possible.
  if (clickReachSeconds === 0) expect(sample.segments.splitAtPlayhead()).toBe(false);
  sample.cards.addAtPlayhead();
  expect([sample.readCards(), sample.segmentIds()]).toEqual([[`${slot}:Type your text...`], ['a', 'b']]);
});

test('a new card or overlay is to be seen at once', () => {
  const { cards, overlays, transport, project, editor } = createSampleEditor();
  transport.seek(5);
  overlays.text.addAtPlayhead();
  const [text] = project().textOverlays;
  // The playhead must have left the text's entrance behind, because the text is not fully visible
  // while it fades in.
  expect(getTextOverlayOpacity(text!, editor.store.getSnapshot().currentTime)).toBe(1);

  transport.seek(12);
  cards.addAtPlayhead();
  const { isInFillerPeriod, seekTimelinePos } = editor.store.getSnapshot();
  const fade = { isFirst: false, isLast: false };
  // Twelve seconds of video precede the card, so subtracting 12 gives the time within the card.
  const { opacity } = getTitleCardTransitionState(project().fillerBlocks[0]!, seekTimelinePos - 12, 1, fade);
  expect([isInFillerPeriod, opacity]).toEqual([true, 1]);
});

describe('title cards', () => {
  // Cards stand in slots 0 and 2 at first. From second 5 or 2, the next free cut is slot 1. From
  // second 7 the next cut is slot 2, which has a card, so the copy goes on to the end.
  test.each([
    [5, ['0:original', '1:original', '2:there']],
    [2, ['0:original', '1:original', '2:there']],
    [7, ['0:original', '2:there', '3:original']],
  ])('a copy pasted at %d s goes into the next cut without a card', (time, expected) => {
    const { addCard, clipboard, transport, readCards } = createSampleEditor([
      [0, 5],
      [5, 9],
      [9, 12],
    ]);
    addCard(2, 'there');
    addCard(0, 'original');
    // Copies the card "original", which was added last and is therefore the selected one.
    clipboard.copyCard();
    transport.seek(time);
    clipboard.pasteCard();
    expect(readCards()).toEqual(expected);
  });

  test('a duplicate follows its original, with the same layer selected', () => {
    const { addCard, cards, clipboard, readCards, editor, project } = createSampleEditor();
    // Slot 9 lies far beyond the single clip, and the cards end up in slot 1 behind it in the
    // order in which they were added.
    const ids = ['first', 'middle', 'last'].map((text) => addCard(9, text));
    // The card already stands in this slot, so nothing changes and the result is false.
    expect(cards.move(ids[0]!, 1)).toBe(false);
    cards.selectLayer(ids[1]!, getFillerLayers(findById(project().fillerBlocks, ids[1]!)!)[0]!.id);
    clipboard.duplicateCard();
    const { selectedFillerBlockId: copyId, selectedFillerLayer } = editor.getSelection();
    // Writes to the layer that is selected after duplicating. The text arrives in the copy only if
    // the selection names a layer of the copy and not one of the original.
    cards.updateLayer(copyId!, selectedFillerLayer, { text: 'copy' });
    expect(readCards()).toEqual(['1:first', '1:middle', '1:copy', '1:last']);
  });

  test('a card keeps its own text when it gets layers, and can lose them all', () => {
    const { addCard, cards, project, editor } = createSampleEditor();
    const id = addCard(0, 'Hello');
    const readLayers = () => getFillerLayers(project().fillerBlocks[0]!);
    // A card without layers shows its own text as if it were one. Changing this layer must turn it
    // into a real one, or the text would be lost when the image is added.
    cards.updateLayer(id, readLayers()[0]!.id, { positionX: 0.2 });
    cards.addLayer(id, 'image');
    expect(readLayers()).toMatchObject([
      { text: 'Hello', positionX: 0.2 },
      { type: 'image', id: editor.getSelection().selectedFillerLayer },
    ]);
    // Without a layer, the selection falls back to the card itself, which is called "block".
    for (const layer of readLayers()) cards.removeLayer(id, layer.id);
    expect([readLayers(), editor.getSelection().selectedFillerLayer]).toEqual([[], 'block']);
  });
});

describe('sound and camera', () => {
  test("the inspector's delete mutes first and then removes the row; volume unmutes", () => {
    const { audio, project, editor } = createSampleEditor();
    audio.select('a');
    audio.removeSelectedTrack();
    audio.updateSettings({ volume: 40 });
    // Changing the volume has made the muted clip audible again. The next delete therefore mutes
    // once more, and it takes another one to remove the row.
    expect(project()).toMatchObject({
      removedVideoAudioSegmentIds: [],
      videoAudioSegmentSettingsById: { a: { volume: 40 } },
    });
    audio.removeSelectedTrack();
    expect(hasAudioTrack(editor.getState())).toBe(true);
    audio.removeSelectedTrack();
    expect([hasAudioTrack(editor.getState()), editor.getSelection().selectedAudioSegmentId]).toEqual([false, null]);
  });

  type Sample = ReturnType<typeof createSampleEditor>;
  const idAt = ({ segmentIds }: Sample, index: number) => segmentIds()[index]!;
  // Changes the last of the three clips. It moves the selection there first, because settings
  // apply to the selected clip.
  const setEnd = (sample: Sample, patch: Partial<AudioSettings>) => {
    sample.audio.select(idAt(sample, 2));
    sample.audio.updateSettings(patch);
  };
  // The numbers are the seconds of fade that are heard on each clip, with 0 for none. A fade
  // belongs to the last audible clip of a run, and a title card ends a run. With "c" muted or
  // silent, "b" takes the fade over.
  test.each<[string, (sample: Sample) => void, seconds: number[]]>([
    ['is heard at the end', () => {}, [0, 0, 3]],
    ['is heard earlier without the end', (sample) => sample.segments.remove(idAt(sample, 2)), [0, 3]],
    ['is heard earlier if the end is muted', (sample) => sample.audio.toggleMute(idAt(sample, 2)), [0, 3, 0]],
    ['is heard earlier if the end is silent', (sample) => setEnd(sample, { volume: 0 }), [0, 3, 0]],
    [
      'is heard at an end that gets louder from silence',
      (sample) => setEnd(sample, { volume: 0, endVolume: 100 }),
      [0, 0, 3],
    ],
    ['goes on over a muted clip', (sample) => sample.audio.toggleMute(idAt(sample, 1)), [0, 0, 3]],
    ['is heard before a title card, too', (sample) => sample.addCard(1), [3, 0, 3]],
    ['changes everywhere', ({ audio }) => audio.updateSettings({ fadeDuration: 1, volume: 50 }), [0, 0, 1]],
    ['ends everywhere', ({ audio }) => audio.updateSettings({ fadeOutEnabled: false }), [0, 0, 0]],
    ['is reset everywhere', (sample) => sample.properties.audio.reset(idAt(sample, 0)), [0, 0, 0]],
    [
      'begins at the selected clip',
      ({ audio }) => [false, true].map((fadeOutEnabled) => audio.updateSettings({ fadeOutEnabled })),
      [3, 0, 0],
    ],
  ])('a fade of a clip that was cut %s', (_what, edit, seconds) => {
    const sample = createSampleEditor();
    const { audio, segments, segmentIds, project, editor } = sample;
    audio.select('a');
    audio.updateSettings({ fadeOutEnabled: true });
    // The fade is set before the splits, so all three parts carry it. Which of them really fades
    // is decided when the input of the export is made.
    for (const time of [5, 9]) segments.split(time);
    audio.select(idAt(sample, 0));
    edit(sample);
    const { videoAudioSegmentSettingsById: heard } = getExportInput(editor.getState(), DEFAULT_EXPORT_SETTINGS);
    // A muted clip can still carry the setting, so it has to be counted as 0 separately.
    const muted = project().removedVideoAudioSegmentIds;
    expect(
      segmentIds().map((id) => (heard[id]?.fadeOutEnabled && !muted.includes(id) ? heard[id].fadeDuration : 0)),
    ).toEqual(seconds);
  });

  test('a voiceover takes its camera along in video time, and only a start trim skips into their files', () => {
    const linked = { id: 'camera', videoUrl: 'take.mp4', recordingStartTime: 0, voiceoverSegmentId: 'voice' };
    const { audio, project, addCard } = createSampleEditor([[0, 20]], {
      voiceoverSegments: [
        { id: 'voice', audioUrl: 'voice.webm', ...span(1, 5) },
        { id: 'other', audioUrl: 'other.webm', ...span(15, 17) },
      ],
      cameraSegments: [{ ...linked, ...span(1, 5), originalStartTime: 1, originalEndTime: 5 }],
    });
    // The card lasts five seconds and stands at the start. The voiceover counts them and the
    // camera does not, so a voiceover from 9 to 13 has its camera at 4 to 8.
    addCard(0);
    const read = () => [project().voiceoverSegments[0]!.sourceOffset, project().cameraSegments[0]];
    audio.moveVoiceover('voice', span(9, 13));
    expect(read()).toMatchObject([undefined, { ...span(4, 8), recordingStartTime: 0 }]);
    // The end stays at 13 and the start moves from 9 to 10, which trims the first second. Both
    // files are then read from second 1. The move before kept the length and skipped nothing.
    audio.moveVoiceover('voice', span(10, 13));
    expect(read()).toMatchObject([1, { ...span(5, 8), recordingStartTime: 1 }]);
    expect(audio.moveVoiceover('voice', span(18, 21))).toBe(false);
  });

  test('the only voiceover keeps its volume and fade when it is cut and pasted', () => {
    const { audio, clipboard, project, editor } = createSampleEditor();
    editor.edit((document) => addVoiceover(document, { id: 'voice', audioUrl: 'voice.webm', ...span(5, 8) }, null));
    audio.select('voice');
    audio.updateSettings({ volume: 30, fadeOutEnabled: true });
    clipboard.cut();
    clipboard.pasteCutItem(editor.getView().copiedTimelineItem!);
    // The settings belong to the track. Cutting the only clip leaves the track empty for a moment,
    // and they must still be there when the clip returns.
    expect(project().audioTrackSettings).toMatchObject({ volume: 30, fadeOutEnabled: true });
  });

  describe('the camera that was recorded with a voiceover', () => {
    function setUp() {
      const sample = createSampleEditor([[0, 20]], { cameraOffset: 0 });
      const voice = { id: 'voice', audioUrl: 'voice.webm', ...span(5, 8) };
      sample.editor.edit((document) => addVoiceover(document, voice, 'take.mp4'));
      // The recorded camera has index 0, and the one that came with the voiceover is added behind
      // it. It is mirrored so that the two can be told apart.
      const { id } = sample.project().cameraSegments[1]!;
      sample.camera.updateSettings(id, { mirrored: true });
      const cameras = () => rangesOf(sample.project().cameraSegments);
      return { ...sample, cameras };
    }

    test('goes with it, and comes back with it as it looked where the clip is pasted', () => {
      const { audio, clipboard, transport, segments, project, editor, cameras } = setUp();
      const own = cameras()[0];
      audio.select('voice');
      clipboard.cut();
      expect(cameras()).toEqual([own]);
      // Shortens the video to 11 seconds between cut and paste. The clip must fit the project as
      // it is at the time of pasting.
      segments.split(11);
      segments.remove(project().videoSegments[1]!.id);
      transport.seek(2);
      clipboard.pasteCutItem(editor.getView().copiedTimelineItem!);
      expect(cameras()).toEqual([
        [0, 11],
        [2, 5],
      ]);
      const pasted = project().cameraSegments.at(-1)!;
      expect(pasted.voiceoverSegmentId).toBe(project().voiceoverSegments[0]!.id);
      // The pasted camera has a new id, and its settings are stored by id. They must have been
      // carried over for it to be mirrored still.
      expect(project().cameraSettingsById[pasted.id]!.mirrored).toBe(true);
      audio.remove(project().voiceoverSegments[0]!.id);
      expect(cameras()).toEqual([[0, 11]]);
    });

    test('stays hidden for the words for which it was hidden, when the video under them is cut or the clip is moved', () => {
      const { audio, camera, clipboard, segments, transport, project, editor } = setUp();
      const readHidden = () =>
        rangesOf(project().cameraSegments.filter(({ id }) => project().hiddenCameraSegmentIds.includes(id)));
      // Takes the last match, because both cameras cover this time and the one of the voiceover
      // comes later in the list.
      const findPiece = (items: readonly (Span & { id: string })[], time: number) =>
        items.findLast(({ startTime, endTime }) => startTime <= time && time < endTime)!.id;
      for (const time of [6, 6.5, 7, 7.5]) segments.split(time);
      camera.toggleHidden(findPiece(project().cameraSegments, 6));
      expect(readHidden()).toEqual([[6, 6.5]]);
      segments.remove(findPiece(project().videoSegments, 7));
      expect(readHidden()).toEqual([[6, 6.5]]);
      audio.moveVoiceover('voice', span(10, 13));
      // The hidden words begin one second into the voice, so they are heard from 11 to 11.5. The
      // half second of video removed at 7 puts them at 11.5 to 12 in video time. Pasted at 2,
      // before that gap, they are at 3 to 3.5.
      expect(readHidden()).toEqual([[11.5, 12]]);
      audio.select('voice');
      clipboard.cut();
      transport.seek(2);
      clipboard.pasteCutItem(editor.getView().copiedTimelineItem!);
      expect(readHidden()).toEqual([[3, 3.5]]);
    });

    test('lacks what was deleted of it, also when the video under it is cut or the clip is moved, or cut and pasted', () => {
      const { audio, camera, clipboard, segments, transport, project, editor } = setUp();
      const readTake = () => rangesOf(project().cameraSegments.filter(({ videoUrl }) => videoUrl === 'take.mp4'));
      const findTake = (time: number) =>
        project().cameraSegments.find(({ videoUrl, startTime }) => videoUrl === 'take.mp4' && startTime === time)!.id;
      for (const time of [6, 7, 7.5]) segments.split(time);
      // Deletes the second second of the take. Its third second, heard from 7 to 8, is at 7.5 to
      // 8.5 in video time once the half second of video at 7 is gone.
      camera.remove(findTake(6));
      segments.remove(project().videoSegments.find(({ startTime }) => startTime === 7)!.id);
      expect(readTake()).toEqual([
        [5, 6],
        [7.5, 8.5],
      ]);
      audio.moveVoiceover('voice', span(10, 13));
      // The voice starts at 10, which is 10.5 in video time. The first and the third second of the
      // take are shown, with the deleted one still missing between them.
      expect(readTake()).toEqual([
        [10.5, 11.5],
        [12.5, 13.5],
      ]);
      audio.select('voice');
      clipboard.cut();
      transport.seek(2);
      clipboard.pasteCutItem(editor.getView().copiedTimelineItem!);
      expect(readTake()).toEqual([
        [2, 3],
        [4, 5],
      ]);
    });

    test.each(['remove', 'toggleHidden'] as const)('shows the same words after "%s" over a faster clip', (command) => {
      const { audio, camera, segments, project, editor } = createSampleEditor([
        [0, 10],
        [10, 20],
      ]);
      // "a" now plays its ten seconds in five, so a voice heard from 3 begins at 6 in video time.
      segments.update('a', { speed: 2 });
      const voice = { id: 'voice', audioUrl: 'voice.webm', ...span(3, 8) };
      editor.edit((document) => addVoiceover(document, voice, 'take.mp4'));
      const readShown = () =>
        rangesOf(project().cameraSegments.filter(({ id }) => !project().hiddenCameraSegmentIds.includes(id)));
      segments.split(9);
      camera[command](project().cameraSegments[0]!.id);
      segments.split(18);
      // Second 9 of the video is heard at 4.5, which is 1.5 seconds into the voice. What is left
      // are the words from 1.5 to 5.
      expect(readShown()).toEqual([[9, 13]]);
      audio.moveVoiceover('voice', span(2, 7));
      // The voice starts at 2 now. The words from 1.5 are heard at 3.5, which is 7 in the fast
      // clip, and the voice ends at 7, which is 12.
      expect(readShown()).toEqual([[7, 12]]);
    });

    test('fades at its ends and title cards, and not where the video under it is split or cut', () => {
      const { segments, addCard, project, editor } = setUp();
      for (const time of [6, 6.5, 7]) segments.split(time);
      segments.remove(project().videoSegments[1]!.id);
      const readShown = (times: number[]) =>
        times.map((time) => {
          const { segment, cameraTime } = findCameraClip(editor.getDocument(), time)!;
          return [segment.videoUrl, cameraTime, getCameraSegmentOpacity(segment, time)];
        });
      // With 6 to 6.5 removed, second 6.5 shows the same camera time as 6, and the voice lasts
      // until 8.5. The opacity is 0 at the start of the take, where it fades in, and stays 1 at
      // the cut.
      expect(readShown([5, 6, 6.5, 7, 8.5])).toEqual([
        ['take.mp4', 0, 0],
        ['take.mp4', 1, 1],
        ['take.mp4', 1, 1],
        ['take.mp4', 1.5, 1],
        ['camera.mp4', 8.5, 1],
      ]);
      // The card goes into the cut at 6. The take begins anew behind it and therefore starts from
      // an opacity of 0.
      addCard(1);
      expect(readShown([6])).toEqual([['take.mp4', 1, 0]]);
    });

    test('shows the words that are heard when a clip under it is sped up, and does not fade beside that clip', () => {
      const { segments, editor } = createSampleEditor([
        [0, 10],
        [10, 20],
      ]);
      const voice = { id: 'voice', audioUrl: 'voice.webm', ...span(5, 12) };
      editor.edit((document) => addVoiceover(document, voice, 'take.mp4'));
      // Gives two errors in millionths for each time: how far the camera is from the words that
      // are heard, and how much is missing from full opacity. The rounding hides the noise of
      // floating-point sums.
      const readErrors = () =>
        [8, 10, 11].map((time) => {
          const { segment, cameraTime } = findCameraClip(editor.getDocument(), time)!;
          const heard =
            editor.getTimeMaps().videoToTimelineTime(time) - editor.getDocument().voiceoverSegments[0]!.startTime;
          return [cameraTime - heard, 1 - getCameraSegmentOpacity(segment, time)].map((error) =>
            Math.round(error * 1e6),
          );
        });
      const none = [8, 10, 11].map(() => [0, 0]);
      expect(readErrors()).toEqual(none);
      // The speeds change one after the other and build on each other, so the voice is measured
      // over a fast clip behind it, two fast clips and a fast clip before it.
      for (const [id, speed] of [
        ['b', 2],
        ['a', 2],
        ['b', 1],
      ] as const) {
        segments.update(id, { speed });
        expect(readErrors(), `"${id}" at speed ${speed}`).toEqual(none);
      }
    });

    test('shows the words that are heard behind a title card as long as a faster clip has saved', () => {
      const { editor, segments, cards, addCard } = createSampleEditor([
        [0, 6],
        [6, 20],
      ]);
      editor.edit((document) =>
        addVoiceover(document, { id: 'voice', audioUrl: 'voice.webm', ...span(0, 12) }, 'take.mp4'),
      );
      segments.update('a', { speed: 2 });
      cards.update(addCard(1), { duration: 3 });
      // Three seconds for the six of "a" at double speed, three for the card, and one for the way
      // from 6 to 7.
      expect(findCameraClip(editor.getDocument(), 7)!.cameraTime).toBeCloseTo(3 + 3 + 1);
    });

    test('shows nothing while the clip lies wholly on a title card, and leaves the recorded one alone', () => {
      const { editor, segments, addCard } = createSampleEditor([[0, 20]], { cameraOffset: 0 });
      segments.split(10);
      addCard(1);
      // The card is heard from 10 to 15, so this voice begins and ends on it, where no video is
      // shown.
      const voice = { id: 'voice', audioUrl: 'voice.webm', ...span(11, 14) };
      editor.edit((document) => addVoiceover(document, voice, 'take.mp4'));
      const exported = getExportInput(editor.getState(), DEFAULT_EXPORT_SETTINGS).cameraSegments;
      expect(rangesOf(exported)).toEqual([
        [0, 10],
        [10, 20],
      ]);
    });

    test('stays where it was pasted without the voice', () => {
      const { camera, clipboard, transport, segments, project, editor, cameras } = setUp();
      // Removes the recorded camera, which leaves the take at index 0, and that one is cut alone.
      // The voice stays at 5.
      camera.remove(project().cameraSegments[0]!.id);
      camera.select(project().cameraSegments[0]!.id);
      clipboard.cut();
      transport.seek(12);
      clipboard.pasteCutItem(editor.getView().copiedTimelineItem!);
      // Makes the project arrange its cameras again. The take must not go back to the voice then.
      segments.split(3);
      expect(cameras()).toEqual([[12, 15]]);
    });

    test('shows instead of the recorded one also where that begins anew, unless it is hidden', () => {
      const { segments, camera, editor, project, cameras } = setUp();
      const whole = cameras();
      const exported = getExportInput(editor.getState(), DEFAULT_EXPORT_SETTINGS).cameraSegments;
      // The take lies over 5 to 8, so the export divides the recorded camera around it. The pieces
      // need ids of their own, and the project keeps its two whole cameras.
      expect(rangesOf(exported)).toEqual([
        [0, 5],
        [5, 8],
        [8, 20],
      ]);
      expect(idsOf(exported).size).toBe(3);
      expect(cameras()).toEqual(whole);

      // From here on, the recorded camera has a piece that begins at 6, later than the take. A
      // rule that picks the latest start would wrongly show it at 6.5.
      segments.split(6);
      const describeShown = () =>
        [3, 5.5, 6.5, 9].map((time) => {
          const { segment, cameraTime, settings } = findCameraClip(editor.getDocument(), time)!;
          return `${segment.videoUrl} ${cameraTime}${settings.mirrored ? ' mirrored' : ''}`;
        });
      expect(describeShown()).toEqual([
        'camera.mp4 3',
        'take.mp4 0.5 mirrored',
        'take.mp4 1.5 mirrored',
        'camera.mp4 9',
      ]);
      for (const { id, voiceoverSegmentId } of project().cameraSegments) {
        // Hides just the pieces that belong to the voiceover. The recorded camera then shows
        // through at its own time, 5.5.
        if (voiceoverSegmentId) camera.setHidden(id, true);
      }
      expect(describeShown()[1]).toBe('camera.mp4 5.5');
    });
  });

  test('a camera that begins a few frames after the screen shows its first picture until then, and stays in step', () => {
    // Returns the camera time shown at each given time, or undefined where no camera shows. It
    // also checks that the pieces of the export have distinct ids and that each has its settings.
    const cameraTimesAt = (cameraOffset: number, starts: number[], times: number[]) => {
      const { editor } = createSampleEditor([[0, 20]], { cameraOffset });
      const exported = getExportInput(editor.getState(), DEFAULT_EXPORT_SETTINGS);
      expect(exported.cameraSegments.map(({ startTime }) => startTime)).toEqual(starts);
      expect(idsOf(exported.cameraSegments).size).toBe(exported.cameraSegments.length);
      expect(new Set(Object.keys(exported.cameraSettingsById))).toEqual(idsOf(exported.cameraSegments));
      return times.map((time) => findCameraClip(editor.getDocument(), time)?.cameraTime);
    };
    // A delay of 0.025 seconds is bridged by an extra piece from 0 that holds the first picture.
    // From 0.025 the camera runs normally, so 1.025 shows its second 1. A delay of two seconds is
    // too long to bridge, and nothing shows before 2.
    expect(cameraTimesAt(0.025, [0, 0.025], [0, 0.025, 1.025])).toEqual([0, 0, expect.closeTo(1)]);
    expect(cameraTimesAt(2, [2], [0, 1.99, 3])).toEqual([undefined, undefined, 1]);
  });

  test('a camera gets its corners back from full screen, and a reset stores the preset', () => {
    const { camera, properties, project } = createSampleEditor([[0, 20]], { cameraOffset: 0 });
    const { id } = project().cameraSegments[0]!;
    const change = (patch: object) => {
      camera.updateSettings(id, patch);
      return project().cameraSettingsById[id];
    };
    change({ radius: 40 });
    expect(change({ positionMode: 'screen' })).toMatchObject({ radius: 0, animationDuration: 0.65 });
    // The radius of 40 set by hand returns, although full screen has shown 0 in the meantime. The
    // duration of the animation changes with the mode as well.
    expect(change({ positionMode: 'video' })).toMatchObject({ radius: 40, animationDuration: 0.4 });
    expect(properties.camera.hasChanges(id)).toBe(true);
    properties.camera.reset(id);
    expect([project().cameraSettingsById[id], properties.camera.hasChanges(id)]).toEqual([
      DEFAULT_CAMERA_SETTINGS,
      false,
    ]);
  });

  test('a reset also shows a hidden camera and turns a mirrored one round', () => {
    const { camera, properties, project } = createSampleEditor([[0, 20]], { cameraOffset: 0 });
    const { id } = project().cameraSegments[0]!;
    // Each change is made and reset on its own, so a reset that handles one of the two cannot
    // cover for the other.
    for (const change of [() => camera.setHidden(id, true), () => camera.updateSettings(id, { mirrored: true })]) {
      change();
      expect(properties.camera.hasChanges(id)).toBe(true);
      properties.camera.reset(id);
      expect(properties.camera.hasChanges(id)).toBe(false);
    }
  });

  test('a preset that fills the screen with the camera gives it square corners', () => {
    const { editor, project } = createSampleEditor([[0, 20]], { cameraOffset: 0 });
    const cameraSettings = { ...DEFAULT_CAMERA_SETTINGS, positionMode: 'screen' as const };
    editor.edit((document) => applyPreset(document, { ...DEFAULT_RECORDING_PRESET, cameraSettings }));
    // The preset itself brings the default radius along. Full screen has to override it, as it
    // does when the mode is chosen by hand.
    expect(Object.values(project().cameraSettingsById)).toMatchObject([{ positionMode: 'screen', radius: 0 }]);
  });
});

test("a cut zoom or camera is pasted where the playhead is on that track's own clock", () => {
  const sample = createSampleEditor(
    [
      [0, 8],
      [8, 20],
    ],
    { cameraOffset: 0 },
  );
  const { zooms, camera, segments, clipboard, transport, project, editor } = sample;
  const paste = () => clipboard.pasteCutItem(editor.getView().copiedTimelineItem!);
  // "b" now plays first, from 0 to 12, with the footage that was recorded from 8 to 20.
  segments.move('b', 0);
  segments.update('b', { speed: 2 });
  sample.addCard(0);
  zooms.add(span(1, 3));
  clipboard.cut();
  transport.seek(2);
  // Zooms count in the time of the recording. Second 2 of the video shows second 10 of the
  // recording, so the zoom lands at 10 to 12. The second paste finds that place taken and fails.
  expect([paste(), paste(), rangesOf(project().zoomPoints)]).toEqual([true, false, [[10, 12]]]);

  camera.remove(project().cameraSegments[1]!.id);
  camera.select(project().cameraSegments[0]!.id);
  clipboard.cut();
  paste();
  // Cameras count in video time, so the eight seconds of this one simply begin at the playhead's
  // 2, whatever the recording time is there.
  expect(rangesOf(project().cameraSegments)).toEqual([[2, 10]]);
});

test('a saved project opens with the plain background that it was saved with', () => {
  const { editor, look, project } = createSampleEditor([[0, 20]], { projectDir: '/Walk.lumarek' });
  const opened = project();
  const settings = { background: { ...opened.settings.background, wallpaperUploadUrl: 'desktop.png' } };
  editor.setView({ savedBackground: opened.settings.background });
  look.replaceUnchosenSettings(settings);
  // Compares the object itself and not just its values: nothing may have been edited at all.
  expect(project()).toBe(opened);
  // Chooses the placeholder background again, as applying the default preset does. The desktop's wallpaper may then
  // replace it.
  look.updateSettings({ background: { ...opened.settings.background } });
  look.replaceUnchosenSettings(settings);
  expect(project().settings.background).toEqual(settings.background);
});
