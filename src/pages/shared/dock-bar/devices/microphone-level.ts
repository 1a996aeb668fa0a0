/** Returns the loudness of some sound samples: 0 for -50 dB or less, 1 for -14 dB or more. */
export function levelOfSamples(samples: ArrayLike<number>): number {
  let sum = 0;
  for (let index = 0; index < samples.length; index += 1) sum += samples[index]! ** 2;
  const rootMeanSquare = Math.sqrt(sum / samples.length);
  if (!Number.isFinite(rootMeanSquare) || rootMeanSquare <= 0) return 0;
  return Math.min(1, Math.max(0, (20 * Math.log10(rootMeanSquare) + 50) / 36));
}

const RISE = 0.62;
const FALL = 0.14;
const MIN_PAUSE_MS = 33;
const MIN_CHANGE = 0.008;

/**
 * Smooths a microphone's level for display: it rises quickly and falls slowly. Changes that nobody could see aren't
 * published.
 */
export function createLevelFollower(publish: (level: number) => void) {
  let smoothed = 0;
  let published = 0;
  let publishedAtMs = Number.NEGATIVE_INFINITY;
  return (level: number, nowMs: number): void => {
    smoothed += (level - smoothed) * (level > smoothed ? RISE : FALL);
    if (nowMs - publishedAtMs < MIN_PAUSE_MS || Math.abs(smoothed - published) < MIN_CHANGE) return;
    published = smoothed;
    publishedAtMs = nowMs;
    publish(smoothed);
  };
}
