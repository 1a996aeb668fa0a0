import type { TranscriptProgress } from '#contracts/project/transcript';
import type { OutputRange } from '#render-model/timeline/time-maps';
import type { VideoRange } from './text/source-to-timeline';

/** The part of the editor's view state that the transcript keeps. */
export interface TranscriptViewState {
  /** Null exactly while no transcript is being generated. */
  readonly transcriptProgress: TranscriptProgress | null;
  /** Whether the speech model is on disk. */
  readonly transcriptInstalled: boolean;
  /** What the timeline highlights for the words that are selected. */
  readonly transcriptTimeSelections: readonly OutputRange[] | null;
  /** What is about to be cut, and what has just been. */
  readonly transcriptDissolveRanges: readonly VideoRange[] | null;
  readonly transcriptClosingRanges: readonly VideoRange[] | null;
}

export const INITIAL_TRANSCRIPT_VIEW_STATE: TranscriptViewState = {
  transcriptProgress: null,
  transcriptInstalled: false,
  transcriptTimeSelections: null,
  transcriptDissolveRanges: null,
  transcriptClosingRanges: null,
};
