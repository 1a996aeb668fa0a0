/** Replaces the package of the speech engine, whose model can't be downloaded here. Supports only English. */
import { readFileSync, statSync } from 'node:fs';
import { recognizeWords, SAMPLE_RATE, type SpokenWord } from './recognize-words';

interface Wave {
  sampleRate: number;
  samples: Float32Array;
}

/** Reads a WAV file. Like the real engine, this supports only 16-bit mono. */
export function readWave(filePath: string, enableExternalBuffer = true): Wave {
  if (enableExternalBuffer) throw new Error('External buffers are not allowed');
  const bytes = readFileSync(filePath);
  const chunks = new Map<string, Buffer>();
  for (let offset = 12; offset + 8 <= bytes.length; ) {
    const length = bytes.readUInt32LE(offset + 4);
    chunks.set(bytes.toString('latin1', offset, offset + 4), bytes.subarray(offset + 8, offset + 8 + length));
    offset += 8 + length + (length % 2);
  }
  const [format, data] = [chunks.get('fmt '), chunks.get('data')];
  if (!format || !data || format.readUInt16LE(2) !== 1 || format.readUInt16LE(14) !== 16) {
    throw new Error(`Failed to read '${filePath}'`);
  }
  const samples = new Float32Array(data.length >> 1);
  for (let index = 0; index < samples.length; index++) samples[index] = data.readInt16LE(index * 2) / 2 ** 15;
  return { sampleRate: format.readUInt32LE(4), samples };
}

class OfflineStream {
  samples: Float32Array = new Float32Array();
  words: SpokenWord[] = [];

  acceptWaveform({ sampleRate, samples }: Wave): void {
    if (sampleRate !== SAMPLE_RATE) throw new Error(`This engine takes ${SAMPLE_RATE} Hz, not ${sampleRate}.`);
    this.samples = samples;
  }
}

export class OfflineRecognizer {
  /** Uses a model of its own, but fails without the application's model files, like the real engine. */
  constructor({ modelConfig }: { modelConfig: { transducer: Record<string, string>; tokens: string } }) {
    for (const file of [...Object.values(modelConfig.transducer), modelConfig.tokens]) statSync(file);
  }

  createStream = () => new OfflineStream();

  decode(stream: OfflineStream): void {
    stream.words = recognizeWords(stream.samples);
  }

  getResult({ words }: OfflineStream) {
    const tokens = words.map(({ text }) => ` ${text}`);
    return {
      text: tokens.join('').trim(),
      tokens,
      timestamps: words.map(({ start }) => start),
      durations: words.map(({ seconds }) => seconds),
    };
  }
}
