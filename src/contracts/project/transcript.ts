/** Where words lie in one of the files that were transcribed. Times are seconds. */
export interface TranscriptAnchor {
  sourceIndex: number;
  start: number;
  end: number;
}

/** Its times are seconds on the joined timeline of all files. */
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
  /** Seconds of silence before it, within its file. */
  gapBefore?: number;
  /** The first words of each file after the first. */
  forceParagraphBreakBefore?: true;
  /** Absent when the recogniser gave text without times. */
  words?: TranscriptSegmentWord[];
}

export interface TranscriptResult {
  language: string;
  duration: number;
  segments: TranscriptSegment[];
}

export interface TranscriptProgress {
  phase: 'starting' | 'downloading_model' | 'unpacking_model' | 'extracting' | 'transcribing';
  /** 0 to 1. */
  percent?: number;
}
