import type { UtilityProcess } from 'electron';
import { CANCELLED } from '../../programs/media-runner';
import {
  ALREADY_IN_PROGRESS,
  MODEL_FAILED_TO_LOAD,
  type ReportProgress,
  type WorkerMessage,
  type WorkerOrder,
} from './worker-protocol';

/** How long an idle worker is kept. It makes the next transcription start quickly, but uses a gigabyte of memory. */
const TRANSCRIPT_WORKER_IDLE_TTL_MS = 5 * 60_000;
/** Time for a worker to cancel by itself. The engine can't receive messages while it works and must be killed. */
const FORCE_TERMINATE_DELAY_MS = 300;

interface TranscriptJobsOptions {
  startWorker(): UtilityProcess;
  isModelInstalled(): boolean;
  /** Deletes the temporary files of a worker that was killed during a job. */
  cleanUpAfterWorker(): Promise<void>;
  /** Pauses the creation of waveforms and proxies during a transcription. */
  derivedMedia: { beginUserTranscription(): Promise<void>; endUserTranscription(): void };
}

interface TranscriptRequest {
  /** Returns the audio files to transcribe. Called late, so that the transcription can already be cancelled. */
  getWavPaths(): Promise<string[]>;
  onProgress: ReportProgress;
  /** Signal that cancels only this transcription. */
  signal: AbortSignal;
}

const send = (worker: UtilityProcess, order: WorkerOrder) => worker.postMessage(order);

/** Kills a worker, if necessary once it has started. */
function end(worker: UtilityProcess): void {
  if (!worker.kill()) worker.once('spawn', () => worker.kill());
}

const untilAborted = (signal: AbortSignal) =>
  new Promise<void>((resolve) => (signal.aborted ? resolve() : signal.addEventListener('abort', () => resolve())));

function describeExit(code: number, isLoading: boolean): string {
  if (isLoading) return MODEL_FAILED_TO_LOAD;
  return code === 0 ? 'Transcript worker exited unexpectedly' : `Transcript worker exited with code ${code}`;
}

/** Runs one transcription at a time in a worker process, which is then kept for a while. */
export class TranscriptJobs {
  private active: { controller: AbortController; ended: Promise<unknown> } | null = null;
  private idle: { worker: UtilityProcess; forget(): void } | null = null;

  constructor(private readonly options: TranscriptJobsOptions) {}

  /** Returns the transcript as JSON in UTF-8. */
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

  /** Cancels the running transcription and resolves when the next one can start. */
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
      // Pauses waveforms and proxies only once the speech model is downloaded. The download can take an hour, but
      // hardly uses the processor.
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
          // Stops listening to the dying worker, because a late answer would mark it as idle.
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
