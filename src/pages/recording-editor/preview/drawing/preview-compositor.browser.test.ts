/*
 * Draws real frames through PreviewCompositor and compares the resulting pixels. One group checks
 * that scaling in the worker looks the same as scaling on the page. The other tests check that a
 * blurred area is never revealed, neither under a title card nor while the held picture lags
 * behind the playhead. Pictures are put straight into the compositor's screen, so no video element
 * has to load or seek.
 */
import { expect, test, vi } from 'vitest';
import type { VideoTime } from '#contracts/base/time-axes';
import type { FillerBlock } from '#contracts/project/filler-block';
import { drawSampleScreen } from '#render-model/gallery/sample-screen';
import { createTestCanvas } from '#render-model/testing/canvas';
import { DEFAULT_PROJECT_SETTINGS } from '../../document/project-defaults';
import type { RecordingProjectState } from '../../document/recording-project';
import type { PreviewPosition } from '../playback/preview-position';
import { readPreviewInputs } from '../preview-inputs';
import { createStageStore } from '../stage-state';
import { createSampleEditor } from '../testing/sample-preview';
import { PreviewCompositor } from './preview-compositor';

const screen = await drawSampleScreen();
/** Picture of a lighter copy of the video. */
const earlier = createTestCanvas(screen.width / 2, screen.height / 2, '#00FF00').canvas;
const blur = { id: 'blur', startTime: 0, endTime: 4, x: 0.2, y: 0.2, width: 0.3, height: 0.3 };
/**
 * Covers the same seconds as the blur, so it is in effect at the 2 s that scrub compares.
 */
const zoom = { id: 'zoom', startTime: 0, endTime: 4, zoomLevel: 1.7, mode: 'manual', centerX: 0.3, centerY: 0.6 };

/** Draws two frames, as when a dragged playhead comes to rest. The second comes from the worker or is converted at once. */
async function scrub(pieces: object, way: 'convertNow' | 'convertInWorker') {
  const editor = await createSampleEditor(pieces as Partial<RecordingProjectState>);
  const inputs = readPreviewInputs(editor.getState());
  const canvas = document.createElement('canvas');
  const compositor = new PreviewCompositor(canvas, createStageStore(), vi.fn(), vi.fn());
  // Spies without replacing the method, so the result of its latest call tells whether a draw
  // could use the worker's bitmap.
  const getScaled = vi.spyOn(compositor.screen, 'getScaled');
  const at = (seconds: number) => ({
    segment: inputs.maps.sortedSegments[0]!,
    time: seconds as VideoTime,
    card: null,
  });
  const draw = (seconds: number, width: number) => {
    // The width of the room is what changes between the two final draws, and with it the place of
    // the picture on the canvas.
    compositor.room = { width, height: 540 };
    compositor.drawPreviewFrame(inputs, at(seconds), false);
    const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
    return { data, isScaled: getScaled.mock.results.at(-1)!.value !== null };
  };
  // The index serves as the timestamp, so the frames are 0 and 1 microseconds and don't count as
  // the same picture.
  const pictures = [earlier, screen].map((picture, timestamp) => new VideoFrame(picture, { timestamp }));
  // A picture with a URL must be held first, or convertInWorker would fall back to converting on
  // the page, and both ways would test the same thing.
  compositor.screen.convertNow(pictures[0]!, 'copy');
  draw(0.1, 901);
  // The fit is found for the 901 pixel room of the draw before, and for 2 s, the time that is
  // drawn next.
  await compositor.screen[way](pictures[1]!, 'video', (picture) => compositor.findFit(inputs, at(2), picture));
  // HeldPicture doesn't close the frames it is given; the worker gets a clone. They are closed
  // here, after the conversion has ended.
  for (const picture of pictures) picture.close();
  // The first draw matches the fit that the worker used. At 700 the fit differs, so getScaled
  // returns null and the full bitmap is scaled on the page.
  return { first: draw(2, 901), resized: draw(2, 700) };
}

