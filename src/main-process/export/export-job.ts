import type { BrowserWindow } from 'electron';
import type { ExportJobSnapshot, ExportJobStatus, ExportStartRequest } from '#contracts/export/export-job';

/** Changed fields of an export job's state. `undefined` clears a field. */
export type SnapshotChange = { [Field in keyof ExportJobSnapshot]?: ExportJobSnapshot[Field] | undefined };

/** Gives an export engine access to its job. */
export interface ExportJobHandle {
  readonly id: string;
  readonly request: ExportStartRequest;
  readonly snapshot: ExportJobSnapshot;
  readonly cancelRequested: boolean;
  /** Updates the export job. Ignored once the job has ended, so that only the first reported end counts. */
  report(change: SnapshotChange): void;
}

/** An engine that runs one job: a runner window or a helper process. */
export interface EngineRun {
  readonly runnerWindow?: BrowserWindow;
  /** Asks the export engine to stop. Returns false if it can't receive the request. */
  requestStop(): boolean;
  /** Ends an export engine that hasn't followed the request to stop. */
  forceStop(): void;
  /** Cleans up after an export job has ended. Resolves when the engine can no longer write files. */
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
