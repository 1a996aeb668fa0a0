/*
 * Draws the rows of the transcript: text paragraphs, deleted paragraphs and the lines for pauses.
 * The rows are memoized, so callers must pass the same sets, gestures and callbacks while nothing
 * has changed, or every row is drawn again. Flags become data attributes, and `|| undefined`
 * leaves an attribute out, since React would write `false` as text. Text paragraphs receive their
 * toolbar and correction editor from the caller, while deleted paragraphs build their own bar.
 */
import { Undo2 } from 'lucide-react';
import { Fragment, type MouseEvent, memo, type ReactNode } from 'react';
import { getOwn } from '#contracts/base/get-own';
import type { VideoTime } from '#contracts/base/time-axes';
import type { ById } from '../../document/recording-project';
import { type DeletedRow, getRowWords, type TextRow, type TranscriptTextPart } from '../text/transcript-view';
import { BarButton, FloatingBar } from './floating-bar';
import type { ParagraphGestures } from './paragraph-gestures';
import styles from './transcript-text.module.css';

interface TranscriptWordProps {
  wordId: string;
  /** The word with the space in front of it. */
  text: string;
  isPlayed: boolean;
  isMuted: boolean;
  isMarked: boolean;
  isDissolving: boolean;
}

/**
 * All props are primitives, so while a paragraph is playing, only the words whose flags change are
 * drawn again.
 */
const TranscriptWord = memo(({ wordId, text, isPlayed, isMuted, isMarked, isDissolving }: TranscriptWordProps) => (
  <span
    className={styles.word}
    data-transcript-word-id={wordId}
    data-played={isPlayed || undefined}
    data-muted={isMuted || undefined}
    data-marked={isMarked || undefined}
    data-dissolving={isDissolving || undefined}
  >
    {text}
  </span>
));

/**
 * The space belongs to the later word, so the first word of a row has none. The parts `a`, `b`, an
 * ellipsis and `c` are drawn as `a`, ` b`, ` …` and `c`.
 */
const spaceBefore = (previous: { kind: TranscriptTextPart['kind'] } | undefined) =>
  previous?.kind === 'word' ? ' ' : '';

/**
 * Moves the focus to the paragraph when a toolbar button was pressed with a key, because the button then disappears.
 */
function returnFocus({ currentTarget: slot }: MouseEvent): void {
  // Runs in the capture phase, thus before the button's own handler can remove the bar. A button
  // with `aria-haspopup` is left out, because it opens a menu and the bar stays.
  const pressed = slot.querySelector(':focus:not([aria-haspopup])');
  // The slot must be a direct child of the row, because the paragraph is searched for in the
  // slot's parent.
  if (pressed) slot.parentElement?.querySelector('p')?.focus();
}

/**
 * Places a toolbar above its paragraph, and keeps it in view with any part of the selection, which may end some
 * paragraphs later.
 */
const BarSlot = ({ children }: { children: ReactNode }) => (
  <div className={styles.barReach} onClickCapture={returnFocus}>
    <div className={styles.barSlot}>{children}</div>
  </div>
);

interface TextParagraphProps {
  row: TextRow;
  gestures: ParagraphGestures;
  wordEdits: ById<string>;
  /** Words that begin by this time are drawn as played. Only in the row that is playing, this is a finite time. */
  playedUntil: VideoTime;
  mutedWordIds: ReadonlySet<string>;
  markedWordIds: ReadonlySet<string>;
  dissolvingWordIds: ReadonlySet<string>;
  isSelected: boolean;
  endsSelection: boolean;
  hasSilenceBadge: boolean;
  toolbar: ReactNode;
  correction: { wordId: string; editor: ReactNode } | null;
}

