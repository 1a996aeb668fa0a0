/*
 * Checks the exported sound by its samples, using sounds built in the test itself. Helpers write
 * noise or a sine tone to a file in memory, and `clipOf` turns the bytes into a clip with an
 * object URL, because the mix fetches its sources. The tests then run `buildExportAudioMix` and
 * measure peaks, or steps between neighbouring samples, in the resulting buffer. One test calls
 * `findSoundStretches` directly on such a file.
 */
import {
  ALL_FORMATS,
  AudioBufferSource,
  BufferSource,
  BufferTarget,
  EncodedAudioPacketSource,
  EncodedPacketSink,
  Input,
  Output,
  WavOutputFormat,
} from 'mediabunny';
import { expect, test } from 'vitest';
import { createMp4Output } from '../encode/mp4-video-encoder';
import type { AudioClip } from '../plan/audio-clips';
import { SAMPLE_RATE } from './audio-format';
import { buildExportAudioMix } from './audio-mix';
import { findSoundStretches } from './sound-timeline';

/** Creates a file with one second of noise. `move` changes the times of its packets. */
async function makeNoise(move: (time: number) => number): Promise<ArrayBuffer> {
  const noise = new AudioBuffer({ length: SAMPLE_RATE, sampleRate: SAMPLE_RATE });
  noise.copyToChannel(
    new Float32Array(SAMPLE_RATE).map(() => Math.random() - 0.5),
    0,
  );
  const plain = createMp4Output();
  const source = new AudioBufferSource({ codec: 'opus', bitrate: 64_000 });
  plain.addAudioTrack(source);
  await plain.start();
  await source.add(noise);
  await plain.finalize();

  // Copies the encoded packets to a second file with new timestamps. The sound itself stays the
  // same, so gaps exist only in the packets' times, as in a recording that started late or paused.
  const input = new Input({ source: new BufferSource(plain.target.buffer!), formats: ALL_FORMATS });
  const track = (await input.getPrimaryAudioTrack())!;
  const moved = createMp4Output();
  const packets = new EncodedAudioPacketSource('opus');
  moved.addAudioTrack(packets);
  await moved.start();
  const metadata = { decoderConfig: (await track.getDecoderConfig())! };
  for await (const packet of new EncodedPacketSink(track).packets())
    await packets.add(packet.clone({ timestamp: move(packet.timestamp) }), metadata);
  await moved.finalize();
  return moved.target.buffer!;
}

/** Creates a file with one second of a tone, with the given level for each channel. */
async function makeTone(levels: number[]): Promise<ArrayBuffer> {
  const tone = new AudioBuffer({ length: SAMPLE_RATE, sampleRate: SAMPLE_RATE, numberOfChannels: levels.length });
  for (const [channel, level] of levels.entries()) {
    const samples = tone.getChannelData(channel);
    // One period is about 126 samples. Neighbouring samples differ by at most a twentieth of the
    // level, which the click test relies on.
    for (let index = 0; index < samples.length; index++) samples[index] = level * Math.sin(index / 20);
  }
  const output = new Output({ format: new WavOutputFormat(), target: new BufferTarget() });
  const source = new AudioBufferSource({ codec: 'pcm-f32' });
  output.addAudioTrack(source);
  await output.start();
  await source.add(tone);
  await output.finalize();
  return output.target.buffer!;
}

const clipOf = (sound: ArrayBuffer, place: Pick<AudioClip, 'speed' | 'length'>): AudioClip => ({
  role: 'source-video',
  segmentId: 'whole',
  source: URL.createObjectURL(new Blob([sound])),
  ...{ sourceStart: 0, start: 0, gain: 1, endGain: 1, fadeSeconds: 0 },
  ...place,
});

// Each character stands for 0.2 seconds of a two-second mix. With the pause, packets from 0.4 on
// move to between 1.0 and 1.6 seconds, which fills characters 5 to 7, counted from 0.
test.each<[string, (time: number) => number, string]>([
  ['from the start', (time) => time, '#####.....'],
  ['that begins late', (time) => time + 0.4, '..#####...'],
  ['with a pause', (time) => (time < 0.4 ? time : time + 0.6), '##...###..'],
  ['that begins late and has a pause', (time) => time + (time < 0.4 ? 0.2 : 0.8), '.##...###.'],
])('sound %s is heard with its picture', async (_, move, heard) => {
  const samples = (
    await buildExportAudioMix([clipOf(await makeNoise(move), { speed: 1, length: 2 })], 2)
  ).getChannelData(0);
  const levels = Array.from({ length: 10 }, (_, index) => {
    // Measures only the middle 0.08 seconds of each part, so that a packet reaching slightly over
    // a boundary doesn't change the result.
    const middle = samples.subarray((0.2 * index + 0.06) * SAMPLE_RATE, (0.2 * index + 0.14) * SAMPLE_RATE);
    return Math.max(...middle) > 0.1 ? '#' : '.';
  });
  expect(levels.join('')).toBe(heard);
});

