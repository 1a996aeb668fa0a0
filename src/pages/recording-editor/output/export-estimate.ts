/** Estimates the duration and the file size of an export before it starts. */
import { getOwn } from '#contracts/base/get-own';
import type { ExportCompression } from '#contracts/export/export-scene';
import { hasPageBridge } from '#page-services/page-bridge';
import { EXPORT_RESOLUTION_WIDTHS, getExportVideoBitrateMbps } from '#render-model/frame/export-resolutions';
import { prefersRenderer } from './start/choose-engine';
import type { ExportInput } from './start/export-scene';

/**
 * The speeds of the renderer in the page: legacy if the browser lacks a feature, partial if a mode
 * isn't left on auto, otherwise accelerated.
 */
type ExportEngineTier = 'legacy' | 'partial' | 'accelerated';

/** Seconds of work for each second of 720p video at 30 frames per second. */
const EXPORT_ESTIMATE_FACTORS: Record<ExportEngineTier, Record<ExportCompression, number>> = {
  legacy: { minimal: 0.5, socials: 0.45, web: 0.4, share: 0.4 },
  partial: { minimal: 0.42, socials: 0.36, web: 0.31, share: 0.31 },
  accelerated: { minimal: 0.17, socials: 0.14, web: 0.13, share: 0.13 },
};

/**
 * Work that doesn't depend on the resolution: a fixed part and a part for each second of output. A
 * voiceover differs from the video's own sound only in the fixed part.
 */
const EXPORT_ESTIMATE_BASES = {
  legacy: {
    baseNoAudioSeconds: 6,
    baseVideoAudioSeconds: 8,
    baseVoiceoverAudioSeconds: 8,
    perSecondNoAudio: 0.15,
    perSecondWithAudio: 0.2,
  },
  partial: {
    baseNoAudioSeconds: 4.2,
    baseVideoAudioSeconds: 4.9,
    baseVoiceoverAudioSeconds: 7,
    perSecondNoAudio: 0.11,
    perSecondWithAudio: 0.2,
  },
  accelerated: {
    baseNoAudioSeconds: 1.7,
    baseVideoAudioSeconds: 3.1,
    baseVoiceoverAudioSeconds: 4.9,
    perSecondNoAudio: 0.04,
    perSecondWithAudio: 0.14,
  },
};

/**
 * Added to the renderer's time if the feature occurs at all. For one minute of video, a camera
 * costs 0.8 + 1 = 1.8 seconds.
 */
const EXPORT_ESTIMATE_SURCHARGES = {
  camera: { baseSeconds: 0.8, perMinuteSeconds: 1 },
  titleCards: { baseSeconds: 0.4, perMinuteSeconds: 0.6 },
};

/**
 * The helper's costs have no entry for the compression, so changing it alters the estimated size
 * but not the time.
 */
const NATIVE_ESTIMATE = {
  /** Seconds of work for each second of 1080p video at 30 frames per second. */
  factor: 0.42,
  baseSeconds: 1.5,
  audioSeconds: 0.5,
  camera: { baseSeconds: 1.5, perSecond: 0.14 },
  titleCardSeconds: 0.5,
};

/**
 * Lower limits in seconds, which are also the whole estimate for a video without any length.
 */
const LEAST_SECONDS = { renderer: 3, native: 2 };
/**
 * Megabits per second of the sound, added to the bitrate of the video.
 */
const AUDIO_MBPS = 0.192;
/**
 * Looked up as global names. If a single one is missing, the estimate uses the legacy tier.
 */
const FAST_PATH_FEATURES = ['VideoEncoder', 'VideoFrame', 'Worker', 'OffscreenCanvas', 'createImageBitmap'];

/** Returns the duration of the video without title cards, which are exported almost at once. */
const sumSegmentOutputSeconds = ({ videoSegments }: ExportInput): number =>
  videoSegments.reduce(
    (sum, { startTime, endTime, speed = 1 }) => sum + Math.max(0, endTime - startTime) / (speed > 0 ? speed : 1),
    0,
  );

/**
 * A segment without settings counts as hidden. One visible camera is enough to charge for the
 * whole video, however short its segment is.
 */
const showsCamera = ({ cameraSegments, cameraSettingsById }: ExportInput): boolean =>
  cameraSegments.some(({ id }) => getOwn(cameraSettingsById, id)?.showCamera);

/** Returns the pixels per second, relative to a video of the given width at 30 frames per second. */
const getRelativePixelRate = (width: number, { exportSettings: { resolution, frameRate } }: ExportInput): number =>
  (EXPORT_RESOLUTION_WIDTHS[resolution] / width) ** 2 * (frameRate / 30);

function getExportEngineTier(input: ExportInput, fastPathSupported: boolean): ExportEngineTier {
  if (!fastPathSupported) return 'legacy';
  // All three have to be 'auto'. Any other value in one of them leads to the slower partial tier.
  const modes = [input.exportPerformanceMode, input.exportWorkerJobMode, input.exportDecoderMode];
  return modes.every((mode) => mode === 'auto') ? 'accelerated' : 'partial';
}

/**
 * Estimates an export by the renderer in the page, as the sum of work for pixels, sound, camera
 * and title cards.
 */
