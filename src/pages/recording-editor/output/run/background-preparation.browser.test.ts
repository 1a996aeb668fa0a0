/*
 * Checks what the editor prepares between exports: camera clips are converted ahead, and the cache
 * of converted media is cleared once no share needs it. Each test opens an editor on a fake export
 * bridge, polls the calls to the media helpers, because the work runs asynchronously, and then
 * stops the preparation.
 */
import { expect, test, vi } from 'vitest';
import { type CameraSegment, DEFAULT_CAMERA_SETTINGS } from '#contracts/capture/camera-bubble';
import type { ShareJobSnapshot, ShareJobStage } from '#contracts/sharing/share-job';
import { createRecordingProject } from '../../document/recording-project';
import { createEditor } from '../../editor/editor';
import { clearHelperMediaCache, warmHelperMediaAsset } from '../assets/helper-media';
import { installExportBridge } from '../testing/export-bridge';
import { prepareInBackground } from './background-preparation';
import { createExportController } from './export-controller';

// With `spy`, the real functions still run while their calls are recorded, unless a test replaces
// them.
vi.mock('../assets/helper-media', { spy: true });

function open(changes = {}) {
  const editor = createEditor({ ...createRecordingProject(), videoSrc: 'blob:first', ...changes });
  const { store } = createExportController(editor, async () => ({ projectSaved: false }));
  return { editor, stop: prepareInBackground(editor, store) };
}

test('the camera clips that show are converted ahead, under the name that an export asks for', async () => {
  installExportBridge();
  vi.mocked(warmHelperMediaAsset).mockImplementation(() => {});
  const { stop } = open({
    cameraSegments: ['shown', 'hidden'].map((id) => ({ id, videoUrl: `blob:${id}` }) as CameraSegment),
    cameraSettingsById: { shown: DEFAULT_CAMERA_SETTINGS, hidden: DEFAULT_CAMERA_SETTINGS },
    hiddenCameraSegmentIds: ['hidden'],
    cameraPathByUrl: { 'blob:shown': '/tmp/camera.mp4' },
  });
  // The clip's `blob:` URL must have been replaced by its file path, and a call for the hidden
  // clip would break the match.
  await expect
    .poll(() => vi.mocked(warmHelperMediaAsset).mock.calls)
    .toEqual([['camera-video', '/tmp/camera.mp4', 'camera-source']]);
  stop();
});

test('converted clips outlast a new source for as long as a share reads them', async () => {
  // Each request for the share list takes one stage: the first finds a share still exporting, the
  // second finds it ready.
  const stages: ShareJobStage[] = ['exporting', 'ready'];
  installExportBridge({ shareList: () => [{ stage: stages.shift() } as ShareJobSnapshot] });
  const { editor, stop } = open();
  for (const videoSrc of ['blob:saved', 'blob:saved-again'])
    editor.restoreDocument({ ...editor.getDocument(), videoSrc });
  await expect.poll(() => vi.mocked(clearHelperMediaCache).mock.calls.length).toBeGreaterThan(0);
  // Both stages are used up and the cache was cleared once. Clearing during `exporting` would have
  // left a stage over or added a second call.
  expect([stages.length, vi.mocked(clearHelperMediaCache).mock.calls.length]).toEqual([0, 1]);
  stop();
});
