import { SOUND_SAMPLE_RATE } from '../../desktop-records';
import type { DesktopConnection } from '../desktop-connection';

/** Delay that evens out the arrival of sound. Pictures have about the same delay, so both stay in sync. */
const BUFFER_SECONDS = 0.1;
const LONGEST_DELAY_SECONDS = 0.5;

/** Plays the desktop's sound in the browser until the returned function is called. */
export function playSound(connection: DesktopConnection): () => void {
  const context = new AudioContext({ sampleRate: SOUND_SAMPLE_RATE });
  let nextStart = 0;
  connection.onSound = (samples) => {
    // Drops the sound until the person has pressed something on the page, because a browser plays none before.
    if (context.state !== 'running') return void context.resume();
    const ahead = nextStart - context.currentTime;
    if (ahead > LONGEST_DELAY_SECONDS) return;
    if (ahead <= 0) nextStart = context.currentTime + BUFFER_SECONDS;
    const buffer = context.createBuffer(1, samples.length, SOUND_SAMPLE_RATE);
    buffer.getChannelData(0).set(Float32Array.from(samples, (sample) => sample / 2 ** 15));
    const source = new AudioBufferSourceNode(context, { buffer });
    source.connect(context.destination);
    source.start(nextStart);
    nextStart += buffer.duration;
  };
  return () => {
    connection.onSound = () => {};
    void context.close();
  };
}
