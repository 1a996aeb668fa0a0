/*
 * Measures a sound's loudness as the root mean square of its samples in buckets of time. The
 * samples are squared and added up while FFmpeg's output streams in, so the decoded sound is never
 * held whole. The coarser resolutions are then merged from the finest sums, without decoding
 * again.
 */
import { writeFile } from 'node:fs/promises';
import { asMono } from './extract-audio';
import { probeStream, reportProgress, runFfmpeg } from './run-ffmpeg';

const SAMPLE_RATE = 8000;
const BUCKETS_PER_SECOND = 32;
/**
 * Comes to 250, a whole number, so every full bucket holds equally many samples.
 */
const SAMPLES_PER_BUCKET = SAMPLE_RATE / BUCKETS_PER_SECOND;
/** Number of the finest buckets that one bucket of each resolution contains. */
const LEVEL_FACTORS = [1, 4, 16];
const SAMPLES_PER_REPORT = 60 * SAMPLE_RATE;

function encodeLevel(energies: number[], sampleCount: number, factor: number) {
  const bucketCount = Math.ceil(energies.length / factor);
  const samplesPerBucket = factor * SAMPLES_PER_BUCKET;
  const bytes = Buffer.alloc(bucketCount * 4);
  for (let bucket = 0; bucket < bucketCount; bucket += 1) {
    // Adds sums of squares, since averaging finished loudness values would give a wrong result.
    // The slice is never empty, which `reduce` without a start value requires.
    const energy = energies.slice(bucket * factor, (bucket + 1) * factor).reduce((sum, part) => sum + part);
    // The last bucket may be partly filled: of 600 samples, the third bucket of 250 holds 100.
    // Dividing by 250 would make it too quiet.
    const samples = Math.min(samplesPerBucket, sampleCount - bucket * samplesPerBucket);
    bytes.writeFloatLE(Math.sqrt(energy / samples), bucket * 4);
  }
  return { bucketSeconds: factor / BUCKETS_PER_SECOND, rmsFloat32Base64: bytes.toString('base64') };
}

/** Writes a file's loudness over time in three resolutions. */
export async function extractWaveform(inputPath: string, outputPath: string, sourceFingerprint: string): Promise<void> {
  const { seconds } = probeStream(inputPath, 'audio');
  /** The sum of squared samples in each of the finest buckets. */
  const energies: number[] = [];
  let sampleCount = 0;
  await runFfmpeg(inputPath, [...asMono(SAMPLE_RATE), '-f', 'f32le', 'pipe:1'], async (output) => {
    let unread = Buffer.alloc(0);
    for await (const chunk of output) {
      const bytes = Buffer.concat([unread, chunk]);
      let offset = 0;
      for (; offset + 4 <= bytes.length; offset += 4) {
        const bucket = Math.floor(sampleCount / SAMPLES_PER_BUCKET);
        energies[bucket] = (energies[bucket] ?? 0) + bytes.readFloatLE(offset) ** 2;
        sampleCount += 1;
        if (sampleCount % SAMPLES_PER_REPORT === 0) reportProgress('decoding', sampleCount / SAMPLE_RATE, seconds);
      }
      // A chunk can end inside a 4-byte sample, so up to 3 bytes wait for the next chunk.
      unread = bytes.subarray(offset);
    }
  });
  const artifact = {
    version: 1,
    bucketsPerSecond: BUCKETS_PER_SECOND,
    sourceFingerprint,
    durationSeconds: sampleCount / SAMPLE_RATE,
    levels: LEVEL_FACTORS.map((factor) => encodeLevel(energies, sampleCount, factor)),
  };
  // Reached only if FFmpeg succeeded, so a failed decoding writes nothing here.
  await writeFile(outputPath, JSON.stringify(artifact));
}