export const TextParagraph = memo((props: TextParagraphProps) => {
  const { row, wordEdits, playedUntil, mutedWordIds, markedWordIds, dissolvingWordIds, correction } = props;
  const parts = row.textParts;

  function drawPart(part: TranscriptTextPart, index: number): ReactNode {
    const [previous, next] = [parts[index - 1], parts[index + 1]];
    if (part.kind === 'inline-ellipsis') {
      // An ellipsis dissolves only if the parts on both sides do. At the edge of a row one
      // neighbour is undefined, so it stays.
      const isDissolving = [previous, next].every((word) => word && dissolvingWordIds.has(word.id));
      return (
        <span key={part.id} className={styles.ellipsis} data-dissolving={isDissolving || undefined}>
          {' …'}
        </span>
      );
    }
    // The space is drawn outside the editor, so that it does not become part of the corrected
    // text.
    if (part.id === correction?.wordId) {
      return (
        <Fragment key={part.id}>
          {spaceBefore(previous)}
          {correction.editor}
        </Fragment>
      );
    }
    // With `playedUntil` at -Infinity no word is played, at Infinity every word is. At 3.2, a word
    // that starts at exactly 3.2 is played too.
    return (
      <TranscriptWord
        key={part.id}
        wordId={part.id}
        text={spaceBefore(previous) + (getOwn(wordEdits, part.id) || part.text)}
        isPlayed={part.timelineStart <= playedUntil}
        isMuted={mutedWordIds.has(part.id)}
        isMarked={markedWordIds.has(part.id)}
        isDissolving={dissolvingWordIds.has(part.id)}
      />
    );
  }

  // The scroll hook finds the first visible paragraph again by `data-order-index`.
  return (
    <div className={styles.row} data-order-index={row.orderIndex}>
      <p
        className={styles.paragraph}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: needs the focus to select and correct words by keyboard
        tabIndex={0}
        data-selected={props.isSelected || undefined}
        data-ends-selection={props.endsSelection || undefined}
        data-muted={getRowWords(row).every(({ id }) => mutedWordIds.has(id)) || undefined}
        {...props.gestures(row)}
      >
        {parts.map(drawPart)}
      </p>
      {props.hasSilenceBadge && <span className={styles.silenceBadge}>…</span>}
      {props.toolbar && <BarSlot>{props.toolbar}</BarSlot>}
    </div>
  );
});

interface DeletedParagraphProps {
  row: DeletedRow;
  gestures: ParagraphGestures;
  wordEdits: ById<string>;
  isSelected: boolean;
  onRecover(rowId: string): void;
}

export const DeletedParagraph = memo(({ row, gestures, wordEdits, isSelected, onRecover }: DeletedParagraphProps) => {
  const parts = row.previewTextParts;
  // Joined to one string below, so the deleted words have no elements with a word id.
  const preview = parts.map((part, index) =>
    part.kind === 'word' ? spaceBefore(parts[index - 1]) + (getOwn(wordEdits, part.id) ?? part.text) : ' …',
  );
  return (
    <div className={styles.row} data-order-index={row.orderIndex}>
      <p
        className={styles.paragraph}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: Enter shows the deleted words and the button to recover them
        tabIndex={0}
        data-deleted
        data-selected={isSelected || undefined}
        data-ends-selection={isSelected || undefined}
        {...gestures(row)}
      >
        {isSelected ? preview.join('') : 'Deleted'}
      </p>
      {isSelected && (
        <BarSlot>
          <FloatingBar label="Deleted paragraph">
            <BarButton onClick={() => onRecover(row.id)}>
              <Undo2 size={15} />
              Recover
            </BarButton>
          </FloatingBar>
        </BarSlot>
      )}
    </div>
  );
});

/**
 * Has no `data-order-index`, so the remembered scroll position is never tied to a pause.
 */
export const PauseLine = memo(({ isMarked, isDissolving }: { isMarked: boolean; isDissolving: boolean }) => (
  <p className={styles.pause} data-marked={isMarked || undefined} data-dissolving={isDissolving || undefined}>
    …
  </p>
));
