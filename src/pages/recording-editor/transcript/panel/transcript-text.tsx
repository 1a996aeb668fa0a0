/*
 * Shows the transcript and connects it with the document, the playback and the timeline. The focus
 * is the central state: the selection, the corrected word and most marks are derived from it
 * during rendering and handed to the rows. Edits go through the transcript actions, and the focus
 * is reset afterwards. Values passed to rows are kept stable where possible, because the rows are
 * memoized and a long transcript would otherwise be drawn again with each played word.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { getOwn } from '#contracts/base/get-own';
import type { VideoTime } from '#contracts/base/time-axes';
import { rememberFor } from '#render-model/base/remember';
import { FieldLabel } from '#ui-kit/fields/field-label.tsx';
import type { Editor } from '../../editor/editor';
import { useDocument, usePlayback, useView } from '../../editor/use-editor-state';
import { formatMinutesSeconds } from '../../timeline/time-labels';
import type { CleanupKind } from '../text/cleanup-targets';
import { getCleanupTargets, getMutedWordIds } from '../text/derived-text';
import type { VideoRange } from '../text/source-to-timeline';
import { getRowWords, getTextRows, type TextRow, type TranscriptView } from '../text/transcript-view';
import {
  findCoveredWordIds,
  findSimilarWordIds,
  getLatestWordStart,
  getWordRanges,
  NO_WORDS,
  type TranscriptSelection,
} from '../text/word-index';
import { getTranscriptActions } from '../transcript-actions';
import { OptionsMenu } from './options-menu';
import { clearPageSelection } from './page-selection';
import { createParagraphGestures } from './paragraph-gestures';
import { DeletedParagraph, PauseLine, TextParagraph } from './paragraphs';
import { SelectionToolbar } from './selection-toolbar';
import { type TextFocus, useTextFocus } from './text-focus';
import styles from './transcript-text.module.css';
import { useTranscriptScroll } from './use-transcript-scroll';
import { WordCorrection } from './word-correction';

/**
 * Remembered for each view, so that a lookup by word id does not walk through all rows, and the
 * same word gives the same object to the memos below.
 */
const getPlacesById = rememberFor(
  (view: TranscriptView) =>
    new Map(getTextRows(view).flatMap((row) => getRowWords(row).map((word) => [word.id, { row, word }] as const))),
);

/**
 * Sorted by number, so that the first and last entries are the earliest and latest start, whatever
 * the order of words in the row.
 */
const getWordStarts = rememberFor((row: TextRow) =>
  getRowWords(row)
    .map(({ timelineStart }) => timelineStart)
    .sort((a, b) => a - b),
);

/** Returns the time until which words were played. The value only changes if the row has to be drawn differently. */
function getPlayedUntil(row: TextRow, time: VideoTime): VideoTime {
  // With starts of 4, 5 and 6, a time of 3 gives -Infinity, 5 gives 5 and 6.5 gives Infinity. Rows
  // that are not playing thus keep the same prop.
  const starts = getWordStarts(row);
  return time < starts[0]! ? -Infinity : time >= starts.at(-1)! ? Infinity : time;
}

function toSelection(view: TranscriptView, focus: TextFocus | null): TranscriptSelection | null {
  if (!focus || focus.kind === 'correction') return null;
  if (focus.kind === 'paragraph') {
    // Finds nothing if the row was removed by an edit, and then there is no selection.
    const row = getTextRows(view).find(({ id }) => id === focus.rowId);
    return row
      ? { selectionType: 'paragraph', paragraphId: row.id, wordIds: getRowWords(row).map(({ id }) => id) }
      : null;
  }
  const places = getPlacesById(view);
  // An edit can remove words that are still in focus. They are dropped, and the toolbar moves to
  // the paragraph of the first word that is left.
  const wordIds = focus.wordIds.filter((id) => places.has(id));
  return wordIds[0] ? { selectionType: 'text', paragraphId: places.get(wordIds[0])!.row.id, wordIds } : null;
}

/** Whether more than half of the pause between two paragraphs is being cut, so that its row dissolves. */
function isPauseDissolving({ rows }: TranscriptView, index: number, ranges: readonly VideoRange[] | null): boolean {
  const [above, below] = [rows[index - 1], rows[index + 1]];
  if (!ranges || above?.kind !== 'text' || below?.kind !== 'text') return false;
  const [start, end] = [above.timelineEnd, below.timelineStart];
  // Negative if the range lies outside the pause, hence the limit of 0 in the sum.
  const overlapOf = (range: VideoRange) => Math.min(end, range.timelineEnd) - Math.max(start, range.timelineStart);
  // For a pause from 10 to 12, a range from 10.5 to 11.8 covers 1.3 of 2 seconds, so the row
  // dissolves. Exactly 1 second is not enough. Without `end > start`, a pause of negative length
  // would dissolve with no overlap, because 0 is more than half of it.
  return end > start && ranges.reduce((sum, range) => sum + Math.max(0, overlapOf(range)), 0) > (end - start) / 2;
}

