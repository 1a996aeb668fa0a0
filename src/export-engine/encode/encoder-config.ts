import type { ExportCompression } from '#contracts/export/export-scene';
import {
  getExportVideoBitrateMbps,
  resolveExportResolutionForDimensions,
} from '#render-model/frame/export-resolutions';

export interface VideoFormat {
  width: number;
  height: number;
  fps: number;
  compression: ExportCompression;
}

const FULL_HD_PIXELS = 1920 * 1080;
/** Largest frame in H.264 level 5.1, in macroblocks. Square and vertical pictures at 4K are larger. */
const LEVEL_5_1_MACROBLOCKS = 36_864;

/** Returns the codec string for Constrained Baseline, with the level that the size and frame rate need. */
export function getH264CodecString(width: number, height: number, fps: number): string {
  if (width * height <= FULL_HD_PIXELS) return fps > 30 ? 'avc1.42E02A' : 'avc1.42E028';
  const macroblocks = Math.ceil(width / 16) * Math.ceil(height / 16);
  return fps > 30 || macroblocks > LEVEL_5_1_MACROBLOCKS ? 'avc1.42E03C' : 'avc1.42E033';
}

/** Returns the bitrate in bits per second. */
const getWebCodecsBitrate = (compression: ExportCompression, width: number, height: number, fps: number) =>
  Math.round(1e6 * getExportVideoBitrateMbps(resolveExportResolutionForDimensions(width, height), compression, fps));

const buildExportEncoderConfig = ({ width, height, fps, compression }: VideoFormat): VideoEncoderConfig => ({
  codec: getH264CodecString(width, height, fps),
  width,
  height,
  bitrate: getWebCodecsBitrate(compression, width, height, fps),
  bitrateMode: 'variable',
  framerate: fps,
  hardwareAcceleration: 'prefer-hardware',
  // Prefers quality to "realtime", because an encoder may otherwise drop frames to keep up.
  latencyMode: 'quality',
  avc: { format: 'avc' },
});

export const hasVideoEncoder = (): boolean => typeof VideoEncoder !== 'undefined' && typeof VideoFrame !== 'undefined';

/**
 * Finds a configuration that this machine supports, preferably with a hardware encoder, or null. Without this check,
 * configuring an encoder would fail later, in its error callback.
 */
export async function findSupportedEncoderConfig(format: VideoFormat): Promise<VideoEncoderConfig | null> {
  if (!hasVideoEncoder()) return null;
  const preferred = buildExportEncoderConfig(format);
  for (const config of [preferred, { ...preferred, hardwareAcceleration: 'no-preference' as const }]) {
    const answer = await VideoEncoder.isConfigSupported(config).catch(() => null);
    if (answer?.supported) return config;
  }
  return null;
}

export const isExportEncoderConfigSupported = async (format: VideoFormat): Promise<boolean> =>
  (await findSupportedEncoderConfig(format)) !== null;
