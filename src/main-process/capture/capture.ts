import type { CaptureService } from '../services';
import { ensureCapturePreviewWindow, scheduleCapturePreviewIdleTeardown } from './preview-card';

export const capture: CaptureService = {
  ensureCapturePreviewWindow,
  scheduleCapturePreviewIdleTeardown,
  // No screenshot is taken yet, so the card has none to show.
  capturePreviewGeneration: 0,
  capturePreviewThumbnail: null,
};
