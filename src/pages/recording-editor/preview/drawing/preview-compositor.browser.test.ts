import { expect, test, vi } from 'vitest';
import type { VideoTime } from '#contracts/base/time-axes';
import { drawSampleScreen } from '#render-model/gallery/sample-screen';
import { createTestCanvas } from '#render-model/testing/canvas';
import { DEFAULT_PROJECT_SETTINGS } from '../../document/project-defaults';
import type { RecordingProjectState } from '../../document/recording-project';
import { readPreviewInputs } from '../preview-inputs';
import { createStageStore } from '../stage-state';
import { createSampleEditor } from '../testing/sample-preview';
import { PreviewCompositor } from './preview-compositor';

const screen = await drawSampleScreen();
const earlier = createTestCanvas(screen.width, screen.height, '#00FF00').canvas;
const blur = { id: 'blur', startTime: 0, endTime: 4, x: 0.2, y: 0.2, width: 0.3, height: 0.3 };
const zoom = { id: 'zoom', startTime: 0, endTime: 4, zoomLevel: 1.7, mode: 'manual', centerX: 0.3, centerY: 0.6 };

/** Draws the frames of a scrub, which come from the worker or are converted at once. */
async function scrub(pieces: object, way: 'take' | 'takeLater') {
  const editor = await createSampleEditor(pieces as Partial<RecordingProjectState>);
  const inputs = readPreviewInputs(editor.getState());
  const canvas = document.createElement('canvas');
  const compositor = new PreviewCompositor(canvas, createStageStore(), vi.fn(), vi.fn());
  const getScaled = vi.spyOn(compositor.screen, 'getScaled');
  const draw = (width: number) => {
    compositor.room = { width, height: 540 };
    const position = { segment: inputs.maps.sortedSegments[0]!, time: 2 as VideoTime, card: null };
    compositor.drawPreviewFrame(inputs, position, false);
    const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
    return { data, isScaled: getScaled.mock.results.at(-1)!.value !== null };
  };
  for (let timestamp = 0; timestamp < 3; timestamp++) {
    if (timestamp > 0) draw(901);
    const frame = new VideoFrame(timestamp < 2 ? earlier : screen, { timestamp });
    await compositor.screen[timestamp === 0 ? 'take' : way](frame, 'video');
    frame.close();
  }
  return { first: draw(901), resized: draw(700) };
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
  const [scaled, plain] = [await scrub(pieces, 'takeLater'), await scrub(pieces, 'take')];
  expect([scaled.first.isScaled, scaled.resized.isScaled, plain.first.isScaled]).toEqual([true, false, false]);
  for (const key of ['first', 'resized'] as const) {
    const [one, other] = [scaled[key].data, plain[key].data];
    expect(one.length).toBe(other.length);
    const largest = one.reduce((most, level, index) => Math.max(most, Math.abs(level - other[index]!)), 0);
    expect(largest).toBeLessThan(4);
  }
});
