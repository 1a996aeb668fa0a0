/*
 * Launches a session from a saved project whose wallpaper came from the desktop, then checks the
 * background the editor ends up with. The fake bridge has to be installed first, because the
 * launch throws without one. A readable object URL must survive unchanged, while an unreadable one
 * is dropped but its source stays 'desktop'.
 */
import { expect, test } from 'vitest';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { buildInitialDocument } from '../document/initial-document';
import { sampleLaunch } from '../testing/sample-launch';
import { launchCaptureSession } from './launch-capture-session';

test.each([
  ['keeps the picture of the desktop that it was saved with', URL.createObjectURL(new Blob(['picture'])), true],
  ["asks for the desktop's picture again when its file is gone", 'blob:gone', false],
])('a project %s', async (_, wallpaperUploadUrl, isKept) => {
  const { settings, ...document } = buildInitialDocument(sampleLaunch());
  const background = { ...settings.background, wallpaperUploadUrl, wallpaperUploadSource: 'desktop' as const };
  const manifest = { ...document, settings: { ...settings, background } };
  installFakePageBridge({
    consumePendingCaptureData: () => sampleLaunch({ manifest }),
    // The launch reads only `sessionId` from this answer, hence the cast.
    beginEditorRecovery: () => ({ sessionId: 'session' }) as never,
  });
  const { editor } = await launchCaptureSession();
  const shown = editor.store.getDocument().settings.background;
  expect([shown.wallpaperUploadUrl, shown.wallpaperUploadSource]).toEqual([
    isKept ? wallpaperUploadUrl : undefined,
    'desktop',
  ]);
});
