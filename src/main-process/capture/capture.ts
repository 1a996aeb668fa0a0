import type { CaptureService } from '../services';
import { getRecordingsTempDir } from '../shell/managed-folders';
import { deleteStaleEntries } from '../stale-files';
import { broadcastSCKStatus, setSCKStatusCallback, warmMacOSMajorVersion } from './native-recorder';
import { ensureCapturePreviewWindow, scheduleCapturePreviewIdleTeardown } from './preview-card';

export const capture: CaptureService = {
  ensureCapturePreviewWindow,
  scheduleCapturePreviewIdleTeardown,
  // No screenshot is taken yet, so the card has none to show.
  capturePreviewGeneration: 0,
  capturePreviewThumbnail: null,
  cleanupRecordingsDir: () => deleteStaleEntries(getRecordingsTempDir()),
  warmMacOSMajorVersion,
  setSCKStatusCallback,
  broadcastSCKStatus,
};
