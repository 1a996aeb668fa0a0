/*
 * Checks which failures `exportInPage` answers with a second attempt, which worker modes it uses,
 * and which file name the download gets. The engine is mocked and the click on the link is
 * replaced, so no video is encoded or saved.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createAbortError } from '#export-engine/abort';
import { createSampleScene } from '#export-engine/testing/sample-scene';
import { exportInPage } from './in-page-export';
import { ProgressMeter } from './progress-meter';

/**
 * `vi.mock` is moved above the imports, so its factory can only use values that were created with
 * `vi.hoisted`.
 */
const engine = vi.hoisted(() => ({ encodeVideoWithZooms: vi.fn(), resetVideoEncoderRuntime: vi.fn() }));
vi.mock('#export-engine/engine', () => engine);

afterEach(() => {
  vi.resetAllMocks();
  vi.restoreAllMocks();
});

// The last row has a matching message but is an abort error, which must not lead to a retry.
test.each<[string, Error | null, string[], string[]]>([
  ['My: Demo/1', null, ['auto'], ['My Demo1.mp4']],
  ['?!', new Error('FS error'), ['auto', 'off'], ['zoom-video.mp4']],
  ['Demo', new Error('The encoder has failed.'), ['auto'], []],
  ['Demo', createAbortError('FS error'), ['auto'], []],
])('"%s" after %s is tried in the modes %j and downloaded as %j', async (projectName, failure, modes, downloads) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
  engine.encodeVideoWithZooms.mockResolvedValue(new Blob());
  // This single rejection is used up before the lasting answer above, so a second attempt
  // succeeds.
  if (failure) engine.encodeVideoWithZooms.mockRejectedValueOnce(failure);
  const run = { meter: new ProgressMeter({ seconds: 3, isNative: false }, 0), signal: new AbortController().signal };

  const end = await exportInPage(createSampleScene(['blob:video'], { projectName }), run).catch((error) => error);
  expect(end).toEqual(downloads.length > 0 ? { status: 'completed', filePath: null, engine: 'Renderer' } : failure);
  expect(engine.encodeVideoWithZooms.mock.calls.map(([, , options]) => options.workerJobMode)).toEqual(modes);
  expect((click.mock.contexts as HTMLAnchorElement[]).map(({ download }) => download)).toEqual(downloads);
});
