import type { BrowserWindow } from 'electron';
import type { ExportJobSnapshot, ExportJobStatus, ExportStartRequest } from '#contracts/export/export-job';

/** A field that is named without a value is cleared. */
export type SnapshotChange = { [Field in keyof ExportJobSnapshot]?: ExportJobSnapshot[Field] | undefined };

/** What an engine sees of its job. */
export interface ExportJobHandle {
  readonly id: string;
  readonly request: ExportStartRequest;
  readonly snapshot: ExportJobSnapshot;
  readonly cancelRequested: boolean;
  /** Ignored once the job has ended: the first end that is reported counts. */
  report(change: SnapshotChange): void;
}

/** An engine at work on one job: a runner window or a helper process. */
export interface EngineRun {
  readonly runnerWindow?: BrowserWindow;
  /** Asks it to stop. False when there is nobody left to ask. */
  requestStop(): boolean;
  /** For an engine that hasn't followed the request. */
  forceStop(): void;
  /** The job has ended. Completes when the engine can write no more files. */
  release(): Promise<void>;
}

export const isTerminalStatus = (status: ExportJobStatus | undefined): boolean =>
  status === 'completed' || status === 'failed' || status === 'cancelled';

export const CANCELLED: SnapshotChange = { stage: 'cancelled', status: 'cancelled', message: 'Export cancelled.' };

export const failed = (message: string, errorMessage = message): SnapshotChange => ({
  stage: 'failed',
  status: 'failed',
  message,
  errorMessage,
});
