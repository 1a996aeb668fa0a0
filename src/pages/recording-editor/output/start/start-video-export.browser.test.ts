/*
 * Runs `startVideoExport` in a browser against a fake main process, and judges each start by the
 * calls that reached the bridge or by the error it threw. `start` lays the changes of a test over
 * a sample scene with one video, so a test names only what matters to it. The tests cover the
 * choice between the renderer and the native helper, the check for damaged videos, the files
 * written for a job, and what is deleted or cancelled when a start ends early.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { AnnotationDocument } from '#contracts/capture/annotation-document';
import type { NativeExportCapabilities } from '#contracts/export/export-job';
import type { ExportScene } from '#contracts/export/export-scene';
import type { CursorSettings } from '#contracts/project/cursor-settings';
import type { ImageOverlay } from '#contracts/project/overlays';
import { countTo, findFrame, makeGrayVideo } from '#export-engine/testing/gray-video';
import { createSampleScene } from '#export-engine/testing/sample-scene';
import type { BridgeAnswers } from '#page-services/testing/fake-page-bridge';
import { CAPABLE_HELPER, installExportBridge } from '../testing/export-bridge';
import { startVideoExport } from './start-video-export';

const { exportSettings, cursorSettings, settings } = createSampleScene([]);
const gif = { exportSettings: { ...exportSettings, format: 'gif' } } as const;
/**
 * Keeps half the width and half the height. The size test below therefore expects 640 × 360 as the
 * finished size.
 */
const crop = { canvasCropRegion: { x: 0, y: 0, width: 0.5, height: 0.5 } };
/**
 * `buildExportScene` puts this path in place of the blob URL, so the choice of the engine sees the
 * file extension. Its mixed case shows that the comparison must ignore case.
 */
const webm = { videoSourcePaths: ['/tmp/Talk.WebM'] };
const strokes = {
  annotationData: { strokes: [{ id: 'line', startedAt: 0, points: [] }] } as unknown as AnnotationDocument,
};
/**
 * A cursor mode that the helper refuses as long as the cursor is enabled. With `enabled: false`,
 * the same scene goes to the helper.
 */
const otherCursor = {
  cursorData: { positions: [{ x: 0, y: 0, timestamp: 0 }] },
  cursorSettings: { ...cursorSettings, mode: 'raw' } as unknown as CursorSettings,
};
/**
 * An object URL exists only inside this page, so the picture must be written to a file before
 * another process can read it.
 */
const picture = () => URL.createObjectURL(new Blob(['picture'], { type: 'image/png' }));
const overlay = (id: string, src: string) => ({ id, src, startTime: 0, endTime: 1 }) as ImageOverlay;
/**
 * Repeats the requested name in the path, so that the expected paths also check how each file is
 * named.
 */
const persistTempAsset = (filename: string) => `/tmp/assets/${filename}`;

/**
 * The changes are spread last, so a test can replace even the path of the video.
 */
const start = (changes: Partial<ExportScene>, signal?: AbortSignal) =>
  startVideoExport(createSampleScene(['blob:video'], { videoSourcePaths: ['/tmp/a.mp4'], ...changes }), {
    outputPath: '/tmp/Demo.mp4',
    signal,
  });

// Vitest runs the returned function after each test, which restores the console.
beforeEach(() => {
  const log = vi.spyOn(console, 'info').mockImplementation(() => {});
  return () => log.mockRestore();
});

// Each row holds the expected outcome, the changes to the scene, and the changes to the helper's
// capabilities. The outcome is either the engine with its reason or the full message of a refusal.
// Null as capabilities makes the query itself fail.
test.each<[string, Partial<ExportScene>, Partial<NativeExportCapabilities> | null]>([
  ['native-helper: native_helper_capable', {}, {}],
  ['native-helper: native_helper_capable', { ...gif, exportPerformanceMode: 'off' }, {}],
  ['native-helper: native_helper_capable', { ...strokes, exportPerformanceMode: 'off' }, {}],
  [
    'native-helper: native_helper_capable',
    { ...otherCursor, cursorSettings: { ...otherCursor.cursorSettings, enabled: false } },
    {},
  ],
  ['renderer: native_helper_unavailable', {}, null],
  ['renderer: native_helper_binary_missing', {}, { available: false, reason: 'native_helper_binary_missing' }],
  ['renderer: high_performance_export_disabled', { exportPerformanceMode: 'off' }, {}],
  ['renderer: native_helper_capable', crop, {}],
  ['renderer: native_helper_capable', webm, {}],
  ['native-helper: native_helper_capable', { ...webm, ...gif }, {}],
  ['renderer: native_helper_cursor_not_implemented', otherCursor, {}],
  [
    'renderer: native_helper_invalid_source_index',
    { videoSegments: [{ id: 'a', startTime: 0, endTime: 1, sourceIndex: 1 }] },
    {},
  ],
  ['GIF export requires the native exporter (native_helper_gif_unsupported).', gif, { supportedOutputModes: ['mp4'] }],
  [
    'Annotated exports require the native exporter (native_helper_capable). Remove the canvas crop to export it.',
    { ...strokes, ...crop },
    {},
  ],
])('%s (case %#)', async (expected, changes, helper) => {
  const bridge = installExportBridge({
    exportGetCapabilities: () => (helper ? { ...CAPABLE_HELPER, ...helper } : Promise.reject(new Error('No answer.'))),
  });
  // Turns a refusal into a value, so that one comparison below covers both started and refused
  // exports.
  const refusal = await start(changes).then(
    () => null,
    (error: Error) => error.message,
  );
  const request = bridge.callsOf('exportStart')[0]?.[0];
  expect(refusal ?? `${request?.engine}: ${request?.engineSelectionReason}`).toBe(expected);
  // Only the helper reads a manifest. A refused export must not have written one either, because
  // the engine is chosen before any file is prepared.
  expect(bridge.callsOf('exportWriteManifest')).toHaveLength(expected.startsWith('native') ? 1 : 0);
});

