import type { Recognition } from './assemble-transcript';

export interface Wave {
  sampleRate: number;
  samples: Float32Array;
}

interface Passage extends Wave {
  /** Start in seconds from the beginning of the clip. */
  start: number;
  end: number;
}

/**
 * Longest part that is recognised at once. Time and memory grow with the square of the length: a comparable layer used
 * 0.5 GB for two minutes and 7.5 GB for ten.
 */
const LONGEST_PASSAGE_SECONDS = 120;
/** Length in seconds of the end of a passage in which a pause is searched, at which the passage is cut. */
const SEARCHED_SECONDS = 30;
const PAUSE_SECONDS = 0.3;

/** Returns the middle of the quietest stretch between two samples. */
function findPause(samples: Float32Array, from: number, to: number, length: number): number {
  let loudness = 0;
  let quietest = Infinity;
  let pause = to;
  for (let index = from; index < to; index++) {
    loudness += Math.abs(samples[index]!);
    if (index < from + length) continue;
    loudness -= Math.abs(samples[index - length]!);
    if (loudness >= quietest) continue;
    quietest = loudness;
    pause = index - (length >> 1);
  }
  return pause;
}

/** Splits a long clip at pauses, so that no word is cut. */
export function cutIntoPassages({ sampleRate, samples }: Wave): Passage[] {
  const samplesIn = (seconds: number) => Math.round(seconds * sampleRate);
  const passages: Passage[] = [];
  for (let start = 0; start < samples.length; ) {
    const latest = start + samplesIn(LONGEST_PASSAGE_SECONDS);
    const end =
      latest < samples.length
        ? findPause(samples, latest - samplesIn(SEARCHED_SECONDS), latest, samplesIn(PAUSE_SECONDS))
        : samples.length;
    passages.push({
      sampleRate,
      samples: samples.subarray(start, end),
      start: start / sampleRate,
      end: end / sampleRate,
    });
    start = end;
  }
  return passages;
}

/** Joins the recognised texts of a clip's passages. */
export const joinPassages = (heard: readonly (Recognition & { start: number })[]): Recognition => ({
  text: heard.map(({ text }) => text).join(' '),
  tokens: heard.flatMap(({ tokens = [] }) => tokens),
  timestamps: heard.flatMap(({ start, timestamps = [] }) => timestamps.map((time) => start + time)),
  durations: heard.flatMap(({ tokens = [], durations = [] }) => tokens.map((_, index) => durations[index] ?? 0)),
});
