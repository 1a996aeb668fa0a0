/*
 * Runs ffprobe and ffmpeg on the same file at once and joins their results by frame index. The
 * first gives times, key frames and the format; the second shrinks each picture to a single pixel,
 * whose colour is the picture's average.
 */
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

const run = promisify(execFile);

export interface VideoFrame {
  seconds: number;
  /** The average red of the picture, from 0 to 255. */
  red: number;
  green: number;
  blue: number;
}

export interface Video {
  codec: string;
  width: number;
  height: number;
  seconds: number;
  frames: VideoFrame[];
  /**
   * Positions in the list of frames, not times.
   */
  keyFrameIndices: number[];
}

/** Plays a video to its end and returns its frames. Throws if it can't be played. */
export async function playVideo(filePath: string): Promise<Video> {
  // Node.js allows only 1 MiB of output by default, which the JSON of a long video can exceed.
  const limits = { maxBuffer: 256 * 1024 * 1024 };
  const [description, colours] = await Promise.all([
    run(
      'ffprobe',
      [
        ...['-v', 'error', '-select_streams', 'v:0', '-of', 'json'],
        ...['-show_entries', 'stream=codec_name,width,height:format=duration:frame=pts_time,key_frame', filePath],
      ],
      limits,
    ),
    run(
      'ffmpeg',
      [
        ...['-v', 'error', '-i', filePath, '-vf', 'scale=1:1:flags=area', '-fps_mode', 'passthrough'],
        ...['-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'],
      ],
      { ...limits, encoding: 'buffer' },
    ),
  ]);
  // Durations and times arrive as strings, hence the conversions to numbers below.
  const { streams, format, frames } = JSON.parse(description.stdout) as {
    streams: { codec_name: string; width: number; height: number }[];
    format: { duration: string };
    frames: { pts_time: string; key_frame: number }[];
  };
  const [stream] = streams;
  if (!stream || frames.length === 0) throw new Error(`"${filePath}" has no pictures.`);
  return {
    codec: stream.codec_name,
    width: stream.width,
    height: stream.height,
    seconds: Number(format.duration),
    frames: frames.map(({ pts_time }, index) => {
      // Each frame takes three bytes, so frame 2 begins at byte 6. This relies on ffmpeg passing
      // every frame through once; bytes missing at the end are read as 0.
      const [red = 0, green = 0, blue = 0] = colours.stdout.subarray(index * 3);
      return { seconds: Number(pts_time), red, green, blue };
    }),
    keyFrameIndices: frames.flatMap(({ key_frame }, index) => (key_frame ? [index] : [])),
  };
}
