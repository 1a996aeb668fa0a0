import type { CaptureService } from '../services';
import { warmCapturePreviewPool } from './preview-card';

export const capture: CaptureService = {
  warmCapturePreviewPool,
  // No screenshot is taken yet, so the card has none to show.
  capturePreviewGeneration: 0,
  capturePreviewThumbnail: null,
};
