/*
 * Checks a waveform file of unknown shape and decodes its levels into samples. Parsing comes first
 * and throws on a wrong version or malformed fields. It checks only that the samples are a string,
 * so damaged sample data throws later, during decoding.
 */
import { isJsonObject } from '#contracts/base/json';
import { isFiniteNumber } from '#render-model/base/numbers';

/** Loudness of a media file, in the format of the media helper. */
interface WaveformArtifact {
  version: 1;
  bucketsPerSecond: 32;
  sourceFingerprint: string;
  durationSeconds: number;
  /** The sound at several resolutions, each as little-endian 32-bit floats. */
  levels: { bucketSeconds: number; rmsFloat32Base64: string }[];
}

export interface WaveformLevel {
  bucketSeconds: number;
  /** Values are finite and never negative. */
  samples: Float32Array;
}

export interface DecodedWaveform {
  durationSeconds: number;
  levels: WaveformLevel[];
}

export type WaveformState = { status: 'ready'; artifact: DecodedWaveform } | { status: 'pending' | 'unavailable' };

function parseLevel(level: unknown): WaveformArtifact['levels'][number] {
  // Anything but an object becomes an empty one, so that null fails the check below with the same
  // error as a bad field.
  const { bucketSeconds, rmsFloat32Base64 } = isJsonObject(level) ? level : ({} as Record<string, unknown>);
  if (!isFiniteNumber(bucketSeconds) || bucketSeconds <= 0 || typeof rmsFloat32Base64 !== 'string') {
    throw new Error('Invalid waveform level.');
  }
  return { bucketSeconds, rmsFloat32Base64 };
}

export function parseWaveformArtifact(value: unknown): WaveformArtifact {
  if (!isJsonObject(value) || value.version !== 1 || value.bucketsPerSecond !== 32) {
    throw new Error('Unsupported waveform artifact.');
  }
  const { sourceFingerprint, durationSeconds, levels } = value;
  // A duration of 0 is accepted, whereas an empty list of levels is refused.
  const hasDuration = isFiniteNumber(durationSeconds) && durationSeconds >= 0;
  if (typeof sourceFingerprint !== 'string' || !hasDuration || !Array.isArray(levels) || levels.length === 0) {
    throw new Error('Invalid waveform artifact metadata.');
  }
  return { version: 1, bucketsPerSecond: 32, sourceFingerprint, durationSeconds, levels: levels.map(parseLevel) };
}

function decodeSamples(base64: string): Float32Array {
  // Yields one character per byte, and throws by itself if the text isn't valid base64.
  const text = atob(base64);
  // A float takes four bytes, so 6 bytes, for example, can't be a list of samples.
  if (text.length % 4 !== 0) throw new Error('Waveform level has an invalid byte length.');
  const bytes = new DataView(new ArrayBuffer(text.length));
  for (let index = 0; index < text.length; index += 1) bytes.setUint8(index, text.charCodeAt(index));
  return new Float32Array(text.length / 4).map((_, index) => {
    // `true` selects little-endian, whatever the byte order of the machine. A `Float32Array` over
    // the same buffer would use the machine's order.
    const sample = bytes.getFloat32(index * 4, true);
    // NaN, infinite and negative values become silence. A single NaN would otherwise spoil the
    // peak by which all samples are divided.
    return Number.isFinite(sample) && sample > 0 ? sample : 0;
  });
}

export const decodeWaveformLevels = ({ durationSeconds, levels }: WaveformArtifact): DecodedWaveform => ({
  durationSeconds,
  levels: levels.map(({ bucketSeconds, rmsFloat32Base64 }) => ({
    bucketSeconds,
    samples: decodeSamples(rmsFloat32Base64),
  })),
});
