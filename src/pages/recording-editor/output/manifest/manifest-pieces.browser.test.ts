/*
 * Runs the real worker on a long recording and checks that its pieces join to the manifest that is
 * built directly, and that an abort ends the work.
 */
import { expect, test } from 'vitest';
import { createSampleScene } from '#export-engine/testing/sample-scene';
import { yieldToMacroTask } from '#export-engine/waiting';
import type { CollectedExportAssets } from '../start/collect-export-assets';
import { buildManifestPieces } from './manifest-pieces';
import { buildNativeExportManifest } from './native-export-manifest';

/**
 * At 60 samples a second this makes 24,000 cursor samples, more than the 20,000 that fit in one
 * message, so the worker has to join two batches in order.
 */
const SECONDS = 400;
const positions = Array.from({ length: 60 * SECONDS }, (_, index) => ({
  x: 0.5 + 0.3 * Math.sin(index / 200),
  y: 0.5,
  timestamp: (1000 * index) / 60,
}));
const assets: CollectedExportAssets = {
  scene: createSampleScene(['/a.mp4'], {
    videoSegments: [{ id: 'whole', startTime: 0, endTime: SECONDS }],
    cursorData: { positions, screenWidth: 1920 },
  }),
  assetManifest: { schemaVersion: 1, entries: [] },
};

test('the pieces of a long manifest are the text of the whole', async () => {
  const pieces: string[] = [];
  for await (const piece of buildManifestPieces(assets, undefined)) pieces.push(piece);
  expect(pieces.length).toBeGreaterThan(1);
  // Compares to a boolean, because a difference between texts of several megabytes would take minutes to print.
  expect(pieces.join('') === JSON.stringify(buildNativeExportManifest(assets))).toBe(true);
});

test('a manifest can be cancelled while it is built', async () => {
  const cancellation = new AbortController();
  // Calling `next` starts the generator, which sends its first samples and then waits. The promise
  // is not awaited yet, so that the abort arrives in the middle of the work and not before it.
  const first = buildManifestPieces(assets, cancellation.signal).next();
  await yieldToMacroTask();
  cancellation.abort();
  await expect(first).rejects.toThrow('aborted');
});
