import { createInterface } from 'node:readline';
import { probeStream, reportProgress, runFfmpeg } from './run-ffmpeg';

interface ProxyProfile {
  maxLongEdge: number;
  maxFps: number;
  keyframeIntervalSeconds: number;
}

/** Writes a smaller copy of a video without sound that is fast to seek in. Sound always plays from the original. */
export async function createProxy(inputPath: string, outputPath: string, profile: ProxyProfile): Promise<void> {
  const { maxLongEdge, maxFps, keyframeIntervalSeconds } = profile;
  const { seconds, framesPerSecond } = probeStream(inputPath, 'video');
  // Gives the copy a constant frame rate, which puts a key frame near every moment. A screen recording has few frames
  // while nothing moves.
  const fps = framesPerSecond >= 24 ? Math.min(framesPerSecond, maxFps) : maxFps;
  const side = (length: string) => `'max(2,2*trunc(${length}*min(1,${maxLongEdge}/max(iw,ih))/2+0.001))'`;
  const args = [
    ...['-an', '-vf', `fps=${fps},scale=${side('iw')}:${side('ih')}:flags=bilinear`, '-pix_fmt', 'yuv420p'],
    ...['-c:v', 'libx264', '-preset', 'veryfast', '-bf', '0'],
    ...['-g', String(Math.max(1, Math.floor(fps * keyframeIntervalSeconds)))],
    ...['-movflags', '+faststart', '-progress', 'pipe:1', '-f', 'mp4', `file:${outputPath}`],
  ];
  await runFfmpeg(inputPath, args, async (output) => {
    for await (const line of createInterface(output)) {
      const [, microseconds] = /^out_time_us=(\d+)$/.exec(line) ?? [];
      if (microseconds) reportProgress('encoding', Number(microseconds) / 1e6, seconds);
    }
  });
}
