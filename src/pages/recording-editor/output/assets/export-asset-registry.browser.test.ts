/*
 * Checks where an export finds its assets, and how media is converted for the native helper. A
 * fake page bridge records the files that are written and deleted, so the tests can count them.
 * Conversions are shared through a cache that outlives a single registry, which is why it is
 * cleared after each test.
 */
import { ALL_FORMATS, BufferSource, Input } from 'mediabunny';
import { afterEach, expect, test, vi } from 'vitest';
import { makeGrayVideo } from '#export-engine/testing/gray-video';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { createExportAssetRegistry } from './export-asset-registry';
import { clearHelperMediaCache } from './helper-media';

const installBridge = () =>
  installFakePageBridge({ persistTempAsset: (name) => `/tmp/assets/${name}`, deleteFilePath: () => {} });

/**
 * The kind doubles as the id, so two kinds with the same source are two entries in a registry.
 */
const requestFor = (kind: string, source: string) => ({
  id: kind,
  kind,
  source,
  suggestedBaseName: 'my file',
  fallbackExtension: 'bin',
});

/**
 * Each call creates a registry of its own, so a file that two calls share can't come from the
 * registry.
 */
const persistForHelper = (kind: string, source: string, signal?: AbortSignal) =>
  createExportAssetRegistry({ normalizeForNativeHelperMedia: true }).persistAsset(requestFor(kind, source), signal);

afterEach(clearHelperMediaCache);

// Paths and web addresses are used where they are, with file URLs decoded to a path. Data and blob
// URLs are written to a temporary file, named by their media type or, without one, by the fallback
// extension.
test.each([
  ['/Users/me/a b.png', '/Users/me/a b.png', false],
  ['lumarek-file:///Users/me/a%20b.png', '/Users/me/a b.png', false],
  ['https://example.com/a.png', 'https://example.com/a.png', false],
  ['data:image/png;base64,AAAA', '/tmp/assets/my-file.png', true],
  [URL.createObjectURL(new Blob(['typeless'])), '/tmp/assets/my-file.bin', true],
])('%s is found by an export at %s', async (source, durableSource, isTemporary) => {
  const bridge = installBridge();
  const registry = createExportAssetRegistry();
  const kinds = ['image-overlay', 'filler-background'];
  // Both kinds ask for the same source at the same time.
  await Promise.all(kinds.map((kind) => registry.persistAsset(requestFor(kind, source))));
  expect(registry.listEntries()).toMatchObject([{ durableSource, isTemporary }, { durableSource }]);
  // One write for a temporary source although two entries need it, and none for the others.
  expect(bridge.callsOf('persistTempAsset')).toHaveLength(Number(isTemporary));
});

test('a camera clip is converted once for the helper, even when the export that began it is cancelled', async () => {
  const bridge = installBridge();
  // The times are uneven and start at 0.5, so the checks below can tell that the result has a
  // steady rate and keeps its start.
  const clip = URL.createObjectURL(await makeGrayVideo([0.5, 0.75, 1, 1.25, 0.5 + 29 / 30]));
  const run = new AbortController();
  // Both requests begin before the abort, so the second one depends on a conversion that the first
  // has started.
  const [cancelled, other] = [
    persistForHelper('camera-video', clip, run.signal),
    persistForHelper('camera-video', clip),
  ];
  run.abort();
  await expect(cancelled).rejects.toMatchObject({ name: 'AbortError' });
  // The third request comes after the conversion has finished and has to get the same file.
  expect([await other, await persistForHelper('camera-video', clip)]).toEqual(Array(2).fill('/tmp/assets/my-file.mp4'));

  const written = bridge.callsOf('persistTempAsset');
  expect(written).toHaveLength(1);
  const track = await new Input({
    source: new BufferSource(written[0]![1]),
    formats: ALL_FORMATS,
  }).getPrimaryVideoTrack();
  // A precision of 0 allows a difference of less than 0.5 from 30 packets per second.
  expect((await track!.computePacketStats()).averagePacketRate).toBeCloseTo(30, 0);
  expect(await track!.getFirstTimestamp()).toBeCloseTo(0.5, 2);
  // Clearing the cache also deletes the file that it held.
  await clearHelperMediaCache();
  expect(bridge.callsOf('deleteFilePath')).toEqual([['/tmp/assets/my-file.mp4']]);
});

test('a voiceover without sound is refused', async () => {
  // The source has a picture but no audio, so there is nothing to convert into a voiceover.
  installBridge();
  await expect(persistForHelper('voiceover-audio', URL.createObjectURL(await makeGrayVideo([0])))).rejects.toThrow(
    'The voiceover-audio source cannot be decoded or encoded on this system.',
  );
});

test('a conversion that the platform aborts fails, and is not tried for ever', async () => {
  installBridge();
  // The error has the name of a cancellation, but no caller has cancelled. It has to reach the
  // caller after a single read instead of starting the conversion again.
  const read = vi.spyOn(window, 'fetch').mockRejectedValueOnce(new DOMException('The read has ended.', 'AbortError'));
  await expect(persistForHelper('camera-video', 'blob:clip')).rejects.toThrow('The read has ended.');
  expect(read).toHaveBeenCalledOnce();
  read.mockRestore();
});
