/*
 * Turns clicks and keys in a transcript paragraph into a focus and a playback position. A release
 * close to the press is matched to the word under the pointer, and the modifier keys, the selected
 * text and the muted words decide what gets the focus. Selections by dragging or with the arrow
 * keys remain in the browser and are only read from there.
 */
import type { DOMAttributes, SyntheticEvent } from 'react';
import { getActions } from '../../actions/editor-actions';
import type { Editor } from '../../editor/editor';
import { getMutedWordIds } from '../text/derived-text';
import { type DeletedRow, getRowWords, type TextRow, type TranscriptWordPart } from '../text/transcript-view';
import { clearPageSelection, getWordIdAt, hasSelectedText, readSelectedWordIds, stepSelection } from './page-selection';
import type { TextFocus } from './text-focus';

/** Longest distance that the pointer may move in a click. Beyond that, it is a drag. */
const CLICK_SLOP_PX = 4;

type Row = TextRow | DeletedRow;
type SetFocus = (change: (focus: TextFocus | null) => TextFocus | null) => void;

export type ParagraphGestures = (row: Row) => DOMAttributes<HTMLElement>;

/**
 * Finds nothing in a deleted row, so clicks and Enter there can only select the whole row.
 */
const findWord = (row: Row, id: string | null | undefined) =>
  row.kind === 'text' ? getRowWords(row).find((word) => word.id === id) : undefined;

const isInCorrection = ({ target }: SyntheticEvent) => (target as Element).closest('[data-correction]') !== null;

/** Returns the event handlers of a paragraph. They also handle the words inside, which therefore need none. */
export function createParagraphGestures(editor: Editor, setFocus: SetFocus): ParagraphGestures {
  // Shared by the handlers of all rows, so a drag from one paragraph into another is still
  // measured from its start.
  let pressedAt = { x: 0, y: 0 };
  const seek = ({ timelineStart }: { timelineStart: number }) =>
    getActions(editor).transport.seekOverlay(timelineStart, {});

  // A second click on the selected paragraph clears the focus, but still seeks to its start.
  function toggleParagraph(row: Row): void {
    clearPageSelection();
    setFocus((focus) =>
      focus?.kind === 'paragraph' && focus.rowId === row.id ? null : { kind: 'paragraph', rowId: row.id },
    );
    if (row.kind === 'text') seek(row);
  }

  function correct(word: TranscriptWordPart): void {
    clearPageSelection();
    setFocus(() => ({ kind: 'correction', wordId: word.id }));
    seek(word);
  }

  function selectMutedRun(row: TextRow, word: TranscriptWordPart, mutedIds: ReadonlySet<string>): void {
    const ids = getRowWords(row).map(({ id }) => id);
    const index = ids.indexOf(word.id);
    // If b, c and d of a, b, c, d, e are muted, a click on c gives start 1 and end 4, hence b, c,
    // d. With no audible word before, -1 + 1 starts at the first word. With none after, the slice
    // runs to the end.
    const start = ids.findLastIndex((id, other) => other < index && !mutedIds.has(id)) + 1;
    const end = ids.findIndex((id, other) => other > index && !mutedIds.has(id));
    setFocus(() => ({ kind: 'muted-run', wordIds: ids.slice(start, end < 0 ? undefined : end) }));
    seek(word);
  }

  return (row) => ({
    onMouseDown({ clientX: x, clientY: y }) {
      pressedAt = { x, y };
    },

    onMouseUp(event) {
      const distance = Math.max(Math.abs(event.clientX - pressedAt.x), Math.abs(event.clientY - pressedAt.y));
      if (event.button !== 0 || distance > CLICK_SLOP_PX || isInCorrection(event)) return;
      const word = findWord(row, getWordIdAt(event.target));
      const mutedIds = getMutedWordIds(editor.getDocument());
      // The order matters. A modified click corrects the word even if text is selected, and does
      // nothing beside a word. Selected text must be ruled out before the last two cases, since
      // both would replace it with another focus.
      if (event.metaKey || event.ctrlKey) word && correct(word);
      else if (row.kind === 'text' && hasSelectedText()) return;
      else if (row.kind === 'text' && word && mutedIds.has(word.id)) selectMutedRun(row, word, mutedIds);
      else toggleParagraph(row);
    },

    onDoubleClick(event) {
      // The releases of both clicks have already run onMouseUp, so this replaces the focus that
      // they set.
      const word = findWord(row, getWordIdAt(event.target));
      if (word) correct(word);
    },

    /** Arrow keys select words. Enter corrects a single selected word, or else selects the paragraph. */
    onKeyDown(event) {
      const { key, currentTarget: paragraph } = event;
      if (event.metaKey || event.ctrlKey || event.altKey) return;
      if (key === 'ArrowLeft' || key === 'ArrowRight')
        stepSelection(paragraph, key === 'ArrowLeft' ? -1 : 1, event.shiftKey);
      else if (key === 'Enter') {
        // Without a selection `wordId` is undefined and no word is found, so Enter selects the
        // paragraph, as it does for several words.
        const [wordId, ...others] = readSelectedWordIds(paragraph);
        const word = others.length === 0 && findWord(row, wordId);
        if (word) correct(word);
        else toggleParagraph(row);
      } else return;
      // Reached only for the keys handled above. Others keep their usual effect in the browser and
      // in outer handlers.
      event.preventDefault();
      event.stopPropagation();
    },
  });
}