test('the renderer gets the cursor as text, and the helper with its manifest alone', async () => {
  const bridge = installExportBridge();
  const cursorData = { positions: [{ x: 0.25, y: 0.5, timestamp: 0 }] };
  // The crop sends the first export to the renderer, and the unchanged scene goes to the helper.
  // Awaiting each start keeps the requests in this order.
  for (const changes of [crop, {}]) await start({ cursorData, ...changes });
  expect(bridge.callsOf('exportStart').map(([request]) => request)).toMatchObject([
    { engine: 'renderer', cursorDataJson: JSON.stringify(cursorData), scene: { cursorData: null } },
    { engine: 'native-helper', cursorDataJson: null, scene: { cursorData: null } },
  ]);
  // The renderer's export writes no manifest, so the first one belongs to the helper.
  const [{ manifestJson }] = bridge.callsOf('exportWriteManifest')[0]!;
  expect(JSON.parse(manifestJson).scene.cursorData).toEqual(cursorData);
});

/**
 * Timestamps of 300 frames at 30 per second, which puts frame 180 at about six seconds.
 */
const TEN_SECONDS = countTo(300).map((frame) => frame / 30);

test.each<[string, (video: Blob) => Promise<Blob>]>([
  ['ends early', async (video) => video.slice(0, await findFrame(video, 180))],
  [
    'is empty from some point on',
    async (video) => {
      const start = await findFrame(video, 180);
      // Fills the rest with zero bytes, so the file keeps its full size and the damage shows only
      // when the frames are read.
      return new Blob([video.slice(0, start), new Uint8Array(video.size - start)]);
    },
  ],
])('a video whose file %s is refused, with the time until which it can be shown', async (_, damage) => {
  const bridge = installExportBridge();
  const videoSources = [URL.createObjectURL(await damage(await makeGrayVideo(TEN_SECONDS)))];
  const clip = (startTime: number, endTime: number) => ({ id: `${startTime}`, startTime, endTime });
  const fillerBlocks = [{ id: 'card', sequenceIndex: 0, duration: 5 }];
  // The damage begins four seconds into the second clip.
  const damaged = { videoSources, fillerBlocks, videoSegments: [clip(0, 1), clip(2, 10)] };
  // The message counts in time of the finished video: 1 second of the first clip, 5 of the card
  // and 4 of the second clip make 0:10. One second less is accepted too.
  await expect(start(damaged)).rejects.toThrow(/^The video can't be read from 0:(09|10) on/);
  expect(bridge.callsOf('exportStart')).toEqual([]);
  // The clip now ends half a second after the damage begins, and such a small gap must not stop
  // the export.
  await start({ ...damaged, videoSegments: [clip(0, 1), clip(2, 6.5)] });
  expect(bridge.callsOf('exportStart')).toHaveLength(1);
});

test.each(['mp4', 'webm'] as const)(
  'a video in %s whose last picture stays for long is not damaged',
  async (container) => {
    installExportBridge();
    // The last frame begins at 0.2 seconds and the clip lasts until 9, so a long stretch without
    // new frames must not count as damage.
    const file = await makeGrayVideo([0, 0.1, 0.2], 9, container);
    const videoSegments = [{ id: 'all', startTime: 0, endTime: 9 }];
    await expect(start({ videoSources: [URL.createObjectURL(file)], videoSegments })).resolves.toBe('job');
  },
);

test('a WebM file that was cut off is refused', async () => {
  installExportBridge();
  const file = await makeGrayVideo(TEN_SECONDS, 10, 'webm');
  const videoSources = [URL.createObjectURL(file.slice(0, file.size / 2))];
  const videoSegments = [{ id: 'all', startTime: 0, endTime: 10 }];
  await expect(start({ videoSources, videoSegments })).rejects.toThrow('is damaged');
});

// The limit is inclusive: 256 MiB still go to the renderer, and one more moves the export to the
// helper.
test.each([
  [256, 'renderer'],
  [257, 'native-helper'],
])(
  '%i MiB are exported by the %s from a WebM or with a cropped canvas, and with strokes on that by neither',
  async (mebibytes, engine) => {
    const bridge = installExportBridge();
    // The size is taken from this header, so the test needs no large file and the body can stay
    // empty.
    const answer = new Response(null, { headers: { 'content-length': `${mebibytes * 1024 * 1024}` } });
    const fetch = vi.spyOn(globalThis, 'fetch').mockResolvedValue(answer);
    onTestFinished(() => fetch.mockRestore());
    await start(crop);
    expect(fetch.mock.calls[0]?.[0]).toBe('lumarek-file:///tmp/a.mp4');
    expect(bridge.callsOf('exportStart')[0]?.[0]).toMatchObject({ engine, croppedSize: { width: 640, height: 360 } });
    await start(webm);
    expect(bridge.callsOf('exportStart')[1]?.[0].engine).toBe(engine);
    // Strokes need the helper and the crop isn't accepted together with them, so this start is
    // refused on both sides of the limit.
    await expect(start({ ...crop, ...strokes })).rejects.toThrow('Remove the canvas crop to export it.');
  },
);

test('pictures that only the page has, and a wallpaper with effects, are handed over as files', async () => {
  const bridge = installExportBridge({ persistTempAsset });
  await start({
    imageOverlays: [overlay('logo', picture()), overlay('empty', '')],
    blurOverlays: [overlay('picture of a new kind', picture()) as never],
    fillerBlocks: [{ id: 'card', sequenceIndex: 1, duration: 2, backgroundUploadUrl: picture() }],
    settings: { ...settings, background: { ...settings.background, effects: { blur: { enabled: true, amount: 50 } } } },
  });
  const [request] = bridge.callsOf('exportStart')[0]!;
  expect(request).toMatchObject({
    durationMs: 3000,
    outputTarget: { tempPath: '/tmp/.Demo.mp4.exporting', finalPath: '/tmp/Demo.mp4' },
    scene: {
      videoSources: ['/tmp/a.mp4'],
      imageOverlays: [{ src: '/tmp/assets/image-overlay-logo.png' }, { src: '' }],
      blurOverlays: [{ src: '/tmp/assets/picture-0.png' }],
      fillerBlocks: [{ backgroundUploadUrl: '/tmp/assets/filler-background-card.png' }],
    },
  });
  const { overlayPlan } = JSON.parse(bridge.callsOf('exportWriteManifest')[0]![0].manifestJson);
  expect(overlayPlan.backgroundRasterPath).toBe('/tmp/assets/desktop-wallpaper.png');
  // Nothing is deleted after a successful start, because the job now refers to these files.
  expect(bridge.callsOf('deleteFilePath')).toEqual([]);
});

const LOGO = '/tmp/assets/image-overlay-logo.png';

// The last two columns are the deleted files and the number of cancelled jobs. If writing the
// manifest fails, its path isn't known yet, so only the logo is deleted. If the user cancels
// during `exportStart`, the job already has the files, so it is cancelled and the page deletes
// nothing.
test.each<[keyof BridgeAnswers, 'fails' | 'is cancelled', string[], number]>([
  ['exportWriteManifest', 'fails', [LOGO], 0],
  ['exportStart', 'fails', [LOGO, '/tmp/manifest.json'], 0],
  ['persistTempAsset', 'is cancelled', [LOGO], 0],
  ['exportWriteManifest', 'is cancelled', [LOGO, '/tmp/manifest.json'], 0],
  ['exportStart', 'is cancelled', [], 1],
])('a start that reaches %s and %s deletes %j', async (member, end, deleted, cancelCount) => {
  const cancellation = new AbortController();
  const bridge = installExportBridge({ persistTempAsset });
  // Keeps the usual answer, because the wrapper below takes its place in `bridge.answers`.
  const answer = bridge.answers[member] as (...args: unknown[]) => unknown;
  Object.assign(bridge.answers, {
    [member]: (...args: unknown[]) => {
      if (end === 'fails') throw new Error('Refused.');
      // Aborts while the call is under way and still lets it succeed, so the start must notice the
      // cancellation afterwards.
      cancellation.abort();
      return answer(...args);
    },
  });
  await expect(start({ imageOverlays: [overlay('logo', picture())] }, cancellation.signal)).rejects.toThrow(
    end === 'fails' ? 'Refused.' : 'aborted',
  );
  expect(bridge.callsOf('deleteFilePath').flat()).toEqual(deleted);
  expect(bridge.callsOf('exportCancel')).toHaveLength(cancelCount);
});
