/*
 * Builds a ready capture session for tests from a drawn screenshot. The bridge is installed before
 * the session is created, and its text recognition answers with the very words that were drawn.
 */
import type { CaptureEditorLaunchData } from '#contracts/editing/editor-launch';
import { DEFAULT_APP_PREFERENCES } from '#page-services/preferences/preferences-store';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { createCaptureSession } from '../session/capture-session';
import { sampleLaunch } from './sample-launch';
import { drawSampleScreenshot, SAMPLE_SIZE } from './sample-screenshot';

/** Opens a session with the sample screenshot and a fake main process that accepts every write. */
export async function openSample(changes: Partial<CaptureEditorLaunchData> = {}) {
  const { url, regions } = await drawSampleScreenshot();
  const bridge = installFakePageBridge({
    getAppPreferences: () => DEFAULT_APP_PREFERENCES,
    captureRecognizeText: () => ({ ok: true, regions }),
    saveCaptureManifest: () => ({ ok: true, path: '/Users/ada/manifest.json' }),
    copyTextToClipboard: () => {},
  });
  // The picture's data URL stands in for a file path. `changes` come last, so a test can override
  // the picture and its size, too.
  const launch = sampleLaunch({ pngPath: url, pngDimensions: SAMPLE_SIZE, ...changes });
  // Null is also what a real launch passes on when recovery couldn't be started.
  return { bridge, session: createCaptureSession(launch, Promise.resolve(null)) };
}
