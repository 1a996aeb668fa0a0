/*
 * Tests when an opened recording gets a waveform and a playback proxy. Each test opens a session
 * on a bench, advances the fake timers far enough for delayed jobs to start, and then inspects the
 * calls that reached the bridge. Editor state is checked as well where a job's progress or result
 * matters.
 */
import { expect, test, vi } from 'vitest';
import type { Waveform } from '#contracts/editing/derived-media';
import { SAMPLE_FILES, SAMPLE_LAUNCH } from '../testing/sample-work';
import { createDelay, createSessionBench, video } from '../testing/session-bench';

const benchWith = (screen: string) => createSessionBench({ ...SAMPLE_FILES, '/tmp/screen.mp4': screen });
/**
 * Just reaches the limit for a proxy: the same video with 119 seconds gets none.
 */
const LARGE = video(120, 3840);

// Each row holds a name, the screen file, the reported seeks and the expected number of proxies.
// In the third row all seeks are slow, but one covers only 1.9 seconds, and no proxy is made. In
// the last row all three cover 2 seconds, and a single slow one is enough.
test.each<[string, string, [latencyMs: number, distanceSeconds: number][], number]>([
  ['a long and large recording', LARGE, [], 1],
  ['one that is a second shorter', video(119, 3840), [], 0],
  [
    'one that is long alone',
    video(600, 2560),
    [
      [900, 2],
      [900, 2],
      [900, 1.9],
    ],
    0,
  ],
  [
    'one whose far seeks are slow',
    video(10),
    [
      [900, 2],
      [10, 2],
      [10, 2],
    ],
    1,
  ],
])('whether a proxy is made for %s', async (_, screen, seeks, proxyCount) => {
  const { session, bridge } = await benchWith(screen).open(SAMPLE_LAUNCH);
  for (const seek of seeks) session.reportSeekLatency(...seek);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(bridge.callsOf('ensurePlaybackProxy')).toHaveLength(proxyCount);
});

test('a project whose first clip was deleted, with its video, gets a waveform and a proxy for the rest', async () => {
  const bench = benchWith(LARGE);
  const { session, change, editor } = await bench.open(SAMPLE_LAUNCH);
  bench.chosenFolder = '/Walk.lumarek';
  await session.save();
  await session.importProjectAsClip();
  // Keeps only the clip of the second video, so no segment uses the first one any more.
  change({ videoSegments: editor.getDocument().videoSegments.filter(({ sourceIndex }) => sourceIndex === 1) });
  await session.save();
  const { bridge } = await bench.open({ projectDir: '/Walk.lumarek' });
  await vi.advanceTimersByTimeAsync(10_000);
  const requests = [...bridge.callsOf('ensureAudioWaveform'), ...bridge.callsOf('ensurePlaybackProxy')];
  const videoPath = [...bench.disk.keys()].find(
    (filePath) => filePath.includes('assets') && filePath.includes('video-'),
  );
  // One waveform and one proxy, both for the remaining video. A request for the deleted clip's
  // video would add another path.
  expect(requests.map(([{ sourcePath }]) => sourcePath)).toEqual([videoPath, videoPath]);
});

test('a proxy waits for the waveform, and its picture for the playback to stop', async () => {
  const bench = benchWith(LARGE);
  const waveform = createDelay<Waveform>();
  const { editor, bridge } = await bench.open(SAMPLE_LAUNCH, { ensureAudioWaveform: () => waveform.promise });
  await vi.advanceTimersByTimeAsync(10_000);
  // The first test shows that ten seconds are enough for a proxy to be requested, so the empty
  // list means that the pending waveform holds it back.
  expect([bridge.callsOf('ensurePlaybackProxy'), editor.getView().audioWaveformStates]).toEqual([
    [],
    [{ status: 'pending' }],
  ]);

  const levels = [{ bucketSeconds: 1 / 32, rmsFloat32Base64: 'AAAAAA==' }];
  const artifact = {
    version: 1,
    bucketsPerSecond: 32,
    sourceFingerprint: 'ab'.repeat(32),
    durationSeconds: 120,
    levels,
  };
  // The file has to exist before the promise resolves with its path. Playback also starts first,
  // so that the proxy is finished while the video plays.
  bench.disk.set('/waveform.json', new Blob([JSON.stringify(artifact)]));
  editor.store.setIsPlaying(true);
  waveform.resolve({ artifactPath: '/waveform.json', cacheHit: false });
  await expect.poll(() => editor.getView().audioWaveformStates[0]?.status).toBe('ready');
  await vi.advanceTimersByTimeAsync(10_000);
  // The proxy has been requested, but its URL stays out of the view during playback.
  expect([bridge.callsOf('ensurePlaybackProxy').length, editor.getView().proxyUrls]).toEqual([1, []]);
  editor.store.setIsPlaying(false);
  await vi.advanceTimersByTimeAsync(200);
  expect(editor.getView().proxyUrls).toEqual([expect.stringContaining('screen.mp4.proxy')]);

  // Removes the URL of a playback proxy (a smaller copy of a video), as the preview does when the file is gone from the
  // cache.
  editor.setView({ proxyUrls: [undefined] });
  // Losing the URL must not cause a second request, so the count stays at 1.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(bridge.callsOf('ensurePlaybackProxy')).toHaveLength(1);
});

test('a running or cancelled proxy is not asked for again, not even after a save has moved its source', async () => {
  // Never settles, which keeps the job unfinished through both saves.
  const ensurePlaybackProxy = () => new Promise<never>(() => {});
  const { session, bridge } = await benchWith(LARGE).open(SAMPLE_LAUNCH, { ensurePlaybackProxy });
  await vi.advanceTimersByTimeAsync(10_000);
  expect(session.overlays.getState().proxyProgress).toEqual({ phase: 'queued', progress: 0 });
  await session.save();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(bridge.callsOf('ensurePlaybackProxy')).toHaveLength(1);
  session.cancelProxyJobs();
  await session.save();
  await vi.advanceTimersByTimeAsync(10_000);
  // Collected after the last wait, so a proxy requested after the cancellation would add an id
  // without a matching cancel call and fail the comparison.
  const requestIds = bridge.callsOf('ensurePlaybackProxy').map(([{ requestId }]) => [requestId]);
  expect(bridge.callsOf('cancelDerivedMediaJob')).toEqual(requestIds);
  expect(session.overlays.getState().proxyProgress).toBeNull();
});
