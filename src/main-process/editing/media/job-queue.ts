import type { DerivedMediaProgress } from '#contracts/editing/derived-media';
import { CANCELLED } from '../../programs/media-runner';
import { appendLocalDiagnostic } from '../../shell/diagnostics/local-diagnostics';

type JobKind = DerivedMediaProgress['kind'];

/** Waveforms come first, because the timeline waits for them. A proxy only makes seeking faster. */
const PRIORITIES: Record<JobKind, number> = { waveform: 80, proxy: 60 };

interface DerivedMediaJob {
  requestId: string;
  senderId: number;
  kind: JobKind;
  controller: AbortController;
  /** True if the media job was aborted for a transcription and must restart afterwards. */
  shouldRunAgain: boolean;
  /** Runs the media job and resolves its request. */
  run: (signal: AbortSignal) => Promise<void>;
  reject: (error: unknown) => void;
}

/**
 * Runs one waveform or proxy job at a time for all pages, and none during a transcription, which needs the processor.
 */
export class DerivedMediaQueue {
  private waiting: DerivedMediaJob[] = [];
  private active: DerivedMediaJob | null = null;
  private activeEnded: Promise<void> = Promise.resolve();
  private isHeld = false;

  get jobCount(): number {
    return this.waiting.length + (this.active ? 1 : 0);
  }

  enqueue<Result>(
    { requestId, senderId }: { requestId: string; senderId: number },
    kind: JobKind,
    work: (signal: AbortSignal) => Promise<Result>,
  ): Promise<Result> {
    return new Promise((resolve, reject) => {
      if (!requestId || [this.active, ...this.waiting].some((job) => job?.requestId === requestId)) {
        throw new Error('Derived-media requestId must be unique.');
      }
      const run = (signal: AbortSignal) => work(signal).then(resolve);
      this.add({ requestId, senderId, kind, controller: new AbortController(), shouldRunAgain: false, run, reject });
      this.pump();
    });
  }

  /** Cancels one of a page's media jobs, or all of them. Returns whether there was any. */
  cancel(senderId: number, requestId?: string): boolean {
    const matches = (job: DerivedMediaJob) =>
      job.senderId === senderId && (requestId ?? job.requestId) === job.requestId;
    const cancelled = this.waiting.filter(matches);
    this.waiting = this.waiting.filter((job) => !matches(job));
    for (const job of cancelled) job.reject(new Error(CANCELLED));
    if (!this.active || !matches(this.active)) return cancelled.length > 0;
    this.active.shouldRunAgain = false;
    this.active.controller.abort();
    return true;
  }

  /** Stops starting jobs and resolves when none is running. A running waveform finishes; a proxy starts again later. */
  hold(): Promise<void> {
    this.isHeld = true;
    if (this.active?.kind === 'proxy' && !this.active.controller.signal.aborted) {
      this.active.shouldRunAgain = true;
      this.active.controller.abort();
    }
    return this.activeEnded;
  }

  release(): void {
    this.isHeld = false;
    this.pump();
  }

  private add(job: DerivedMediaJob): void {
    this.waiting = [...this.waiting, job].sort((one, other) => PRIORITIES[other.kind] - PRIORITIES[one.kind]);
  }

  private pump(): void {
    if (this.active || this.isHeld) return;
    const job = this.waiting.shift();
    if (!job) return;
    this.active = job;
    this.activeEnded = job
      .run(job.controller.signal)
      .catch((error) => this.handleFailure(job, error))
      .then(() => {
        this.active = null;
        this.pump();
      });
  }

  private handleFailure(job: DerivedMediaJob, error: unknown): void {
    if (job.shouldRunAgain) {
      this.add({ ...job, controller: new AbortController(), shouldRunAgain: false });
      return;
    }
    const { aborted } = job.controller.signal;
    const errorName = error instanceof Error ? error.name : 'UnknownError';
    appendLocalDiagnostic('derived-media', `${job.kind}-${aborted ? 'cancelled' : 'failed'}`, { errorName });
    job.reject(aborted ? new Error(CANCELLED) : error);
  }
}
