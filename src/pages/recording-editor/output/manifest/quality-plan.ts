/*
 * Turns the chosen export settings into the encoding values of the manifest, with one branch for
 * GIF and one for H.264 video in MP4.
 */
import type { ExportSettings } from '#contracts/export/export-scene';
import type { ExportQualityPlan } from '#contracts/export/native-export-manifest';
import { getExportVideoBitrateMbps } from '#render-model/frame/export-resolutions';
import { GIF_SETTINGS } from '../export-settings';

export function buildQualityPlan({ format, frameRate, resolution, compression }: ExportSettings): ExportQualityPlan {
  const common = { compression, pixelFormat: 'bgra' } as const;
  if (format === 'gif') {
    // The chosen frame rate can lower that of a GIF but never raise it above the limit in
    // `GIF_SETTINGS`, and the chosen resolution is ignored.
    return {
      ...common,
      format,
      videoCodec: 'gif',
      audioCodec: 'none',
      frameRate: Math.min(GIF_SETTINGS.frameRate, frameRate),
      resolution: GIF_SETTINGS.resolution,
      profile: 'none',
      colorSpace: 'srgb',
      estimatedVideoBitrateMbps: 0,
      keyFrameIntervalSeconds: 1,
      allowHardwareEncode: false,
    };
  }
  // Every format other than `gif` gets here and is written as `mp4`. Sharing doubles the key frame
  // interval from one second to two.
  return {
    ...common,
    format: 'mp4',
    videoCodec: 'h264',
    audioCodec: 'aac-lc',
    frameRate,
    resolution,
    profile: 'high',
    colorSpace: 'bt709',
    estimatedVideoBitrateMbps: getExportVideoBitrateMbps(resolution, compression, frameRate),
    keyFrameIntervalSeconds: compression === 'share' ? 2 : 1,
    allowHardwareEncode: true,
  };
}