/** The transcript, in which the user edits the video by its words. */
export function TranscriptText({ editor, view }: { editor: Editor; view: TranscriptView }) {
  const actions = getTranscriptActions(editor);
  const wordEdits = useDocument(editor, (document) => document.transcriptWordEdits);
  const mutedWordIds = useDocument(editor, getMutedWordIds);
  const dissolvingRanges = useView(editor, (state) => state.transcriptDissolveRanges);
  // Selects the start of a word instead of the current time, so the value stays the same until
  // another word begins.
  const playedUntil = usePlayback(editor, ({ currentTime }) => getLatestWordStart(view, currentTime));

  const bodyRef = useRef<HTMLDivElement>(null);
  useTranscriptScroll(editor, view.transcriptId, bodyRef);
  const [focus, setFocus] = useTextFocus(bodyRef);
  const [previewKind, setPreviewKind] = useState<CleanupKind | null>(null);
  const [showsSimilars, setShowsSimilars] = useState(false);
  const preview = useDocument(editor, (document) => previewKind && getCleanupTargets(document)[previewKind]);

  const gestures = useMemo(() => createParagraphGestures(editor, setFocus), [editor, setFocus]);
  const selection = useMemo(() => toSelection(view, focus), [view, focus]);
  const dissolvingWordIds = useMemo(() => findCoveredWordIds(view, dissolvingRanges), [view, dissolvingRanges]);
  const lastSelectedRow = selection && getPlacesById(view).get(selection.wordIds.at(-1)!)?.row;
  // Undefined if the word is no longer in the view, and then the text field disappears.
  const corrected = focus?.kind === 'correction' ? getPlacesById(view).get(focus.wordId) : undefined;
  const similarIds = useMemo(
    () => (corrected ? findSimilarWordIds(view, wordEdits, corrected.word) : null),
    [view, wordEdits, corrected],
  );
  // A cleanup preview comes before similar words, and these before a run of muted words. Similar
  // words end with the correction, because its field turns their preview off when it is removed.
  const markedIds =
    preview?.wordIds ?? (showsSimilars ? similarIds : focus?.kind === 'muted-run' ? focus.wordIds : null);
  // The shared empty set keeps the prop the same for all rows while nothing is marked.
  const markedWordIds = useMemo(() => (markedIds?.length ? new Set(markedIds) : NO_WORDS), [markedIds]);
  const silentRowIds = new Set(preview?.silenceBeforeRowIds);

  useEffect(() => {
    const { sortedSegments } = editor.getTimeMaps();
    const selected = selection ? getWordRanges(view, selection.wordIds, sortedSegments) : [];
    actions.highlightOnTimeline(preview?.ranges ?? selected);
  }, [editor, actions, preview, selection, view]);
  // Separate from the effect above, so that the highlight is removed when the transcript closes,
  // not before each update.
  useEffect(() => () => actions.highlightOnTimeline([]), [actions]);

  // Both steps are needed: words left selected on the page would bring the focus back at the next
  // selection change, and an empty page selection alone does not end a paragraph focus or a
  // correction.
  const clearFocus = useCallback(() => {
    clearPageSelection();
    setFocus(null);
  }, [setFocus]);
  const recover = useCallback(
    (rowId: string) => {
      actions.recoverParagraph(rowId);
      setFocus(null);
    },
    [actions, setFocus],
  );

  const correction = corrected && {
    wordId: corrected.word.id,
    editor: (
      <WordCorrection
        initialValue={getOwn(wordEdits, corrected.word.id) ?? corrected.word.text}
        similarCount={similarIds!.length}
        onPreviewSimilars={setShowsSimilars}
        onCancel={clearFocus}
        onSave={(text, withSimilars) => {
          actions.correctWords([corrected.word.id, ...(withSimilars ? similarIds! : [])], text);
          setFocus(null);
        }}
      />
    ),
  };

  const rows = view.rows.map((row, index) => {
    if (row.kind === 'pause') {
      const isDissolving = isPauseDissolving(view, index, dissolvingRanges);
      return <PauseLine key={row.id} isMarked={silentRowIds.has(row.beforeRowId)} isDissolving={isDissolving} />;
    }
    // Only a focused paragraph counts as selected here, not a row with selected words.
    const shared = { gestures, wordEdits, isSelected: focus?.kind === 'paragraph' && focus.rowId === row.id };
    if (row.kind === 'deleted') return <DeletedParagraph key={row.id} row={row} {...shared} onRecover={recover} />;
    // The silence badge is only for rows without a pause line above, since that line is marked
    // instead.
    return (
      <TextParagraph
        key={row.id}
        row={row}
        {...shared}
        playedUntil={getPlayedUntil(row, playedUntil)}
        mutedWordIds={mutedWordIds}
        markedWordIds={markedWordIds}
        dissolvingWordIds={dissolvingWordIds}
        endsSelection={row === lastSelectedRow}
        hasSilenceBadge={silentRowIds.has(row.id) && view.rows[index - 1]?.kind !== 'pause'}
        correction={corrected?.row === row ? correction! : null}
        toolbar={
          selection?.paragraphId === row.id && (
            <SelectionToolbar editor={editor} view={view} selection={selection} onDone={clearFocus} />
          )
        }
      />
    );
  });

  return (
    <section aria-label="Transcript">
      <header className={styles.header}>
        <FieldLabel>Transcript</FieldLabel>
        <FieldLabel tone="subtle">{formatMinutesSeconds(view.duration)}</FieldLabel>
        <OptionsMenu
          editor={editor}
          onPreview={setPreviewKind}
          onCleanup={(kind) => {
            actions.cleanUp(kind);
            clearFocus();
          }}
        />
      </header>
      <div ref={bodyRef} className={styles.body}>
        {rows.length > 0 ? rows : <p className={styles.empty}>No speech was found in this video.</p>}
      </div>
    </section>
  );
}
