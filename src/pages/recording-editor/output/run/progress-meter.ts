import { clamp } from '#render-model/base/numbers';
import type { ExportEstimate } from '../export-estimate';

const LEAST_STEP_SECONDS = 0.016;
const EASING_SECONDS = 0.45;
const LEAST_MOVE_PERCENT = 0.05;
const FINISH_PERCENT_PER_SECOND = 140;
const COUNTDOWN_EASING_SECONDS = 1.5;
/** Percentages between which the native helper draws frames. The rest takes little time. */
const NATIVE_RENDERING = { from: 12, to: 90 };

export interface ProgressReading {
  /** From 0 to 100, with fractions. */
  percent: number;
  secondsLeft: number;
}

const easing = (stepSeconds: number, easingSeconds: number) => 1 - Math.exp(-stepSeconds / easingSeconds);

/** Turns irregular progress reports into a smoothly moving bar and a countdown. */
export class ProgressMeter {
  private target: number;
  private percent: number;
  private secondsLeft: number;
  private lastTickMs: number | undefined;

  constructor(
    private readonly estimate: Pick<ExportEstimate, 'seconds' | 'isNative'>,
    private startedAtMs: number,
    start: ProgressReading = { percent: 0, secondsLeft: Math.max(1, estimate.seconds) },
  ) {
    this.target = start.percent;
    this.percent = start.percent;
    this.secondsLeft = start.secondsLeft;
  }

  get reading(): ProgressReading {
    return { percent: this.percent, secondsLeft: this.secondsLeft };
  }

  /** Sets the progress, from 0 to 1. Only a finished export shows 100 %, and the bar never goes back. */
  report(progress: number): void {
    this.target = Math.max(this.target, progress >= 1 ? 100 : clamp(100 * progress, 0, 99));
  }

  /** Sets the time left as estimated by the engine. Only this can increase the time left. */
  reportSecondsLeft(seconds: number): void {
    this.secondsLeft = Math.max(0, seconds);
  }

  /** Resets the meter for an export that starts again. */
  restart(nowMs: number): void {
    this.startedAtMs = nowMs;
    this.target = 0;
    this.percent = 0;
    this.secondsLeft = Math.max(1, this.estimate.seconds);
  }

  /** Moves the bar of a finished export to its end. */
  fill(): void {
    this.percent = 100;
  }

  tick(nowMs: number): void {
    const step = Math.max(LEAST_STEP_SECONDS, (nowMs - (this.lastTickMs ?? nowMs)) / 1000);
    this.lastTickMs = nowMs;
    if (this.target >= 100) {
      this.percent = Math.min(100, this.percent + FINISH_PERCENT_PER_SECOND * step);
      this.secondsLeft = 0;
      return;
    }
    const move = (this.target - this.percent) * easing(step, EASING_SECONDS);
    if (move >= LEAST_MOVE_PERCENT) this.percent += move;
    this.secondsLeft = this.countDown(this.projectSecondsLeft((nowMs - this.startedAtMs) / 1000), step);
  }

  private projectSecondsLeft(elapsed: number): number {
    const { from, to } = NATIVE_RENDERING;
    const share = this.estimate.isNative ? (this.target - from) / (to - from) : this.target / 100;
    if (share >= 1) return 0;
    return Math.max(1, share <= 0 ? this.estimate.seconds - elapsed : (elapsed * (1 - share)) / share);
  }

  private countDown(projected: number, step: number): number {
    if (projected === 0 || this.secondsLeft === 0) return projected;
    const counted = Math.max(0, this.secondsLeft - step);
    return Math.max(1, counted + Math.min(0, projected - counted) * easing(step, COUNTDOWN_EASING_SECONDS));
  }
}
