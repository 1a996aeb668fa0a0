/*
 * Runs the media helper as a program on videos made by FFmpeg, then plays or probes what it wrote.
 * The tests share one bench and its folder, so each uses file names of its own. They cover
 * stretching, refusals, a full disk and the files derived from a recording.
 */
import { execFile } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import { playVideo } from '../video';
import { ToolBench } from './testing/tool-bench';

const bench = new ToolBench({ width: 320, height: 200 });
/**
 * Rejects if the program fails, with its error output in the message, which the test of the small
 * disk relies on.
 */
const execute = promisify(execFile);

const normalize = (inputPath: string, outputPath: string, seconds: string) =>
  bench.run(
    'lumarek-media-helper',
    ...['normalize-camera', '--input-path', inputPath, '--output-path', outputPath, '--wall-duration', seconds],
  );

test('a camera recording is stretched to the time that it took', async () => {
  // Each source lasts one second, so the last column is also the stretch factor. H.264 and VP9 are
  // copied as they are, while VP8 isn't among the codecs kept for MP4 and takes the path through a
  // conversion.
  const cases = [
    ['camera.mp4', ['-c:v', 'libx264'], '1.123456'],
    // A video like a browser's recording: a stream without a known length.
    ['camera-vp9.webm', ['-c:v', 'libvpx-vp9', '-deadline', 'realtime', '-live', '1'], '0.9'],
    ['camera-vp8.webm', ['-c:v', 'libvpx', '-live', '1'], '1.05'],
  ] as const;
  for (const [name, encoder, seconds] of cases) {
    const inputPath = path.join(bench.folder, name);
    const outputPath = inputPath.replace(/\.\w+$/, '-normalized.mp4');
    const source = ['-f', 'lavfi', '-i', 'testsrc2=duration=1:rate=25:size=160x120'];
    await execute('ffmpeg', ['-v', 'error', ...source, ...encoder, inputPath]);
    await normalize(inputPath, outputPath, seconds);

    const video = await playVideo(outputPath);
    // One second at 25 frames per second: no frame may be dropped or doubled.
    expect(video.frames).toHaveLength(25);
    expect(Math.abs(video.seconds - Number(seconds))).toBeLessThan(0.001);
    // The last of 25 equal frames starts after 24/25 of the length, so at 0.864 for 0.9 seconds.
    // This shows that the frames are spread out, and not just the total length changed.
    const last = video.frames.at(-1)!.seconds;
    expect(Math.abs(last - (Number(seconds) * 24) / 25)).toBeLessThan(0.005);
  }
});

test('a refusal says what was wrong and leaves no file', async () => {
  const inputPath = path.join(bench.folder, 'nothing.mp4');
  const outputPath = path.join(bench.folder, 'nothing-normalized.mp4');
  // The input is never created. The call after this one fails on its length, which is checked
  // before the input is opened.
  await expect(normalize(inputPath, outputPath, '2.000000')).rejects.toThrow('nothing.mp4');
  await expect(normalize(inputPath, outputPath, '0.000000')).rejects.toThrow('last 0 seconds');
  await expect(bench.run('lumarek-media-helper', 'sing')).rejects.toThrow('"sing" is no operation');
  // Holds because the output is opened only after the input has been read and measured.
  expect(existsSync(outputPath)).toBe(false);
});

test('a video that the disk has no room for is a failure, and not half a video', async () => {
  const inputPath = path.join(bench.folder, 'camera-17.mp4');
  const disk = path.join(bench.folder, 'small-disk');
  mkdirSync(disk);
  await execute('ffmpeg', [
    ...['-v', 'error', '-f', 'lavfi', '-i', 'testsrc2=duration=1:rate=25:size=640x480', '-c:v', 'libx264', inputPath],
  ]);
  // Runs in a mount namespace of its own, which is needed to mount a small disk.
  const script = `mount -t tmpfs -o size=16k tmpfs "$1" &&
    "$2" normalize-camera --input-path "$3" --output-path "$1/video.mp4" --wall-duration 1.1`;
  // The first word becomes `$0` of the script, so the folder is `$1`, the program `$2` and the
  // input `$3`.
  const words = ['sh', disk, bench.programPath('lumarek-media-helper'), inputPath];
  // Mapping to root in a user namespace permits the mount without real root rights.
  const normalizing = execute('unshare', ['--map-root-user', '--mount', 'sh', '-c', script, ...words], {
    env: bench.environment,
  });
  // Matches the lower-case wording of Node's own ENOSPC error.
  await expect(normalizing).rejects.toThrow('no space left');
});

