import { mkdtempSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { makeNumberedVideo, readFrameNumbers, readSound, toneAt } from './numbered-video';

test('a numbered video tells its source and its time, by picture and by sound', async () => {
  const file = path.join(mkdtempSync(path.join(os.tmpdir(), 'numbered-')), 'video.mp4');
  await makeNumberedVideo(file, { seconds: 2, source: 2, width: 640, height: 360 });

  expect(await readFrameNumbers(file)).toEqual(Array.from({ length: 60 }, (_, frame) => ({ source: 2, frame })));
  // In the upper half, the cells are sought at 0.2 to 0.3 of the full height, where the plain
  // background has no contrast.
  expect(new Set(await readFrameNumbers(file, { x: 0, y: 0, width: 1, height: 0.5 }))).toEqual(new Set([null]));
  const sound = await readSound(file);
  // Tones change every 0.5 s, so 0.99 still belongs to the step from 0.5. At 5 s the sound is
  // over.
  expect([0.25, 0.99, 1.01, 5].map((seconds) => toneAt(sound, seconds)?.sourceSeconds)).toEqual([0, 0.5, 1, undefined]);
  expect(toneAt(sound, 1.75)).toEqual({ source: 2, sourceSeconds: 1.5, amplitude: expect.closeTo(0.3, 1) });
  // Source 2 plays 5320 Hz here, far above source 0's range of 400 to 2760 Hz.
  expect(toneAt(sound, 1.75, 0)).toBeNull();
});
