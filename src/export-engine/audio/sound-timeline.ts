import { ALL_FORMATS, BufferSource, EncodedPacketSink, Input } from 'mediabunny';

/** Timestamps are rounded, and nobody hears a shorter gap. */
const LEAST_GAP_SECONDS = 0.02;
/** A microphone may deliver late, and the next packets then follow closely. */
const PACKETS_TO_CATCH_UP = 8;

/** A stretch of a file's sound without a gap, in seconds of the file. */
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

/** A recording's sound may begin after its picture, and stop for a while. Empty for a file that doesn't tell. */
export async function findSoundStretches(file: ArrayBuffer): Promise<SoundStretch[]> {
  const times = await readPacketTimes(file).catch(() => []);
  const steps = times.slice(1).map((time, index) => time - times[index]!);
  // Not the packets' own lengths: where the sound stops, some containers give the last packet the length of the gap.
  const step = steps.toSorted((a, b) => a - b)[steps.length >> 1] ?? 0;
  const isLate = (from: number, to: number) => times[to]! - times[from]! > (to - from) * step + LEAST_GAP_SECONDS;
  const stretches: SoundStretch[] = [];
  for (const [index, time] of times.entries()) {
    const later = Math.min(index + PACKETS_TO_CATCH_UP, times.length - 1);
    const isAfterGap = index === 0 || (isLate(index - 1, index) && isLate(index - 1, later));
    // What lies before the start is there for the decoder alone.
    if (isAfterGap) stretches.push({ start: Math.max(0, time), end: time + step });
    else stretches.at(-1)!.end = time + step;
  }
  return stretches;
}

/** Puts decoded sound back in its place: the platform joins its stretches, without the silence before and between them. */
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
