export const HELPER_VERSION = '1.0-standin';

/** Each line is pushed to every window of the application. */
const REPORT_PAUSE_MS = 100;
/** The editor's estimate of the time left takes the rendering to lie between these. */
const RENDERING_FROM = 0.12;
const RENDERING_TO = 0.9;
const FINISHED = 0.99;
/** The speed of fewer frames than this share says little. */
const FIRST_ESTIMATE_AT = 0.05;

export function printEvent(type: string, fields: object = {}): void {
  process.stdout.write(`${JSON.stringify({ type, helperVersion: HELPER_VERSION, ...fields })}\n`);
}

/** Tells the application how far an export is. */
export class ProgressReporter {
  private framesEncoded = 0;
  private lastReportMs = Number.NEGATIVE_INFINITY;
  /** The browser's start is over when the first frames arrive. */
  private first: { timeMs: number; frames: number } | null = null;
  private encodeFps: number | undefined;

  constructor(private readonly framesTotal: number) {}

  addFrame(): void {
    this.framesEncoded++;
    this.first ??= { timeMs: performance.now(), frames: this.framesEncoded };
    const share = this.framesEncoded / this.framesTotal;
    const seconds = (performance.now() - this.first.timeMs) / 1000;
    if (share >= FIRST_ESTIMATE_AT && seconds >= 1) this.encodeFps = (this.framesEncoded - this.first.frames) / seconds;
    this.report(RENDERING_FROM + share * (RENDERING_TO - RENDERING_FROM), {
      stage: 'rendering',
      message: 'Rendering video...',
      liveSecondsLeft: this.encodeFps ? (this.framesTotal - this.framesEncoded) / this.encodeFps : undefined,
    });
  }

  finalize(share: number): void {
    const progress = RENDERING_TO + share * (FINISHED - RENDERING_TO);
    this.report(progress, { stage: 'finalizing', message: 'Finalizing export...', liveSecondsLeft: 0 });
  }

  /** A field that a line leaves out is cleared in the application, so each line has them all. */
  private report(progress: number, fields: object): void {
    if (performance.now() - this.lastReportMs < REPORT_PAUSE_MS) return;
    this.lastReportMs = performance.now();
    const { framesEncoded, framesTotal, encodeFps } = this;
    printEvent('progress', { progress, framesEncoded, framesTotal, encodeFps, ...fields });
  }
}
