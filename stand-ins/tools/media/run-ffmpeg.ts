import { once } from 'node:events';
import type { Readable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { startProgram } from '../../start-program';
import { runProgram } from '../run-program';

interface MediaStream {
  /** The duration in seconds, or 0 if the file has none. */
  seconds: number;
  framesPerSecond: number;
}

/** Reads the properties of a stream. Throws an error with a message for people if the file has no such stream. */
export function probeStream(filePath: string, kind: 'audio' | 'video'): MediaStream {
  const entries = ['-show_entries', 'stream=avg_frame_rate:format=duration', '-of', 'json'];
  const output = runProgram('ffprobe', ['-v', 'error', '-select_streams', kind[0]!, ...entries, `file:${filePath}`]);
  const { streams = [], format } = JSON.parse(String(output));
  if (streams.length === 0) throw new Error(`"${filePath}" has no ${kind} track.`);
  const [frames = 0, seconds = 0] = String(streams[0].avg_frame_rate).split('/').map(Number);
  return { seconds: Number(format?.duration) || 0, framesPerSecond: frames / seconds || 0 };
}

export function reportProgress(phase: string, doneSeconds: number, totalSeconds: number): void {
  if (totalSeconds > 0) console.log(JSON.stringify({ phase, progress: Math.min(1, doneSeconds / totalSeconds) }));
}

/**
 * Runs FFmpeg on a file while `readOutput` reads its output. FFmpeg ends with this process, even if this process is
 * killed.
 */
export async function runFfmpeg(
  inputPath: string,
  args: string[],
  readOutput: (output: Readable) => Promise<unknown> = text,
): Promise<void> {
  const ffmpeg = startProgram('ffmpeg', ['-v', 'error', '-nostdin', '-y', '-i', `file:${inputPath}`, ...args], {
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  const [[status], errors] = await Promise.all([
    once(ffmpeg, 'close'),
    text(ffmpeg.stderr!),
    readOutput(ffmpeg.stdout!),
  ]);
  if (status !== 0) throw new Error(errors.trim() || `ffmpeg ended with status ${status}.`);
}
