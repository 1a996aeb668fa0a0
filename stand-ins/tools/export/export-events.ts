export const HELPER_VERSION = '1.0-standin';

/** Shortest time between two reports, each of which is sent to all windows. */
const REPORT_PAUSE_MS = 100;
/** Range of the progress value that belongs to rendering. The editor's estimate of the remaining time relies on it. */
const RENDERING_FROM = 0.12;
const RENDERING_TO = 0.9;
const FINISHED = 0.99;
/** Progress from which the speed is reported. Earlier measurements are unreliable. */
const FIRST_ESTIMATE_AT = 0.05;

export function printEvent(type: string, fields: object = {}): void {
  process.stdout.write(`${JSON.stringify({ type, helperVersion: HELPER_VERSION, ...fields })}\n`);
}

/** Reports an export's progress to the application. */
export class ProgressReporter {
  private framesEncoded = 0;
  private lastReportMs = Number.NEGATIVE_INFINITY;
  /**
   * Time and count of the first report with frames, from which the speed is measured. The browser's start doesn't
   * count.
   */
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

  /** Writes a progress report. Each has all fields, since the application clears fields that are missing. */
  private report(progress: number, fields: object): void {
    if (performance.now() - this.lastReportMs < REPORT_PAUSE_MS) return;
    this.lastReportMs = performance.now();
    const { framesEncoded, framesTotal, encodeFps } = this;
    printEvent('progress', { progress, framesEncoded, framesTotal, encodeFps, ...fields });
  }
}
