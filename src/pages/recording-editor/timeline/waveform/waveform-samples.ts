import type { SourceTime, VideoTime } from '#contracts/base/time-axes';
import type { VideoSegment } from '#contracts/project/video-segment';
import { clamp, lerp } from '#render-model/base/numbers';
import { getSegmentSourceTimeAtTimelineTime } from '#render-model/timeline/segment-sources';
import type { DecodedWaveform, WaveformLevel, WaveformState } from './waveform-artifact';

/** Loudness of a file from 0 to 1, in samples at equal distances. */
export interface PreparedWaveform {
  samples: Float32Array;
  duration: number;
}

/** Returns the coarsest level with at least two samples for each pixel, or else the finest. */
function pickWaveformLevel({ levels }: DecodedWaveform, widthPx: number): WaveformLevel | undefined {
  const ordered = [...levels].sort((a, b) => a.samples.length - b.samples.length);
  return ordered.find(({ samples }) => samples.length >= 2 * Math.max(1, widthPx)) ?? ordered.at(-1);
}

function normalizeWaveformPeaks(samples: Float32Array): Float32Array {
  const peak = samples.reduce((highest, sample) => Math.max(highest, sample), 0.0001);
  return samples.map((sample) => sample / peak);
}

/** Returns the samples of a waveform that suit the given width, or null while there is nothing to draw. */
export function prepareWaveform(state: WaveformState | undefined, widthPx: number): PreparedWaveform | null {
  if (state?.status !== 'ready') return null;
  const level = pickWaveformLevel(state.artifact, widthPx);
  return level ? { samples: normalizeWaveformPeaks(level.samples), duration: state.artifact.durationSeconds } : null;
}

function sampleAt({ samples, duration }: PreparedWaveform, time: SourceTime): number {
  if (duration <= 0) return 0;
  return samples[clamp(Math.floor((time / duration) * samples.length), 0, samples.length - 1)] ?? 0;
}

const sampleWaveformAtTimelineTime = (waveform: PreparedWaveform, segment: VideoSegment, time: VideoTime): number =>
  sampleAt(waveform, getSegmentSourceTimeAtTimelineTime(segment, time));

/** Returns the number of samples for a block, whose width is in percent of the timeline. */
export const getSampleCount = (widthPercent: number): number => clamp(Math.round(6 * widthPercent), 120, 600);

const resample = (count: number, from: number, to: number, valueAt: (time: number) => number) =>
  new Float32Array(count).map((_, index) => valueAt(lerp(from, to, index / (count - 1))));

export const getSegmentSamples = (waveform: PreparedWaveform, segment: VideoSegment, count: number): Float32Array =>
  resample(count, segment.startTime, segment.endTime, (time) => sampleWaveformAtTimelineTime(waveform, segment, time));

export const getClipSamples = (waveform: PreparedWaveform, offset: SourceTime, length: number, count: number) =>
  resample(count, offset, offset + length, (time) => sampleAt(waveform, time));
