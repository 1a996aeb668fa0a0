/*
 * Guesses the file size from pixel count and format alone, without encoding anything, so the
 * result is a rough label and no limit to rely on.
 */
import type { CropRegion } from '#contracts/base/geometry';
import type { CaptureExportFormat, CaptureManifest } from '#contracts/project/capture-manifest';
import { normalizeCaptureExportFormat } from '../document/capture-defaults';

const BYTES_PER_PIXEL: Record<CaptureExportFormat, number> = { jpg: 0.32, png: 0.8 };

/**
 * Regions are fractions of the whole, so no crop counts as 1.
 */
const shareOf = (region: CropRegion | null | undefined) => (region ? region.width * region.height : 1);

/** Estimates the size of the exported file, such as "14MB". The frame is ignored, because it compresses well. */
export function estimateExportSize({
  pngDimensions,
  cropRegion,
  canvasCropRegion,
  exportSettings,
}: CaptureManifest): string {
  if (!pngDimensions) return 'Calculating';
  const pixels =
    pngDimensions.width *
    pngDimensions.height *
    shareOf(cropRegion) *
    shareOf(canvasCropRegion) *
    exportSettings.scale ** 2;
  const bytes = pixels * BYTES_PER_PIXEL[normalizeCaptureExportFormat(exportSettings.format)];
  // 2880 × 1800 pixels at scale 2 as PNG give 16,588,800 bytes, so "16MB"; tiny pictures still
  // read "1MB".
  return `${Math.max(1, Math.round(bytes / 2 ** 20))}MB`;
}
