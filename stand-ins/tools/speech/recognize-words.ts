/*
 * Turns samples into words with their times by running PocketSphinx on the parts that contain
 * speech. The sound, a list of its utterances and an empty result file are passed as open
 * descriptors, and the words are then read from the result. Times count in seconds from the start
 * of all samples.
 */
import { randomUUID } from 'node:crypto';
import { closeSync, openSync, readFileSync, unlinkSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { runProgram } from '../run-program';

export const SAMPLE_RATE = 16_000;
const MODEL_FOLDER = '/usr/share/pocketsphinx/model/en-us';

/** The recogniser counts time in frames of 10 ms. */
const FRAMES_PER_SECOND = 100;
const FRAME_SAMPLES = SAMPLE_RATE / FRAMES_PER_SECOND;
const PAUSE_FRAMES = 30;
const PADDING_FRAMES = 15;
const SHORTEST_SOUND_FRAMES = 12;
const QUIETEST_SPEECH = 0.004;

export interface SpokenWord {
  text: string;
  start: number;
  seconds: number;
}

/** Finds the speech between pauses. The recogniser would find words in long silences, and is faster on short pieces. */
function findUtterances(samples: Float32Array): { first: number; last: number }[] {
  // Root mean square of each frame of 160 samples. An incomplete last frame is left out.
  const levels = Float32Array.from({ length: Math.floor(samples.length / FRAME_SAMPLES) }, (_, frame) => {
    const frameSamples = samples.subarray(frame * FRAME_SAMPLES, (frame + 1) * FRAME_SAMPLES);
    return Math.sqrt(frameSamples.reduce((sum, sample) => sum + sample * sample, 0) / FRAME_SAMPLES);
  });
  const sorted = levels.slice().sort();
  const [noise = 0, loud = 0] = [0.1, 0.95].map((share) => sorted[Math.floor(sorted.length * share)]);
  // The threshold adapts to the recording. With noise 0.002 and loud 0.2 it is min(0.006, 0.02) =
  // 0.006. Where speech hardly pauses, noise is high too, and a tenth of the loud level keeps the
  // threshold below the speech.
  const threshold = Math.max(QUIETEST_SPEECH, Math.min(3 * noise, loud / 10));

  const sounds: { first: number; last: number }[] = [];
  for (const [frame, level] of levels.entries()) {
    if (level < threshold) continue;
    const sound = sounds.at(-1);
    if (sound && frame - sound.last <= PAUSE_FRAMES) sound.last = frame;
    else sounds.push({ first: frame, last: frame });
  }
  // Short sounds are dropped before padding, which would otherwise lengthen them past the limit.
  // Separate sounds are at least 31 frames apart, so 15 frames of padding on each side never make
  // them overlap.
  return sounds
    .filter(({ first, last }) => last - first >= SHORTEST_SOUND_FRAMES)
    .map(({ first, last }) => ({
      first: Math.max(0, first - PADDING_FRAMES),
      last: Math.min(levels.length, last + PADDING_FRAMES),
    }));
}

/** Creates an unlinked temporary file, so that nothing is left if a cancel kills this process. */
function openNamelessFile(content: string | Int16Array): number {
  const name = path.join(os.tmpdir(), `speech-${randomUUID()}`);
  const descriptor = openSync(name, 'wx+');
  unlinkSync(name);
  writeFileSync(descriptor, content);
  return descriptor;
}

export function recognizeWords(samples: Float32Array): SpokenWord[] {
  const utterances = findUtterances(samples);
  if (utterances.length === 0) return [];
  const pcm = new Int16Array(samples.length);
  // Samples must lie between -1 and 1, because a larger product would wrap around to the other
  // sign.
  for (let index = 0; index < pcm.length; index++) pcm[index] = samples[index]! * (2 ** 15 - 1);
  // Each line has the sound's file descriptor, the utterance's frames, and its first frame as the name.
  const list = utterances.map(({ first, last }) => `3 ${first} ${last} at${first}\n`).join('');
  // The order fixes the child's descriptors: after the three standard streams come the sound as 3,
  // the list as 4 and the result as 5.
  const files = [pcm, list, ''].map(openNamelessFile);
  try {
    const options = {
      hmm: `${MODEL_FOLDER}/en-us`,
      lm: `${MODEL_FOLDER}/en-us.lm.bin`,
      dict: `${MODEL_FOLDER}/cmudict-en-us.dict`,
      adcin: 'yes',
      cepdir: '/dev/fd',
      cepext: '',
      ctl: '/dev/fd/4',
      ctm: '/dev/fd/5',
      remove_silence: 'no',
      logfn: '/dev/null',
    };
    const args = Object.entries(options).flatMap(([name, value]) => [`-${name}`, value]);
    runProgram('pocketsphinx_batch', args, { stdio: ['ignore', 'pipe', 'pipe', ...files] });
    // The word must start with a character other than "(", "<" or "[", which skips markers such as
    // <sil>, and it ends before "(", so "the(2)" becomes "the". A line named at120 with start 0.35
    // gives (120 + 35) / 100 = 1.55 seconds.
    const lines = readFileSync(`/dev/fd/${files[2]}`, 'utf8').matchAll(/^at(\d+) \S+ (\S+) (\S+) ([^\s(<[]+)/gm);
    return [...lines].map(([, first, start, seconds, text]) => ({
      text: text!,
      start: (Number(first) + Math.round(Number(start) * FRAMES_PER_SECOND)) / FRAMES_PER_SECOND,
      seconds: Number(seconds),
    }));
  } finally {
    for (const file of files) closeSync(file);
  }
}