function estimateExportSeconds(input: ExportInput, tier: ExportEngineTier): number {
  const duration = sumSegmentOutputSeconds(input);
  // Without this return, an empty video would still be charged the fixed costs, such as 3.1
  // seconds for sound in the accelerated tier.
  if (duration <= 0) return LEAST_SECONDS.renderer;
  const bases = EXPORT_ESTIMATE_BASES[tier];
  // Counts only if the sound is included. A silent export uses baseNoAudioSeconds, whatever the
  // mode is.
  const audioBase =
    input.audioTrackMode === 'voiceover' ? bases.baseVoiceoverAudioSeconds : bases.baseVideoAudioSeconds;
  const { camera, titleCards } = EXPORT_ESTIMATE_SURCHARGES;
  const charge = ({ baseSeconds, perMinuteSeconds }: typeof camera) => baseSeconds + (duration / 60) * perMinuteSeconds;
  // One minute of 1080p at 30 frames per second has 2.25 times the pixels of 720p. Accelerated and
  // with minimal compression, that is 60 × 2.25 × 0.17 = 22.95, plus 3.1 + 60 × 0.14 for the
  // sound: 34.45 seconds.
  const seconds =
    duration * getRelativePixelRate(1280, input) * EXPORT_ESTIMATE_FACTORS[tier][input.exportSettings.compression] +
    (input.includeAudioTrack
      ? audioBase + duration * bases.perSecondWithAudio
      : bases.baseNoAudioSeconds + duration * bases.perSecondNoAudio) +
    (showsCamera(input) ? charge(camera) : 0) +
    (input.fillerBlocks.length > 0 ? charge(titleCards) : 0);
  return Math.max(LEAST_SECONDS.renderer, seconds);
}

/**
 * Estimates an export by the native helper. Its factor is measured against 1080p, not 720p as for
 * the renderer, so the factors of the two can't be compared directly.
 */
function estimateExportSecondsByResolution(input: ExportInput): number {
  const duration = sumSegmentOutputSeconds(input);
  // An empty video with sound and a camera would otherwise get 3.5 seconds of fixed costs.
  if (duration <= 0) return LEAST_SECONDS.native;
  const { factor, baseSeconds, audioSeconds, camera, titleCardSeconds } = NATIVE_ESTIMATE;
  // 4K at 60 frames per second has 4 × 2 = 8 times the pixel rate, so one minute takes 60 × 8 ×
  // 0.42 = 201.6 seconds before the other costs.
  const seconds =
    duration * getRelativePixelRate(1920, input) * factor +
    baseSeconds +
    (input.includeAudioTrack ? audioSeconds : 0) +
    (showsCamera(input) ? camera.baseSeconds + camera.perSecond * duration : 0) +
    (input.fillerBlocks.length > 0 ? titleCardSeconds : 0);
  // Matters only for short silent videos, as the fixed costs with sound already reach 2 seconds.
  return Math.max(LEAST_SECONDS.native, seconds);
}

/**
 * The size follows from bitrate and length, so it is the same for the helper and the renderer.
 * Title cards add nothing to it.
 */
function estimateExportSizeMb(input: ExportInput): number {
  const { resolution, compression, frameRate } = input.exportSettings;
  const mbps =
    getExportVideoBitrateMbps(resolution, compression, frameRate) + (input.includeAudioTrack ? AUDIO_MBPS : 0);
  // Divides by 8 to get from megabits to megabytes. An empty video still counts as 1.
  return Math.max(1, (sumSegmentOutputSeconds(input) * mbps) / 8);
}

/**
 * The numbers are not rounded. The two format functions below do that for display.
 */
export interface ExportEstimate {
  seconds: number;
  megabytes: number;
  /** Whether the native helper will run the export. */
  isNative: boolean;
}

/**
 * Looks at the page's abilities again in each call that omits the second argument.
 */
export function estimateExport(
  input: ExportInput,
  page = { isInApp: hasPageBridge(), fastPathSupported: FAST_PATH_FEATURES.every((name) => name in globalThis) },
): ExportEstimate {
  // All three conditions are needed. In the application, a cropped canvas, for example, still goes
  // to the renderer, and so does any export with the performance mode off.
  const isNative = page.isInApp && !prefersRenderer(input) && input.exportPerformanceMode !== 'off';
  const seconds = isNative
    ? estimateExportSecondsByResolution(input)
    : estimateExportSeconds(input, getExportEngineTier(input, page.fastPathSupported));
  return { seconds, megabytes: estimateExportSizeMb(input), isNative };
}

export function formatEstimatedTime(seconds: number): string {
  // Rounds before splitting into minutes and seconds, so that 59.6 becomes 1m. The total is at
  // least 1, so the text can't be empty.
  const total = Math.max(1, Math.round(seconds));
  const [minutes, rest] = [Math.floor(total / 60), total % 60];
  // Leaves out a unit that is zero: 61 gives 1m 1s, but 60 gives only 1m.
  return [minutes > 0 && `${minutes}m`, rest > 0 && `${rest}s`].filter(Boolean).join(' ');
}

export function formatEstimatedSize(megabytes: number): string {
  // The unit is chosen after rounding, so 999.6 becomes 1.0GB and not 1000MB. From 10,000
  // megabytes on, the decimal is dropped: 12,115 gives 12GB.
  const total = Math.max(1, Math.round(megabytes));
  return total < 1000 ? `${total}MB` : `${(total / 1000).toFixed(total < 10_000 ? 1 : 0)}GB`;
}
