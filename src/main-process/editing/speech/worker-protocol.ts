/*
 * Messages between the main process and the transcript worker. Imports nothing from Electron, since the worker has only
 * a few of its modules.
 */
import type { TranscriptProgress } from '#contracts/project/transcript';

export interface ModelArchive {
  url: string;
  bytes: number;
  /** Hash in hexadecimal. */
  sha256: string;
}

/** Settings that the worker receives as its only argument, in JSON. */
export interface SpeechSettings {
  baseFolder: string;
  /** Archive of the speech model, or null in a build without its size and hash. */
  archive: ModelArchive | null;
}

export type WorkerOrder = { type: 'run'; wavPaths: readonly string[] } | { type: 'cancel' };

export type WorkerMessage =
  | { type: 'progress'; progress: TranscriptProgress }
  /** Sent before and after loading the speech model. If the process ends in between, the model is damaged. */
  | { type: 'loading'; isLoading: boolean }
  /**
   * A `TranscriptResult` as JSON in UTF-8. Receiving an hour of words as objects or text would block the main process.
   */
  | { type: 'result'; data: Uint8Array }
  | { type: 'error'; error: string; cancelled?: boolean };

export type ReportProgress = (progress: TranscriptProgress) => void;

export const ALREADY_IN_PROGRESS = 'Transcript generation is already in progress';
export const NO_AUDIO_FILES = 'No normalized transcript audio files were provided';
export const MODEL_FAILED_TO_LOAD =
  'Parakeet model failed to load. Delete ~/Library/Application Support/lumarek/parakeet and generate again.';
