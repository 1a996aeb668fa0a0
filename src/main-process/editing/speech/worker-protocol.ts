/* What the main process and the transcript worker say to each other. The worker has few of the runtime's modules. */
import type { TranscriptProgress } from '#contracts/project/transcript';

export interface ModelArchive {
  url: string;
  bytes: number;
  /** Hexadecimal. */
  sha256: string;
}

/** The worker's one argument, as JSON. */
export interface SpeechSettings {
  baseFolder: string;
  /** Null in a build that wasn't told which archive to trust. */
  archive: ModelArchive | null;
}

export type WorkerOrder = { type: 'run'; wavPaths: readonly string[] } | { type: 'cancel' };

export type WorkerMessage =
  | { type: 'progress'; progress: TranscriptProgress }
  /** A damaged model can end the process. Between these two messages, that is what its end means. */
  | { type: 'loading'; isLoading: boolean }
  /** A `TranscriptResult` as JSON in UTF-8: as objects, or even as text, an hour's words would stall the main process. */
  | { type: 'result'; data: Uint8Array }
  | { type: 'error'; error: string; cancelled?: boolean };

export type ReportProgress = (progress: TranscriptProgress) => void;

export const ALREADY_IN_PROGRESS = 'Transcript generation is already in progress';
export const NO_AUDIO_FILES = 'No normalized transcript audio files were provided';
export const MODEL_FAILED_TO_LOAD =
  'Parakeet model failed to load. Delete ~/Library/Application Support/lumarek/parakeet and generate again.';
