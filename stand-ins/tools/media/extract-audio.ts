import { probeStream, runFfmpeg } from './run-ffmpeg';

/** Sound that starts late or has gaps is filled with silence, so that its times are those of the video. */
export const asMono = (sampleRate: number) => ['-vn', '-ac', '1', '-af', `aresample=${sampleRate}:async=1:first_pts=0`];

export async function extractAudio(inputPath: string, outputPath: string): Promise<void> {
  probeStream(inputPath, 'audio');
  await runFfmpeg(inputPath, [...asMono(16_000), '-c:a', 'pcm_s16le', '-bitexact', '-f', 'wav', `file:${outputPath}`]);
}