test('packets that come late and then in quick succession leave no gap', async () => {
  // The packet at 0.4 comes 0.05 seconds late, more than the tolerated gap, but from 0.5 on the
  // times are unchanged. The sound must stay one stretch because the delay is made up within the
  // packets that are checked.
  const catchingUp = (time: number) => (time < 0.4 || time > 0.5 ? time : 0.45 + (time - 0.4) / 2);
  expect(await findSoundStretches(await makeNoise(catchingUp))).toHaveLength(1);
});

test.each([
  ['the centre is heard on both sides', [0.1, 0, 0.7, 0.9, 0, 0], [0.6, 0.5]],
  ['the surrounds are heard, each on its side', [0, 0, 0, 0, 0.4, 0.2, 0.4, 0.2], [0.57, 0.28]],
  ['loud moments stay within the scale', [0.8, 0.8, 0.8, 0, 0.8, 0.8], [1, 1]],
])('of surround sound, %s at every speed', async (_, levels, heard) => {
  const tone = await makeTone(levels);
  for (const speed of [1, 2]) {
    // At speed 2 the tone lasts only half a second. The range measured below, 0.1 to 0.4 seconds,
    // lies inside the clip at both speeds and away from its edge fades.
    const mix = await buildExportAudioMix([clipOf(tone, { speed, length: 1 / speed })], 1 / speed);
    const peaks = [0, 1].map((side) =>
      Math.max(...mix.getChannelData(side).subarray(0.1 * SAMPLE_RATE, 0.4 * SAMPLE_RATE)),
    );
    // Allows the volume to differ by 0.1, because changing the speed can exceed it by a few per cent.
    for (const [side, peak] of peaks.entries())
      expect(Math.abs(peak - heard[side]!), `side ${side} at speed ${speed}`).toBeLessThan(0.1);
  }
});

test('a cut in the sound makes no click, and a split leaves it as it was', async () => {
  const tone = clipOf(await makeTone([0.8]), { speed: 1, length: 0.5 });
  const mixOf = async (...clips: Partial<AudioClip>[]) => {
    const mix = await buildExportAudioMix(
      clips.map((clip) => ({ ...tone, ...clip })),
      1,
    );
    return mix.getChannelData(0);
  };
  // Returns the largest step between neighbouring samples. The first sample is compared with 0, so
  // a sound that starts abruptly counts as well.
  const findSteepest = (samples: Float32Array) =>
    samples.reduce((steepest, sample, index) => Math.max(steepest, Math.abs(sample - (samples[index - 1] ?? 0))), 0);
  const whole = await mixOf({ length: 1 });
  // Tests cuts between two samples as well, because real cuts seldom lie exactly on a sample.
  const offsets = [0, 0.3, 0.7];
  for (const offset of offsets) {
    const middle = 0.5 + offset / SAMPLE_RATE;
    // Both parts meet at the same moment in the mix and in the source, so neither may fade there.
    // Any fade would show up in the difference from the unsplit sound.
    const split = await mixOf({ length: middle }, { start: middle, sourceStart: middle, length: 1 - middle });
    expect(findSteepest(whole.map((sample, index) => sample - split[index]!)), `${offset} samples later`).toBeLessThan(
      0.0001,
    );
  }

  for (const offset of offsets) {
    const [first, second] = [0.3, 0.7].map((time) => time + offset / SAMPLE_RATE) as [number, number];
    // The first cut jumps within the source, the second changes the speed. Without fades, the
    // first would step from about -0.44 to 0.59 at offset 0.
    const cut = await mixOf(
      { length: first },
      { start: first, length: second - first, sourceStart: 0.501 },
      { start: second, speed: 2 },
    );
    // A click would be a steeper step than the tone's own, which are up to 0.04 from one sample to the next.
    expect(findSteepest(cut), `${offset} samples later`).toBeLessThan(0.06);
    // The fade before the cut lasts 0.002 seconds and starts at about 0.298, so a crest just
    // before it must still have nearly the full level of 0.8. A longer fade would fail here.
    expect(Math.max(...cut.subarray(0.295 * SAMPLE_RATE, 0.297 * SAMPLE_RATE))).toBeGreaterThan(0.7);
  }
});