test('the sound, the waveform and a proxy are made of a recording, each as its reader needs it', async () => {
  const at = (name: string) => path.join(bench.folder, name);
  const make = (command: string, input: string, output: string, ...options: string[]) =>
    bench.run('lumarek-media-helper', command, '--input-path', at(input), '--output-path', at(output), ...options);
  const probe = async (name: string, entries: string) =>
    JSON.parse((await execute('ffprobe', ['-v', 'error', '-show_entries', entries, '-of', 'json', at(name)])).stdout);
  // Creates a sound file with one second of silence, then one second of a tone.
  await execute('ffmpeg', [
    ...['-v', 'error', '-f', 'lavfi', '-i', 'testsrc2=duration=2:rate=60:size=642x362'],
    ...['-f', 'lavfi', '-i', "aevalsrc='gte(t,1)*0.5*sin(2*PI*440*t)':d=2", at('screen.mp4')],
  ]);
  // The helper copies this text into the waveform file unchanged.
  const digest = ['--source-fingerprint', 'ab'.repeat(32)];
  const profile = ['--max-long-edge', '320', '--max-fps', '30', '--keyframe-interval', '0.250'];
  // The three can run at once, since they share only the input and write to different files.
  await Promise.all([
    make('extract-audio', 'screen.mp4', 'sound.wav'),
    make('extract-waveform', 'screen.mp4', 'waveform.partial', ...digest),
    make('create-proxy', 'screen.mp4', 'proxy.mp4', ...profile),
  ]);

  const [sound] = (await probe('sound.wav', 'stream=codec_name,channels,duration')).streams;
  // The probe gives the duration as text, which `Math.round` converts.
  expect([sound.codec_name, sound.channels, Math.round(sound.duration)]).toEqual(['pcm_s16le', 1, 2]);

  const { sourceFingerprint, levels } = JSON.parse(readFileSync(at('waveform.partial'), 'utf8'));
  expect(sourceFingerprint).toBe(digest[1]);
  for (const { bucketSeconds, rmsFloat32Base64 } of levels) {
    // Each bucket is a 4-byte float. With buckets of 1/32 second, 1.6 seconds falls into bucket
    // 51, at byte 204.
    const loudnessAt = (seconds: number) =>
      Buffer.from(rmsFloat32Base64, 'base64').readFloatLE(4 * Math.floor(seconds / bucketSeconds));
    expect(loudnessAt(0.25)).toBeCloseTo(0);
    // A sine's root mean square is its amplitude divided by √2, here about 0.354. One digit of
    // precision allows a difference below 0.05.
    expect(loudnessAt(1.6)).toBeCloseTo(0.5 / Math.SQRT2, 1);
  }

  const { streams, packets } = await probe('proxy.mp4', 'stream=codec_name,width,height:packet=flags');
  // The long edge shrinks from 642 to 320, which makes the height 180.4, rounded down to the even
  // number 180.
  expect(streams).toEqual([{ codec_name: 'h264', width: 320, height: 180 }]);
  // Keeps the first flag of each packet, which is "K" for a key frame and "_" for others.
  const keyFrames = packets.map(({ flags }: { flags: string }) => flags[0]).join('');
  expect(keyFrames).toHaveLength(60);
  // At 30 frames per second, 0.25 seconds are 7.5 frames, rounded down to 7: a key frame and at
  // most 6 others.
  expect(keyFrames).toMatch(/^(K_{0,6})+$/);
  // The proxy is written without sound, so it serves as the input that has none.
  await expect(make('extract-waveform', 'proxy.mp4', 'silent.partial', ...digest)).rejects.toThrow(
    'has no audio track',
  );
});