test.for([
  ['with round corners between pixels', {}],
  ['cropped', { cropRegion: { x: 0.1, y: 0.2, width: 0.63, height: 0.57 } }],
  ['zoomed in', { zoomPoints: [zoom] }],
  ['with a blurred area', { blurOverlays: [blur] }],
  [
    'without a margin',
    {
      settings: {
        ...DEFAULT_PROJECT_SETTINGS,
        video: { ...DEFAULT_PROJECT_SETTINGS.video, padding: 0, borderRadius: 0 },
      },
    },
  ],
] as const)('a picture that the worker has scaled looks like one that the page scales, %s', async ([, pieces]) => {
  const [scaled, plain] = [await scrub(pieces, 'convertInWorker'), await scrub(pieces, 'convertNow')];
  // Proves that the comparison below is between different paths: only the first draw after a
  // worker conversion uses the scaled bitmap.
  expect([scaled.first.isScaled, scaled.resized.isScaled, plain.first.isScaled]).toEqual([true, false, false]);
  for (const key of ['first', 'resized'] as const) {
    const [one, other] = [scaled[key].data, plain[key].data];
    expect(one.length).toBe(other.length);
    // Takes the largest difference of any colour channel, so a small wrong spot can't vanish in an
    // average.
    const largest = one.reduce((most, level, index) => Math.max(most, Math.abs(level - other[index]!)), 0);
    // Levels run from 0 to 255. Differences of up to 3 are accepted, as the two paths may round
    // differently.
    expect(largest).toBeLessThan(4);
  }
});

test('a blurred area stays hidden while a title card comes over it', async () => {
  // The blur lasts until 8 s here and so is active at 3 s, where both draws take place.
  const inputs = readPreviewInputs((await createSampleEditor({ blurOverlays: [{ ...blur, endTime: 8 }] })).getState());
  const canvas = document.createElement('canvas');
  const compositor = new PreviewCompositor(canvas, createStageStore(), vi.fn(), vi.fn());
  compositor.room = { width: 960, height: 540 };
  const picture = new VideoFrame(screen, { timestamp: 0 });
  compositor.screen.convertNow(picture, 'video');
  picture.close();
  const filler = { id: 'card', sequenceIndex: 1, duration: 2, animationStyle: 'fade' } as FillerBlock;
  const draw = (card: PreviewPosition['card']) => {
    compositor.drawPreviewFrame(inputs, { segment: inputs.maps.sortedSegments[0]!, time: 3, card }, false);
    return canvas.toDataURL();
  };
  // At offset 0 the fading card adds nothing yet. The frame must equal the one without a card,
  // blur included.
  const covered = draw({ filler, offsetSeconds: 0 });
  // Comparing first keeps two long data URLs out of the message of a failed test.
  expect(covered === draw(null)).toBe(true);
});

test('a blurred area stays hidden until the picture at the playhead arrives', async () => {
  const editor = await createSampleEditor({ blurOverlays: [blur] });
  const canvas = document.createElement('canvas');
  const compositor = new PreviewCompositor(canvas, createStageStore(), vi.fn(), vi.fn());
  compositor.room = { width: 960, height: 540 };
  const take = (seconds: number) => {
    // Each picture has the same content and differs only in its timestamp, so a difference between
    // draws comes from the blur and not from the video.
    const picture = new VideoFrame(screen, { timestamp: 1e6 * seconds });
    compositor.screen.convertNow(picture, editor.getDocument().videoSources[0]!);
    picture.close();
  };
  const draw = (time: VideoTime, isPictureLate: boolean) => {
    // Read again for each draw, because the test edits the document in between.
    const inputs = readPreviewInputs(editor.getState());
    const segment = inputs.maps.sortedSegments.find(({ endTime }) => time < endTime)!;
    compositor.drawPreviewFrame(inputs, { segment, time, card: null }, false, isPictureLate);
    const { width, height } = canvas;
    return canvas
      .getContext('2d')!
      .getImageData(0.3 * width, 0.3 * height, 0.15 * width, 0.15 * height)
      .data.join();
  };
  take(6);
  // The blur ends at 4 s, so a picture from 6 s, drawn at 6 s, shows the area sharp.
  const sharp = draw(6, false);
  take(2);
  // The playhead is at 6 s, where nothing is blurred, but the picture is still the one from 2 s.
  // The blur has to follow the picture.
  const whileScrubbing = draw(6, true);
  // Playhead and picture agree at 2 s, which gives the reference for a hidden area.
  const hidden = draw(2, false);
  const afterJump = draw(6, true);
  // Removes the first segment while the picture from 2 s is still held. The edit must not uncover
  // it.
  editor.edit((project) => ({ ...project, videoSegments: project.videoSegments.slice(1) }));
  const afterDeletion = draw(6, true);
  // A new picture arrives after the edit, but it too comes from the blurred seconds and is late
  // for 6 s.
  take(2.1);
  const stillLate = draw(6, true);
  for (const late of [whileScrubbing, afterJump, afterDeletion, stillLate]) expect(late === hidden).toBe(true);
  // Without this check the test would also pass if the sampled area looked the same with and
  // without blur.
  expect(sharp === hidden).toBe(false);
});
