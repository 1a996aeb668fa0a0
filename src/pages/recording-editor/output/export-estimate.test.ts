/*
 * Fixes the estimates for the helper and for the three speeds of the renderer, then the texts made
 * from them. The cases start from the same minute of 1080p video and change only what they are
 * about, so the difference between two rows is the price of one feature.
 */
import { expect, test } from 'vitest';
import { type CameraSegment, DEFAULT_CAMERA_SETTINGS } from '#contracts/capture/camera-bubble';
import type { ExportScene, ExportSettings } from '#contracts/export/export-scene';
import { createSampleScene } from '#export-engine/testing/sample-scene';
import { estimateExport, formatEstimatedSize, formatEstimatedTime } from './export-estimate';

/**
 * Passed explicitly, so that the results don't depend on the features of the environment that runs
 * the tests.
 */
const APP = { isInApp: true, fastPathSupported: true };
const BROWSER = { isInApp: false, fastPathSupported: true };
const OLD_BROWSER = { isInApp: false, fastPathSupported: false };

/**
 * The times are those of the source: 120 seconds at double speed give 60 seconds of output.
 */
const lasting = (endTime: number, speed = 1) => ({ videoSegments: [{ id: 'a', startTime: 0, endTime, speed }] });
/**
 * Replaces the settings as a whole, so anything not named returns to 1080p, 30 frames per second
 * and minimal compression.
 */
const at = (changes: Partial<ExportSettings>): Partial<ExportScene> => ({
  exportSettings: { format: 'mp4', resolution: '1080p', frameRate: 30, compression: 'minimal', ...changes },
});
/**
 * The segment needs only its id, which has to match the key of the settings for the camera to
 * count.
 */
const camera = { cameraSegments: [{ id: 'me' } as CameraSegment], cameraSettingsById: { me: DEFAULT_CAMERA_SETTINGS } };
const card = { fillerBlocks: [{ id: 'card', sequenceIndex: 0, duration: 30 }] };
/**
 * The changes are spread last and win over the length and the settings of the sample.
 */
const minute = (changes: Partial<ExportScene>) => createSampleScene([], { ...lasting(60), ...at({}), ...changes });

// The first row is 60 × 0.42 + 1.5 + 0.5 = 27.2. The camera adds 1.5 + 60 × 0.14 = 9.9, which
// gives 37.1.
test.each<[string, Partial<ExportScene>, typeof APP, number]>([
  ['the helper', {}, APP, 27.2],
  ['the helper, with a camera', camera, APP, 37.1],
  ['the helper, with all there is', { ...camera, ...card, ...at({ resolution: '4k', frameRate: 60 }) }, APP, 214],
  ['the helper, at double speed', lasting(120, 2), APP, 27.2],
  ['the helper, at speed 0', lasting(60, 0), APP, 27.2],
  ['the helper, for nothing', { ...lasting(0), ...camera }, APP, 2],
  ['the renderer, for a canvas crop', { canvasCropRegion: { x: 0, y: 0, width: 0.5, height: 1 } }, APP, 34.45],
  ['the renderer, when the helper is off', { exportPerformanceMode: 'off' }, APP, 73.6],
  ['the renderer, with a camera', camera, BROWSER, 36.25],
  ['the renderer, with a title card', card, BROWSER, 35.45],
  ['the renderer, for nothing', lasting(0), BROWSER, 3],
  [
    'an old browser, with a voiceover',
    { ...lasting(600), audioTrackMode: 'voiceover', ...at({ resolution: '4k', frameRate: 60 }) },
    OLD_BROWSER,
    5528,
  ],
  [
    'an old browser, without sound',
    { ...lasting(10), includeAudioTrack: false, ...at({ resolution: '720p', compression: 'share' }) },
    OLD_BROWSER,
    11.5,
  ],
])('the time of %s', (_, changes, page, seconds) => {
  expect(estimateExport(minute(changes), page).seconds).toBeCloseTo(seconds);
});

test.each<[Partial<ExportScene>, string]>([
  [{}, '151MB'],
  [{ includeAudioTrack: false }, '150MB'],
  [lasting(0), '1MB'],
  [{ ...lasting(600), ...at({ resolution: '4k', frameRate: 60 }) }, '8.4GB'],
  [lasting(4800), '12GB'],
])('the size of %j is %s', (changes, text) => {
  expect(formatEstimatedSize(estimateExport(minute(changes), APP).megabytes)).toBe(text);
});

test('a time shows the units that it has', () => {
  // 59.6 is rounded to 60 before it is split, which gives 1m and not 60s.
  expect([0.2, 59.4, 59.6, 61, 5528].map(formatEstimatedTime)).toEqual(['1s', '59s', '1m', '1m 1s', '92m 8s']);
});
