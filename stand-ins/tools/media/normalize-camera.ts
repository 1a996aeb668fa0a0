import { rmSync } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import {
  ALL_FORMATS,
  EncodedPacketSink,
  EncodedVideoPacketSource,
  FilePathSource,
  Input,
  type InputVideoTrack,
  Mp4OutputFormat,
  Output,
  StreamTarget,
  type StreamTargetChunk,
  type VideoCodec,
} from 'mediabunny';
import { runProgram } from '../run-program';

/** Codecs that browsers can play from an MP4 file. */
const MP4_CODECS: (VideoCodec | null)[] = ['avc', 'hevc', 'vp9', 'av1'];

async function openCamera(filePath: string): Promise<InputVideoTrack> {
  const input = new Input({ source: new FilePathSource(filePath), formats: ALL_FORMATS });
  const track = await input.getPrimaryVideoTrack();
  if (!track) throw new Error(`"${filePath}" has no pictures.`);
  // Refuses files with sound, whose pitch would change with the speed.
  if (await input.getPrimaryAudioTrack())
    throw new Error(`"${filePath}" has sound, which a camera recording never has.`);
  return track;
}

/**
 * Measures the video's start and length, up to the end of the last frame. Recorders often don't store the last frame's
 * duration.
 */
async function measure(packets: EncodedPacketSink): Promise<{ start: number; seconds: number }> {
  const times: number[] = [];
  let end = 0;
  for await (const { timestamp, duration } of packets.packets(undefined, undefined, { metadataOnly: true })) {
    times.push(timestamp);
    end = Math.max(end, timestamp + duration);
  }
  times.sort((one, other) => one - other);
  const [start = 0, last = 0] = [times[0], times.at(-1)];
  const usualSeconds = times.length > 1 ? (last - start) / (times.length - 1) : 1;
  return { start, seconds: (end > last ? end : last + usualSeconds) - start };
}

/**
 * Writes to a file and checks each write's length. The library's own target doesn't notice a write that a full disk has
 * cut short.
 */
const targetOf = (file: FileHandle) =>
  new StreamTarget(
    new WritableStream<StreamTargetChunk>({
      async write({ data, position }) {
        for (let at = 0; at < data.length; ) {
          at += (await file.write(data, at, data.length - at, position + at)).bytesWritten;
        }
      },
    }),
    { chunked: true },
  );

/** Copies the frames with changed durations, so that the video lasts exactly this long. */
export async function normalizeCamera(inputPath: string, outputPath: string, wallSeconds: number): Promise<void> {
  if (!(wallSeconds > 0)) throw new Error(`A video can't last ${wallSeconds} seconds.`);
  const convertedPath = `${outputPath}.converted.mp4`;
  let file: FileHandle | null = null;
  try {
    let track = await openCamera(inputPath);
    if (!MP4_CODECS.includes(track.codec)) {
      runProgram('ffmpeg', [
        ...['-v', 'error', '-i', `file:${inputPath}`, '-fps_mode', 'passthrough', '-c:v', 'libx264', '-crf', '18'],
        ...['-preset', 'veryfast', '-pix_fmt', 'yuv420p', '-y', `file:${convertedPath}`],
      ]);
      track = await openCamera(convertedPath);
    }
    const packets = new EncodedPacketSink(track);
    const { start, seconds } = await measure(packets);
    const stretch = wallSeconds / seconds;

    file = await open(outputPath, 'w');
    const output = new Output({ format: new Mp4OutputFormat({ fastStart: false }), target: targetOf(file) });
    const source = new EncodedVideoPacketSource(track.codec!);
    output.addVideoTrack(source, { rotation: track.rotation });
    await output.start();
    const decoderConfig = await track.getDecoderConfig();
    for await (const packet of packets.packets()) {
      const timestamp = (packet.timestamp - start) * stretch;
      const duration = packet.duration * stretch || wallSeconds - timestamp;
      await source.add(packet.clone({ timestamp, duration }), decoderConfig ? { decoderConfig } : undefined);
    }
    await output.finalize();
  } finally {
    await file?.close();
    rmSync(convertedPath, { force: true });
  }
}
