import workletUrl from 'signalsmith-stretch?url';
import createStretchNode from 'signalsmith-stretch';
import type { AudioClip } from '../plan/audio-clips';
import { CHANNEL_COUNT, createOfflineContext, SAMPLE_RATE } from './audio-format';

/** Extra sound at both ends of a clip, because the time-stretcher fades in at its start and reads ahead. */
const MARGIN_SECONDS = 0.25;

// Loads the package's script from a URL. By default it comes from a blob, which the pages' Content-Security-Policy
// forbids.
createStretchNode.moduleUrl = workletUrl;

/** Copies a part of the sound. Beyond the sound's ends, it is filled with silence. */
function copySpan(sound: AudioBuffer, channel: number, fromSeconds: number, seconds: number): Float32Array {
  const first = Math.round(fromSeconds * SAMPLE_RATE);
  const span = new Float32Array(Math.ceil(seconds * SAMPLE_RATE));
  const samples = sound.getChannelData(Math.min(channel, sound.numberOfChannels - 1));
  span.set(samples.subarray(Math.max(0, first), Math.max(0, first + span.length)), Math.max(0, -first));
  return span;
}

/**
 * Plays a clip at its speed with unchanged pitch. The result starts at `offset` of the returned buffer. Each clip has a
 * context of its own: a stretcher in the mix would run for the length of the whole video and copy the whole recording.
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
  // Uses the better preset for slow clips. At half speed, the cheaper one lowers a held tone by up to 8 dB.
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
