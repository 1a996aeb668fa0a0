/*
 * Tests waveforms from the encoded file to the samples of a block. The helpers patch a valid file
 * and send it through parsing, decoding and preparation, so each case needs to state only what
 * differs.
 */
import { expect, test } from 'vitest';
import { item } from '../testing/sample-scale';
import { decodeWaveformLevels, parseWaveformArtifact } from './waveform-artifact';
import { getClipSamples, getSegmentSamples, prepareWaveform } from './waveform-samples';

const level = (samples: number[]) => ({
  bucketSeconds: 1,
  rmsFloat32Base64: btoa(String.fromCharCode(...new Uint8Array(Float32Array.from(samples).buffer))),
});

const file = { version: 1, bucketsPerSecond: 32, sourceFingerprint: '', durationSeconds: 8, levels: [level([1])] };
/**
 * Fields in `patch` replace those of the valid file, including the whole list of levels.
 */
const read = (patch: object) => decodeWaveformLevels(parseWaveformArtifact({ ...file, ...patch }));
const prepare = (levels: number[][], widthPx: number) =>
  prepareWaveform({ status: 'ready', artifact: read({ levels: levels.map(level) }) }, widthPx)!;

test.each([
  [{ version: 2 }, 'Unsupported waveform artifact.'],
  [{ bucketsPerSecond: 48 }, 'Unsupported waveform artifact.'],
  [{ levels: [] }, 'Invalid waveform artifact metadata.'],
  [{ durationSeconds: -1 }, 'Invalid waveform artifact metadata.'],
  [{ levels: [null] }, 'Invalid waveform level.'],
  [{ levels: [{ bucketSeconds: 1, rmsFloat32Base64: 'AAAAAAAA' }] }, 'Waveform level has an invalid byte length.'],
])('a file with %j is refused', (patch, message) => {
  expect(() => read(patch)).toThrow(message);
});

test.each([
  [
    [Number.NaN, Number.POSITIVE_INFINITY, -0.5, 0.125, 0.5],
    [0, 0, 0, 0.25, 1],
  ],
  [
    [0, 0],
    [0, 0],
  ],
])('the levels %s are drawn between 0 and 1', (samples, expected) => {
  // In the first case the peak is 0.5, so 0.125 becomes 0.25. For silence, the smallest allowed
  // peak prevents 0 / 0.
  expect([...prepare([samples], 1).samples]).toEqual(expected);
});

test('the coarsest level with two samples for each pixel is taken, else the finest', () => {
  const levels = [160, 10, 40].map((count) => new Array(count).fill(1));
  // 15 and 20 px need 30 and 40 samples, so 40 suffice. 21 px need 42 and take 160. 100 px need
  // 200, which no level has, so the finest is used.
  expect([15, 20, 21, 100].map((widthPx) => prepare(levels, widthPx).samples.length)).toEqual([40, 40, 160, 160]);
});

test('a moved segment and a trimmed clip show their own part of the file', () => {
  // Eight samples over 8 seconds make the index equal to the second. The peak is 8, which
  // `seconds` multiplies back.
  const waveform = prepare([[0, 1, 2, 3, 4, 5, 6, 8]], 1);
  const seconds = (samples: Float32Array) => [...samples].map((sample) => sample * 8);
  // The segment lies at 0 to 2 on the timeline but plays 4 to 6 of the file, so its three samples
  // come from seconds 4, 5 and 6.
  const moved = { ...item('a', 0, 2), sourceStartTime: 4, sourceEndTime: 6 };
  expect(seconds(getSegmentSamples(waveform, moved, 3))).toEqual([4, 5, 6]);
  expect(seconds(getClipSamples(waveform, 2, 2, 3))).toEqual([2, 3, 4]);
});
