/* Creates speech for tests with a synthesiser, and recognises it with the replacement of the speech engine. */
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { recognizeWords, SAMPLE_RATE, type SpokenWord } from '../../stand-ins/tools/speech/recognize-words';

const ffmpeg = async (...args: string[]) =>
  (await promisify(execFile)('ffmpeg', ['-v', 'error', '-y', ...args], { encoding: 'buffer', maxBuffer: 2 ** 28 }))
    .stdout;

/** Writes a WAV file in which each sentence starts at its time in seconds. Sentences must not contain punctuation. */
export async function makeSpeech(file: string, script: [start: number, sentence: string][], seconds: number) {
  const voices = script.map(
    ([start, sentence], index) => `flite=voice=rms:text='${sentence}',adelay=${start * 1000}:all=1[voice${index}]`,
  );
  const mix = `${script.map((_, index) => `[voice${index}]`).join('')}amix=${script.length}:normalize=0,apad`;
  await ffmpeg('-filter_complex', [...voices, mix].join(';'), '-t', String(seconds), '-ar', String(SAMPLE_RATE), file);
  return file;
}

/** Returns the words spoken in a sound or video file. */
export async function recognizeFile(file: string): Promise<SpokenWord[]> {
  const bytes = await ffmpeg('-i', `file:${file}`, '-vn', '-ac', '1', '-ar', String(SAMPLE_RATE), '-f', 'f32le', '-');
  return recognizeWords(new Float32Array(new Uint8Array(bytes).buffer));
}
