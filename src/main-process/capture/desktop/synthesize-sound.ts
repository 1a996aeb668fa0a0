/** Synthesises the application's two sounds from noise and a few resonances, as WAV files. */

const SAMPLE_RATE = 48_000;
const CHANNELS = 2;
const BYTES_PER_SAMPLE = 2;
const WAV_HEADER_LENGTH = 44;

const framesIn = (seconds: number) => Math.round(seconds * SAMPLE_RATE);

/** Peak level of the shutter sound in decibels. Speech in the room stays audible over it. */
const GAIN_DB = -26.0206;
const TARGET_PEAK = Math.round(10 ** (GAIN_DB / 20) * 32_767);

const EXCITATION_FRAMES = framesIn(0.004);
const SNAP_SECONDS = 0.006;
const SNAP_DECAY_SECONDS = 0.0015;

const DRIVE = 2.6;
/**
 * Distortion of the negative half of the sound wave. Slightly stronger than that of the positive half, for a less even
 * sound.
 */
const NEGATIVE_DRIVE = DRIVE * 1.15;

/** Time from the last loud sample to the start of the fade-out. */
const TAIL_FRAMES = framesIn(0.005);
const FADE_FRAMES = framesIn(0.02);
const LOUD_PART = 0.05;

/** Describes the sound of one mechanical part hitting another. */
interface ImpactVoice {
  ring: { centerHz: number; q: number; level: number };
  body: { frequencyHz: number; decaySeconds: number; level: number };
  snapLevel: number;
}

const SHUTTER_OPENS: ImpactVoice = {
  ring: { centerHz: 2400, q: 4.5, level: 0.65 },
  body: { frequencyHz: 90, decaySeconds: 0.02, level: 0.6 },
  snapLevel: 0.22,
};
const SHUTTER_CLOSES: ImpactVoice = {
  ring: { centerHz: 3600, q: 6.5, level: 0.7 },
  body: { frequencyHz: 130, decaySeconds: 0.015, level: 0.5 },
  snapLevel: 0.28,
};
const COUNTDOWN_TICK: ImpactVoice = {
  ring: { centerHz: 2150, q: 7.5, level: 0.92 },
  body: { frequencyHz: 155, decaySeconds: 0.009, level: 0.18 },
  snapLevel: 0.16,
};

type Noise = () => number;

/**
 * Returns a generator of random numbers between -1 and 1 ("mulberry32"). A fixed seed gives the same sound on every
 * machine.
 */
function createNoise(seed: number): Noise {
  let state = seed | 0;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return (((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32) * 2 - 1;
  };
}

/** Filters out all frequencies except those around the centre (a state-variable band-pass filter). */
function bandPass(input: Float64Array, centerHz: number, q: number): Float64Array {
  const frequency = 2 * Math.sin((Math.PI * centerHz) / SAMPLE_RATE);
  let [low, band] = [0, 0];
  return input.map((sample) => {
    const high = sample - low - band / q;
    band += frequency * high;
    low += frequency * band;
    return band;
  });
}

function makeImpact(frames: number, onset: number, noise: Noise, { ring, body, snapLevel }: ImpactVoice): Float64Array {
  const excitation = new Float64Array(frames);
  for (let frame = onset; frame < Math.min(frames, onset + EXCITATION_FRAMES); frame += 1) excitation[frame] = noise();
  const ringing = bandPass(excitation, ring.centerHz, ring.q);
  return ringing.map((sample, frame) => {
    if (frame < onset) return 0;
    const seconds = (frame - onset) / SAMPLE_RATE;
    const hum = Math.sin(2 * Math.PI * body.frequencyHz * seconds) * Math.exp(-seconds / body.decaySeconds);
    const snap = seconds < SNAP_SECONDS ? noise() * Math.exp(-seconds / SNAP_DECAY_SECONDS) : 0;
    return sample * ring.level + hum * body.level + snap * snapLevel;
  });
}

const peakOf = (samples: Float64Array) => samples.reduce((peak, sample) => Math.max(peak, Math.abs(sample)), 0);

/** Compresses the loud parts, so that a short click is audible at a low peak level. */
function saturate(samples: Float64Array): Float64Array {
  const peak = peakOf(samples) || 1;
  const scale = peak / Math.tanh(DRIVE);
  return samples.map((sample) => scale * Math.tanh(((sample < 0 ? NEGATIVE_DRIVE : DRIVE) * sample) / peak));
}

function encodeWav(samples: Int16Array): Buffer {
  const frameLength = CHANNELS * BYTES_PER_SAMPLE;
  const dataLength = samples.length * frameLength;
  const wav = Buffer.alloc(WAV_HEADER_LENGTH + dataLength);
  wav.write('RIFF', 0);
  wav.writeUInt32LE(wav.length - 8, 4);
  wav.write('WAVEfmt ', 8);
  wav.writeUInt32LE(16, 16);
  wav.writeUInt16LE(1, 20);
  wav.writeUInt16LE(CHANNELS, 22);
  wav.writeUInt32LE(SAMPLE_RATE, 24);
  wav.writeUInt32LE(SAMPLE_RATE * frameLength, 28);
  wav.writeUInt16LE(frameLength, 32);
  wav.writeUInt16LE(BYTES_PER_SAMPLE * 8, 34);
  wav.write('data', 36);
  wav.writeUInt32LE(dataLength, 40);
  samples.forEach((sample, frame) => {
    const at = WAV_HEADER_LENGTH + frame * frameLength;
    wav.writeInt16LE(sample, at);
    wav.writeInt16LE(sample, at + BYTES_PER_SAMPLE);
  });
  return wav;
}

/** Scales the sound to its peak level, trims the silence at its end and encodes it as WAV. */
function finishSound(samples: Float64Array, targetPeak: number): Buffer {
  const shaped = saturate(samples);
  const peak = peakOf(shaped);
  const lastImpact = Math.max(
    0,
    shaped.findLastIndex((sample) => Math.abs(sample) > peak * LOUD_PART),
  );
  const fadeStart = Math.min(shaped.length - 1, lastImpact + TAIL_FRAMES);
  const frames = Math.min(shaped.length, fadeStart + FADE_FRAMES + 1);
  const fadeSpan = Math.max(1, frames - 1 - fadeStart);
  const gain = peak === 0 ? 1 : targetPeak / peak;
  const fadeAt = (frame: number) =>
    frame <= fadeStart ? 1 : 0.5 * (1 + Math.cos((Math.PI * (frame - fadeStart)) / fadeSpan));
  return encodeWav(
    Int16Array.from(shaped.subarray(0, frames), (sample, frame) => Math.round(sample * gain * fadeAt(frame))),
  );
}

/** Creates the shutter sound: the two clicks of a mechanical shutter. */
export function synthesizeCaptureSound(): Buffer {
  const frames = framesIn(0.17);
  const noise = createNoise(0x73687574);
  const opening = makeImpact(frames, 0, noise, SHUTTER_OPENS);
  const closing = makeImpact(frames, framesIn(0.1), noise, SHUTTER_CLOSES);
  return finishSound(
    opening.map((sample, frame) => sample + closing[frame]!),
    TARGET_PEAK,
  );
}

/** Creates the tick for each second of the countdown, softer than the shutter. */
export function synthesizeCountdownTickSound(): Buffer {
  const tick = makeImpact(framesIn(0.058), 0, createNoise(0x7469636b), COUNTDOWN_TICK);
  return finishSound(tick, Math.round(TARGET_PEAK * 0.35));
}
