import { probeStream, runFfmpeg } from './run-ffmpeg';

/** Fills a late start and gaps with silence, so that times in the sound match the video. */
export const asMono = (sampleRate: number) => ['-vn', '-ac', '1', '-af', `aresample=${sampleRate}:async=1:first_pts=0`];

export async function extractAudio(inputPath: string, outputPath: string): Promise<void> {
  probeStream(inputPath, 'audio');
  await runFfmpeg(inputPath, [...asMono(16_000), '-c:a', 'pcm_s16le', '-bitexact', '-f', 'wav', `file:${outputPath}`]);
}
