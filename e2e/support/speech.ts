/* Speech for tests: made by a synthesiser, and recognised by what stands in for the engine. */
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { recognizeWords, SAMPLE_RATE, type SpokenWord } from '../../stand-ins/tools/speech/recognize-words';

const ffmpeg = async (...args: string[]) =>
  (await promisify(execFile)('ffmpeg', ['-v', 'error', '-y', ...args], { encoding: 'buffer', maxBuffer: 2 ** 28 }))
    .stdout;

/** A WAV file in which each sentence begins at its second. Sentences are plain words, without punctuation. */
export async function makeSpeech(file: string, script: [start: number, sentence: string][], seconds: number) {
  const voices = script.map(
    ([start, sentence], index) => `flite=voice=rms:text='${sentence}',adelay=${start * 1000}:all=1[voice${index}]`,
  );
  const mix = `${script.map((_, index) => `[voice${index}]`).join('')}amix=${script.length}:normalize=0,apad`;
  await ffmpeg('-filter_complex', [...voices, mix].join(';'), '-t', String(seconds), '-ar', String(SAMPLE_RATE), file);
  return file;
}

/** What is said in a sound or video file. */
export async function recognizeFile(file: string): Promise<SpokenWord[]> {
  const bytes = await ffmpeg('-i', `file:${file}`, '-vn', '-ac', '1', '-ar', String(SAMPLE_RATE), '-f', 'f32le', '-');
  return recognizeWords(new Float32Array(new Uint8Array(bytes).buffer));
}
