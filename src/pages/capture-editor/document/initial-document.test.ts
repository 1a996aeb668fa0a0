/*
 * Checks what an editor window starts with, for new screenshots and for stored manifests. Each
 * case passes launch data through buildInitialDocument, which creates a document if the manifest
 * is null and otherwise reads the stored one, flattens it if the PNG already shows its edits, and
 * applies any initial frame style last. The stored cases share one helper, so each lists only the
 * fields that matter to it.
 */
import { expect, test } from 'vitest';
import type { CaptureManifest } from '#contracts/project/capture-manifest';
import { sampleLaunch } from '../testing/sample-launch';
import { buildInitialDocument } from './initial-document';
import { createTextLayer } from './new-layers';

const box = { x: 0.1, y: 0.1, width: 0.2, height: 0.2 };
/**
 * Without a defaultSource, chooseNewSettings computes the padding from the PNG's size instead of
 * returning the fixed settings for area captures.
 */
const { defaultSource: _, ...framedLaunch } = sampleLaunch();

/**
 * The stored fields are spread last, so a case can even unset pngPath. The cast lets incomplete
 * and malformed manifests through to the reader.
 */
const openStored = (stored: object, launch = {}) =>
  buildInitialDocument({ ...framedLaunch, ...launch, manifest: { pngPath: '/old.png', ...stored } as CaptureManifest });

test.each([
  [{ width: 1920, height: 1080 }, 108, 36],
  [{ width: 3000, height: 2000 }, 200, 56],
  [{ width: 800, height: 600 }, 64, 32],
  [null, 64, 56],
])('a new screenshot of %j gets padding %i and text size %i', (pngDimensions, padding, fontSize) => {
  const document = buildInitialDocument({ ...framedLaunch, pngDimensions });
  expect([document.settings.video.padding, createTextLayer(document).fontSize]).toEqual([padding, fontSize]);
});

test('an old manifest opens with everything that it lacks filled in', () => {
  const marker = { ...box, kind: 'numbered', color: '#FF0000' };
  // A crop without a source counts as manual, so switching the automatic crop off won't remove it.
  // JSON has no Infinity and stores it as null, hence the blur's endTime.
  expect(
    openStored({
      cropRegion: box,
      exportSettings: { format: 'jpg' },
      blurOverlays: [{ id: 'blur', ...box, startTime: 0, endTime: null }],
      shapeOverlays: [
        { ...marker, id: 'a', number: 2.7 },
        { ...marker, id: 'b' },
      ],
      textOverlays: [{ id: 'text', text: 'Hi', fontFamily: 'Papyrus' }],
    }),
  ).toMatchObject({
    pngPath: framedLaunch.pngPath,
    cropRegionSource: 'manual',
    exportSettings: { format: 'jpg', scale: 1, includeBackground: true, includeOverlays: true },
    settings: { video: { aspectRatio: 'fit' }, background: { type: 'solid' } },
    blurOverlays: [{ endTime: Number.POSITIVE_INFINITY }],
    textOverlays: [{ fontFamily: 'Inter', fontSize: 56 }],
    annotations: [],
    imageOverlays: [],
    nextShapeNumber: 3,
  });
});

test.each([
  { pngPath: undefined, name: 'A web app', icons: [] },
  { shapeOverlays: 'none' },
  { blurOverlays: [{ id: 'blur', x: 'left' }] },
  { annotations: [{ id: 'pen', data: {} }] },
  { settings: { video: { padding: null } } },
])('a manifest with %j is refused with a message', (stored) => {
  expect(() => openStored(stored)).toThrow(/damaged.*Nothing was changed/);
});

test('an initial frame style keeps a stored blur over the pixels that it hides', () => {
  // Blur that covers the left half of the screenshot on a canvas of 1200 × 700 pixels.
  const blur = { id: 'blur', x: 100 / 1200, y: 100 / 700, width: 500 / 1200, height: 500 / 700 };
  const stored = { settings: { video: { padding: 100 } }, blurOverlays: [blur] };
  // With padding 100 the screenshot covers 1000 × 500 of the 1200 × 700 pixels. Without padding it
  // fills the canvas, so the blur's 500 × 500 pixels become half the width and the full height.
  const { x, y, width, height } = openStored(stored, { initialFrameStyle: { padding: 0 } }).blurOverlays[0]!;
  expect([x, y, width, height]).toEqual([0, 0, 0.5, 1].map((value) => expect.closeTo(value)));
});

test('edits that a Save has already drawn into the PNG are not drawn again after a crash', () => {
  const stored = {
    pngDimensions: { width: 800, height: 300 },
    settings: { video: { padding: 100 } },
    blurOverlays: [{ id: 'blur', ...box }],
  };
  // At scale 1 the stored edits yield 1000 × 500 pixels. A PNG of that size, unlike the stored 800
  // × 300, counts as composed even without a fingerprint.
  expect(openStored(stored)).toMatchObject({ blurOverlays: [], settings: { video: { padding: 0 } } });
  expect(openStored(stored, { pngDimensions: stored.pngDimensions }).blurOverlays).toHaveLength(1);
});

test.each([
  ['was replaced by a copy at 2x goes on at 1x', 2, 1],
  ['a Save has rewritten keeps the chosen scale', 1, 2],
])('a screenshot that %s, also after a crash', (_, pictureScale, scale) => {
  const size = { width: 800, height: 300 };
  const stored = { pngDimensions: size, settings: { video: { padding: 0 } }, exportSettings: { scale: 2 } };
  // At 2x the PNG has 1600 × 600 pixels, which only export scale 2 yields, so the scale is reset.
  // At 1x the size equals the stored one, and only the fingerprint shows that the edits are drawn
  // in.
  const pngDimensions = { width: 800 * pictureScale, height: 300 * pictureScale };
  const composedFingerprint = 'of the picture';
  const document = openStored(
    { ...stored, composedFingerprint },
    { pngDimensions, pngFingerprint: composedFingerprint },
  );
  expect(document).toMatchObject({ sourceRevision: 1, exportSettings: { scale } });
});
