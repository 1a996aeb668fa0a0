import { ALL_FORMATS, BufferSource, EncodedPacketSink, Input } from 'mediabunny';

/**
 * Shortest gap between audio packets that counts as silence. Timestamps are rounded, and shorter gaps can't be heard.
 */
const LEAST_GAP_SECONDS = 0.02;
/**
 * Number of packets to check after a gap before it counts as silence, because a microphone may deliver a packet late.
 */
const PACKETS_TO_CATCH_UP = 8;

/** A part of a file's sound without gaps, in seconds of the file. */
interface SoundStretch {
  start: number;
  end: number;
}

async function readPacketTimes(file: ArrayBuffer): Promise<number[]> {
  const input = new Input({ source: new BufferSource(file), formats: ALL_FORMATS });
  try {
    const track = await input.getPrimaryAudioTrack();
    const times: number[] = [];
    if (!track) return times;
    for await (const packet of new EncodedPacketSink(track).packets(undefined, undefined, { metadataOnly: true })) {
      times.push(packet.timestamp);
    }
    return times;
  } finally {
    input.dispose();
  }
}

/**
 * Finds the parts of a file that have sound. A recording's sound may start after its picture and have gaps. Returns an
 * empty list if the file doesn't tell.
 */
export async function findSoundStretches(file: ArrayBuffer): Promise<SoundStretch[]> {
  const times = await readPacketTimes(file).catch(() => []);
  const steps = times.slice(1).map((time, index) => time - times[index]!);
  // The median distance of the sound's packets. Their own durations can be wrong before a gap.
  const step = steps.toSorted((a, b) => a - b)[steps.length >> 1] ?? 0;
  const isLate = (from: number, to: number) => times[to]! - times[from]! > (to - from) * step + LEAST_GAP_SECONDS;
  const stretches: SoundStretch[] = [];
  for (const [index, time] of times.entries()) {
    const later = Math.min(index + PACKETS_TO_CATCH_UP, times.length - 1);
    const isAfterGap = index === 0 || (isLate(index - 1, index) && isLate(index - 1, later));
    // Leaves out sound before time 0, which only prepares the decoder.
    if (isAfterGap) stretches.push({ start: Math.max(0, time), end: time + step });
    else stretches.at(-1)!.end = time + step;
  }
  return stretches;
}

/** Inserts the silence before and between the parts of a decoded sound, which the platform leaves out. */
export function restoreSilence(sound: AudioBuffer, stretches: readonly SoundStretch[]): AudioBuffer {
  const [first] = stretches;
  if (!first || (stretches.length === 1 && first.start < LEAST_GAP_SECONDS)) return sound;
  const { numberOfChannels, sampleRate } = sound;
  const toSamples = (seconds: number) => Math.round(seconds * sampleRate);
  let position = 0;
  const pieces = stretches.map(({ start, end }, index) => {
    const from = position;
    position = index === stretches.length - 1 ? sound.length : Math.min(sound.length, from + toSamples(end - start));
    return { from, to: position, at: toSamples(start) };
  });
  const last = pieces.at(-1)!;
  const placed = new AudioBuffer({ numberOfChannels, sampleRate, length: last.at + last.to - last.from });
  for (let channel = 0; channel < numberOfChannels; channel++) {
    const samples = sound.getChannelData(channel);
    for (const { from, to, at } of pieces) placed.copyToChannel(samples.subarray(from, to), channel, at);
  }
  return placed;
}
