import { runMediaTool } from './export-helper';

export const describeStreams = async (file: string) =>
  JSON.parse(String(await runMediaTool('ffprobe', '-of', 'json', '-show_streams', file))).streams;

/** Returns red, green and blue of all frames, or of those with these numbers, scaled to a size. */
export async function readFrames(file: string, width: number, height: number, only?: number[]): Promise<Buffer[]> {
  const choice = only ? `select='${only.map((frame) => `eq(n,${frame})`).join('+')}',` : '';
  const filters = `${choice}scale=${width}:${height}:flags=area+accurate_rnd+full_chroma_int+full_chroma_inp`;
  const bytes = await runMediaTool(
    'ffmpeg',
    '-i',
    file,
    '-vf',
    filters,
    '-fps_mode',
    'passthrough',
    '-f',
    'rawvideo',
    '-pix_fmt',
    'rgb24',
    '-',
  );
  const size = 3 * width * height;
  return Array.from({ length: bytes.length / size }, (_, index) => bytes.subarray(index * size, (index + 1) * size));
}

/** Returns the largest difference between two lists of colour levels. */
export function distance(one: ArrayLike<number>, other: ArrayLike<number>): number {
  let most = 0;
  for (let index = 0; index < one.length; index++) most = Math.max(most, Math.abs(one[index]! - other[index]!));
  return most;
}
