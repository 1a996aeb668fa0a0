/** Position of transcribed words in their media file, in seconds. */
export interface TranscriptAnchor {
  sourceIndex: number;
  start: number;
  end: number;
}

/** A transcribed word. Its times are seconds on the joined timeline of all files. */
export interface TranscriptSegmentWord {
  id: string;
  text: string;
  start: number;
  end: number;
  anchor: TranscriptAnchor;
}

export interface TranscriptSegment {
  id: string;
  text: string;
  start: number;
  end: number;
  anchor: TranscriptAnchor;
  /** Seconds of silence before the word, within its file. */
  gapBefore?: number;
  /** Set on the first word of each file except the first. */
  forceParagraphBreakBefore?: true;
  /** Missing if the recogniser returned text without times. */
  words?: TranscriptSegmentWord[];
}

export interface TranscriptResult {
  language: string;
  duration: number;
  segments: TranscriptSegment[];
}

export interface TranscriptProgress {
  phase: 'starting' | 'downloading_model' | 'unpacking_model' | 'extracting' | 'transcribing';
  /** Progress from 0 to 1. */
  percent?: number;
}
