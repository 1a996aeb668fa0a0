/*
 * Turns the uneven progress of a share job into a steadily moving bar and a time estimate. A timer
 * advances the displayed value towards a target computed from the latest job snapshot. When the
 * value reaches exactly 100, a short delay starts, after which the parent is told that it may show
 * the result.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import type { ShareJobSnapshot, ShareJobStage } from '#contracts/sharing/share-job';
import { ExportProgressBar } from '../ui/export-progress-bar';

const TICK_MS = 50;
const APPROACH_SECONDS = 0.42;
const FINISH_PERCENT_PER_SECOND = 140;
const COMPLETION_DELAY_MS = 200;

/**
 * Export fills 0 to 70, upload 70 to 95. An upload at 0.4 gives 70 + 25 * 0.4 = 80. Stages without
 * an entry count as 0.
 */
function targetPercentOf({ stage, exportProgress, uploadProgress }: ShareJobSnapshot): number {
  const percents: Partial<Record<ShareJobStage, number>> = {
    preparing: 70 * exportProgress,
    exporting: 70 * exportProgress,
    awaiting_auth: 70,
    uploading: 70 + 25 * uploadProgress,
    validating: 97,
    ready: 100,
  };
  return percents[stage] ?? 0;
}

/**
 * Below 100, each step closes a share of the remaining gap: 50 ms towards 70 from 0 moves about
 * 7.9 points. That curve would never quite arrive, so a target of 100 switches to a constant
 * speed, 7 points per 50 ms, capped at exactly 100.
 */
function approach(shown: number, target: number, seconds: number): number {
  if (target >= 100) return Math.min(100, shown + FINISH_PERCENT_PER_SECOND * seconds);
  return Math.max(shown, shown + (target - shown) * (1 - Math.exp(-seconds / APPROACH_SECONDS)));
}

/** Progress bar that moves smoothly towards the job's progress, and never backwards. */
export function ShareProgressView({ job, onComplete }: { job: ShareJobSnapshot; onComplete: () => void }) {
  // Progress before this view was opened, which isn't used to estimate the speed.
  const [donePercent] = useState(() => targetPercentOf(job));
  const [{ shown, elapsedSeconds }, setDisplay] = useState({ shown: 0, target: 0, elapsedSeconds: 0 });
  // An effect event reads the current `job`, so the interval can keep running across snapshots.
  const tick = useEffectEvent((seconds: number) =>
    setDisplay((display) => {
      // Keeps the highest target so far, so a stage that counts as 0 can't pull the bar back.
      const target = Math.max(display.target, targetPercentOf(job));
      return {
        target,
        shown: approach(display.shown, target, seconds),
        elapsedSeconds: display.elapsedSeconds + seconds,
      };
    }),
  );
  useEffect(() => {
    let lastTickMs = performance.now();
    const timer = setInterval(() => {
      // Uses measured time, since intervals can fire late.
      tick(Math.max(0.016, (performance.now() - lastTickMs) / 1000));
      lastTickMs = performance.now();
    }, TICK_MS);
    return () => clearInterval(timer);
  }, []);

  const complete = useEffectEvent(onComplete);
  const isAtEnd = shown === 100;
  // Depends on the boolean, not on `shown`, so further ticks don't restart the delay.
  useEffect(() => {
    if (!isAtEnd) return;
    const timer = setTimeout(() => complete(), COMPLETION_DELAY_MS);
    return () => clearTimeout(timer);
  }, [isAtEnd]);

  // With 20 done at opening and 50 shown after 6 s, 30 points were watched, so the remaining 50
  // take 50 / 30 * 6 = 10 s. Up to 2 points there is no estimate, which also covers the climb from
  // 0 to `donePercent`.
  const watchedPercent = shown - donePercent;
  const estimatedSeconds = watchedPercent > 2 ? ((100 - shown) / watchedPercent) * elapsedSeconds : null;
  return <ExportProgressBar label="Share" progress={shown} estimatedSeconds={estimatedSeconds} />;
}
