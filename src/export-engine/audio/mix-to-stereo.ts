import { CHANNEL_COUNT, SAMPLE_RATE } from './audio-format';

type Share = [left: number, right: number];

const LEFT: Share = [1, 0];
const RIGHT: Share = [0, 1];
const CENTER: Share = [Math.SQRT1_2, Math.SQRT1_2];
const BASS: Share = [0, 0];
const LEFT_SURROUND: Share = [Math.SQRT1_2, 0];
const RIGHT_SURROUND: Share = [0, Math.SQRT1_2];
const BACK_CENTER: Share = [0.5, 0.5];
const SURROUNDS = [LEFT_SURROUND, RIGHT_SURROUND];

/**
 * Weights with which each channel is added to left and right, by the number of channels, in the platform's channel
 * order.
 */
const SHARES: Record<number, Share[]> = {
  3: [LEFT, RIGHT, CENTER],
  4: [LEFT, RIGHT, ...SURROUNDS],
  5: [LEFT, RIGHT, CENTER, ...SURROUNDS],
  6: [LEFT, RIGHT, CENTER, BASS, ...SURROUNDS],
  7: [LEFT, RIGHT, CENTER, BASS, BACK_CENTER, ...SURROUNDS],
  8: [LEFT, RIGHT, CENTER, BASS, ...SURROUNDS, ...SURROUNDS],
};

/** Length of the blocks over which the volume changes. Faster changes would be heard as a crackle. */
const BLOCK_SAMPLES = 0.02 * SAMPLE_RATE;

/** Lowers the volume where the sound exceeds full scale. */
function limitPeaks(sides: readonly Float32Array[]): void {
  const gains: number[] = [];
  for (let start = 0; start < sides[0]!.length; start += BLOCK_SAMPLES) {
    let peak = 1;
    for (const side of sides)
      for (const sample of side.subarray(start, start + BLOCK_SAMPLES)) peak = Math.max(peak, Math.abs(sample));
    gains.push(1 / peak);
  }
  for (const [block, gain] of gains.entries()) {
    const from = Math.min(gain, gains[block - 1] ?? 1);
    const to = Math.min(gain, gains[block + 1] ?? 1);
    if (from === 1 && to === 1) continue;
    for (const side of sides) {
      const samples = side.subarray(block * BLOCK_SAMPLES, (block + 1) * BLOCK_SAMPLES);
      for (let index = 0; index < samples.length; index++)
        samples[index]! *= from + ((to - from) * index) / BLOCK_SAMPLES;
    }
  }
}

/** Mixes surround sound down to two channels. Mono and stereo are returned unchanged. */
export function mixToStereo(sound: AudioBuffer): AudioBuffer {
  const { numberOfChannels, length, sampleRate } = sound;
  const shares = SHARES[numberOfChannels];
  if (!shares) return sound;
  const mix = new AudioBuffer({ numberOfChannels: CHANNEL_COUNT, length, sampleRate });
  const sides = [mix.getChannelData(0), mix.getChannelData(1)];
  for (const [channel, share] of shares.entries()) {
    const samples = sound.getChannelData(channel);
    for (const [index, side] of sides.entries()) {
      const gain = share[index]!;
      if (gain > 0) for (let at = 0; at < length; at++) side[at]! += gain * samples[at]!;
    }
  }
  limitPeaks(sides);
  return mix;
}
