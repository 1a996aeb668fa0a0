import type { UtilityProcess } from 'electron';
import { CANCELLED } from '../../programs/media-runner';
import {
  ALREADY_IN_PROGRESS,
  MODEL_FAILED_TO_LOAD,
  type ReportProgress,
  type WorkerMessage,
  type WorkerOrder,
} from './worker-protocol';

/** A parked worker holds the loaded model: quick for the next transcription, and a gigabyte of memory. */
const TRANSCRIPT_WORKER_IDLE_TTL_MS = 5 * 60_000;
/** A download stops at once when it is asked to. The engine hears nothing while it works, and has to be ended. */
const FORCE_TERMINATE_DELAY_MS = 300;

interface TranscriptJobsOptions {
  startWorker(): UtilityProcess;
  isModelInstalled(): boolean;
  /** Deletes what a worker has left that was ended in the middle of a job. */
  cleanUpAfterWorker(): Promise<void>;
  /** The other heavy work of the application, which waits for the transcription. */
  derivedMedia: { beginUserTranscription(): Promise<void>; endUserTranscription(): void };
}

interface TranscriptRequest {
  /** Runs inside the job, so that a cancel can't fall between the request and its start. */
  getWavPaths(): Promise<string[]>;
  onProgress: ReportProgress;
  /** Cancels this job and no other. */
  signal: AbortSignal;
}

const send = (worker: UtilityProcess, order: WorkerOrder) => worker.postMessage(order);

/** A process can't be killed before it has started. */
function end(worker: UtilityProcess): void {
  if (!worker.kill()) worker.once('spawn', () => worker.kill());
}

const untilAborted = (signal: AbortSignal) =>
  new Promise<void>((resolve) => (signal.aborted ? resolve() : signal.addEventListener('abort', () => resolve())));

function describeExit(code: number, isLoading: boolean): string {
  if (isLoading) return MODEL_FAILED_TO_LOAD;
  return code === 0 ? 'Transcript worker exited unexpectedly' : `Transcript worker exited with code ${code}`;
}

/** Runs one transcription at a time, in a worker that is kept for a while afterwards. */
export class TranscriptJobs {
  private active: { controller: AbortController; ended: Promise<unknown> } | null = null;
  private idle: { worker: UtilityProcess; forget(): void } | null = null;

  constructor(private readonly options: TranscriptJobsOptions) {}

  /** Gives the transcript as JSON in UTF-8. */
  async generate(request: TranscriptRequest): Promise<Uint8Array> {
    if (this.active) throw new Error(ALREADY_IN_PROGRESS);
    const controller = new AbortController();
    const signal = AbortSignal.any([controller.signal, request.signal]);
    const result = this.run({ ...request, signal }).finally(() => {
      this.active = null;
    });
    this.active = { controller, ended: result.catch(() => {}) };
    return result;
  }

  /** Resolves once the next job may start. */
  async cancelActiveTranscriptJob(): Promise<void> {
    this.active?.controller.abort();
    await this.active?.ended;
  }

  terminateIdleTranscriptWorker(): void {
    this.takeIdleTranscriptWorker()?.kill();
  }

  private async run({ getWavPaths, onProgress, signal }: TranscriptRequest): Promise<Uint8Array> {
    const { derivedMedia, startWorker, isModelInstalled } = this.options;
    const wavPaths = await getWavPaths();
    let isHeld = false;
    const holdDerivedMedia = () => {
      isHeld = true;
      return derivedMedia.beginUserTranscription();
    };
    const handleProgress: ReportProgress = (progress) => {
      // A download can take an hour, and leaves the processor free.
      if (!isHeld && (progress.phase === 'unpacking_model' || progress.phase === 'transcribing')) {
        void holdDerivedMedia();
      }
      onProgress(progress);
    };
    try {
      if (isModelInstalled()) await Promise.race([holdDerivedMedia(), untilAborted(signal)]);
      if (signal.aborted) throw new Error(CANCELLED);
      return await this.runInWorker(this.takeIdleTranscriptWorker() ?? startWorker(), wavPaths, handleProgress, signal);
    } finally {
      derivedMedia.endUserTranscription();
    }
  }

  private runInWorker(worker: UtilityProcess, wavPaths: string[], onProgress: ReportProgress, signal: AbortSignal) {
    return new Promise<Uint8Array>((resolve, reject) => {
      let isLoading = false;
      let forceTimer: NodeJS.Timeout | undefined;
      const fail = (message: string) => reject(new Error(signal.aborted ? CANCELLED : message));
      const stopListening = () => {
        clearTimeout(forceTimer);
        signal.removeEventListener('abort', cancel);
        worker.off('message', handleMessage).off('exit', handleExit);
      };
      const cancel = () => {
        send(worker, { type: 'cancel' });
        forceTimer = setTimeout(() => {
          // An answer that is already on its way must not get the dying worker parked.
          worker.off('message', handleMessage);
          end(worker);
        }, FORCE_TERMINATE_DELAY_MS);
      };
      const handleMessage = (message: WorkerMessage) => {
        if (message.type === 'progress') onProgress(message.progress);
        else if (message.type === 'loading') isLoading = message.isLoading;
        else {
          stopListening();
          this.parkIdleTranscriptWorker(worker);
          if (message.type === 'result') resolve(message.data);
          else fail(message.cancelled ? CANCELLED : message.error);
        }
      };
      const handleExit = (code: number) => {
        stopListening();
        void this.options.cleanUpAfterWorker().finally(() => fail(describeExit(code, isLoading)));
      };
      worker.on('message', handleMessage).on('exit', handleExit);
      signal.addEventListener('abort', cancel);
      send(worker, { type: 'run', wavPaths });
    });
  }

  private parkIdleTranscriptWorker(worker: UtilityProcess): void {
    const timer = setTimeout(() => this.terminateIdleTranscriptWorker(), TRANSCRIPT_WORKER_IDLE_TTL_MS);
    const forget = () => {
      clearTimeout(timer);
      worker.off('exit', forget);
      this.idle = null;
    };
    worker.on('exit', forget);
    this.idle = { worker, forget };
  }

  private takeIdleTranscriptWorker(): UtilityProcess | undefined {
    const { idle } = this;
    idle?.forget();
    return idle?.worker;
  }
}
