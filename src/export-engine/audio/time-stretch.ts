import workletUrl from 'signalsmith-stretch?url';
import createStretchNode from 'signalsmith-stretch';
import type { AudioClip } from '../plan/audio-clips';
import { CHANNEL_COUNT, createOfflineContext, SAMPLE_RATE } from './audio-format';

/** The stretcher fades in over its first moments, and reads ahead of what it plays. */
const MARGIN_SECONDS = 0.25;

// By itself it makes the script from a blob, which the pages' content security policy refuses.
createStretchNode.moduleUrl = workletUrl;

/** Silence where the span reaches beyond the sound. */
function copySpan(sound: AudioBuffer, channel: number, fromSeconds: number, seconds: number): Float32Array {
  const first = Math.round(fromSeconds * SAMPLE_RATE);
  const span = new Float32Array(Math.ceil(seconds * SAMPLE_RATE));
  const samples = sound.getChannelData(Math.min(channel, sound.numberOfChannels - 1));
  span.set(samples.subarray(Math.max(0, first), Math.max(0, first + span.length)), Math.max(0, -first));
  return span;
}

/**
 * A clip at its speed and its own pitch, which begins at `offset` of the result. Each gets a context of its own: a
 * stretcher in the mix would run for the length of the whole video, and hold a copy of the whole recording.
 */
export async function stretchClip(
  sound: AudioBuffer,
  { sourceStart, speed, length }: Pick<AudioClip, 'sourceStart' | 'speed' | 'length'>,
): Promise<{ buffer: AudioBuffer; offset: number }> {
  const context = createOfflineContext(MARGIN_SECONDS + length);
  const options = { numberOfInputs: 0, numberOfOutputs: 1, outputChannelCount: [CHANNEL_COUNT] };
  const node = await createStretchNode(context, options);
  const inputSeconds = (MARGIN_SECONDS + length + MARGIN_SECONDS) * speed + MARGIN_SECONDS;
  const channels = [0, 1].map((channel) =>
    copySpan(sound, channel, sourceStart - MARGIN_SECONDS * speed, inputSeconds),
  );
  // At half speed, the cheaper preset takes up to 8 dB from a held tone.
  await node.configure({ preset: speed < 1 ? 'default' : 'cheaper', splitComputation: true });
  await node.addBuffers(
    channels,
    channels.map(({ buffer }) => buffer),
  );
  await node.schedule({ active: true, output: 0, input: 0, rate: speed });
  node.connect(context.destination);
  try {
    return { buffer: await context.startRendering(), offset: MARGIN_SECONDS };
  } finally {
    node.port.close();
  }
}
