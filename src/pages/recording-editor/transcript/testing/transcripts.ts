import type { TranscriptResult } from '#contracts/project/transcript';
import type { RecordingProjectState } from '../../document/recording-project';
import { createEditor, type Editor } from '../../editor/editor';
import { getRowWords, type TranscriptView } from '../text/transcript-view';

export type SpokenWord = readonly [text: string, start: number, end: number];

/** Returns a transcript with one segment for each list of words. The ids of words are "<segment>.<word>". */
export function transcriptOf(...segments: (readonly SpokenWord[])[]): TranscriptResult {
  const at = (start: number, end: number) => ({ start, end, anchor: { sourceIndex: 0, start, end } });
  return {
    language: 'auto',
    duration: (segments.at(-1)?.at(-1)?.[2] ?? 0) + 1,
    segments: segments.map((words, index) => ({
      id: `s${index}`,
      text: words.map(([text]) => text).join(' '),
      ...at(words[0]![1], words.at(-1)![2]),
      words: words.map(([text, start, end], wordIndex) => ({ id: `${index}.${wordIndex}`, text, ...at(start, end) })),
    })),
  };
}

/** Returns words that last a quarter of a second each, without pauses. */
export const say = (sentence: string, start: number): SpokenWord[] =>
  sentence.split(' ').map((text, index) => [text, start + index / 4, start + (index + 1) / 4]);

/** Returns the rows as a reader sees them. */
export const readRows = (view: TranscriptView | null): string[] =>
  (view?.rows ?? []).map((row) => {
    if (row.kind !== 'text') return `(${row.kind})`;
    return row.textParts.map((part) => (part.kind === 'word' ? part.text : '…')).join(' ');
  });

export const wordsOf = (view: TranscriptView | null) =>
  (view?.rows ?? []).flatMap((row) => (row.kind === 'text' ? getRowWords(row) : []));

/** Returns an editor with one segment, which is a second longer than the spoken text. */
export function editorWith(
  transcriptData: TranscriptResult | null,
  pieces: Partial<RecordingProjectState> = {},
): Editor {
  const duration = transcriptData?.duration ?? 20;
  const editor = createEditor();
  editor.edit((document) => ({
    ...document,
    videoSrc: 'video.mp4',
    videoSourcePaths: ['/video.mp4'],
    duration,
    hasRecordedAudio: true,
    videoSegments: [{ id: 'whole', startTime: 0, endTime: duration }],
    transcriptData,
    ...pieces,
  }));
  return editor;
}
