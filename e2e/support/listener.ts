import { SOUND_SAMPLE_RATE } from '../../stand-ins/desktop/desktop-records';
import { listenTo } from '../../stand-ins/desktop/loudspeaker';
import { until } from '../../stand-ins/desktop/remote/deadline';
import type { Sound } from './numbered-video';

/** Records everything that a machine's loudspeaker plays, including silence. */
export class Listener {
  private readonly chunks: Buffer[] = [];
  private readonly stopListening: () => void;

  /** Starts recording. Resolves when no sound can be missed any more. */
  static async start(server: string): Promise<Listener> {
    const listener = new Listener(server);
    await until('the loudspeaker to be heard', () => listener.chunks.length > 0 || undefined);
    return listener;
  }

  private constructor(server: string) {
    this.stopListening = listenTo(server, (samples) => this.chunks.push(samples));
  }

  /** Returns the sound recorded so far. */
  heard(): Sound {
    const bytes = Buffer.concat(this.chunks);
    const samples = Float32Array.from(
      { length: bytes.length / 2 },
      (_, index) => bytes.readInt16LE(index * 2) / 2 ** 15,
    );
    return { samples, sampleRate: SOUND_SAMPLE_RATE };
  }

  stop(): Sound {
    this.stopListening();
    return this.heard();
  }
}
