import type { BackgroundSettings } from '#contracts/project/background-settings';
import type { Editor } from '../../editor/editor';
import { type EditorHistorySnapshot, HISTORY_PIECES, haveSamePieces, pickPieces } from './history-snapshot';

const MAX_ENTRIES = 50;
/** Changes that follow each other more closely, as those of a drag do, are one step. */
export const HISTORY_DELAY_MS = 300;

export type EditHistory = ReturnType<typeof createEditHistory>;

/** The undo steps of an editor. It records nothing until `restart` has been called for a loaded document. */
export function createEditHistory(editor: Editor, onStepRecorded?: () => void) {
  let entries: readonly EditorHistorySnapshot[] = [];
  let index = -1;
  /** Counts all steps that were ever recorded, and those of them that the limit has dropped. */
  let [recordedCount, droppedCount] = [0, 0];
  let isStepping = false;
  let pending: { timer: ReturnType<typeof setTimeout>; isImmediate: boolean } | null = null;

  const interceptors = new Set<() => boolean>();

  const takeSnapshot = () => pickPieces(editor.getDocument(), HISTORY_PIECES);
  const publish = () =>
    editor.setView({ canUndo: index > 0 || pending !== null, canRedo: !pending && index < entries.length - 1 });

  function cancelPendingStep(): void {
    clearTimeout(pending?.timer);
    pending = null;
  }

  function recordPendingStep(): void {
    if (!pending) return;
    cancelPendingStep();
    const snapshot = takeSnapshot();
    if (!haveSamePieces(snapshot, entries[index]!, HISTORY_PIECES)) {
      const all = [...entries.slice(0, index + 1), snapshot];
      entries = all.slice(-MAX_ENTRIES);
      index = entries.length - 1;
      recordedCount++;
      droppedCount += all.length - entries.length;
      onStepRecorded?.();
    }
    publish();
  }

  function restoreEntry(newIndex: number): void {
    index = newIndex;
    isStepping = true;
    editor.restoreDocument({ ...editor.getDocument(), ...entries[index]! });
    isStepping = false;
  }

  function step(direction: -1 | 1): void {
    if ([...interceptors].some((intercept) => intercept())) return;
    recordPendingStep();
    if (!entries[index + direction]) return;
    restoreEntry(index + direction);
    editor.setView({ backgroundStateRevision: editor.getView().backgroundStateRevision + 1 });
    publish();
  }

  /** A background that the editor has filled in by itself was always there: Undo doesn't bring its placeholder back. */
  function completeBackground(placeholder: BackgroundSettings, background: BackgroundSettings): void {
    entries = entries.map((entry) =>
      entry.settings.background === placeholder ? { ...entry, settings: { ...entry.settings, background } } : entry,
    );
  }

  editor.onEdit(({ previous, next, history }) => {
    const [before, after] = [previous.settings.background, next.settings.background];
    if (history === 'none' && before !== after && !isStepping) completeBackground(before, after);
    if (history === 'none' || index < 0 || pending?.isImmediate) return;
    if (HISTORY_PIECES.every((key) => previous[key] === next[key])) return;
    cancelPendingStep();
    // Even an immediate step waits for the command to end, which may make several edits.
    const isImmediate = history === 'immediate';
    pending = { isImmediate, timer: setTimeout(recordPendingStep, isImmediate ? 0 : HISTORY_DELAY_MS) };
    publish();
  });

  /** The function that it gives takes back every edit since, and leaves no undo step. */
  function markEdits(): () => void {
    recordPendingStep();
    const [position, count] = [index + droppedCount, recordedCount];
    return () => {
      cancelPendingStep();
      const markedIndex = Math.max(0, position - droppedCount);
      // Without a new step, those that Redo would bring are still there.
      if (recordedCount !== count) entries = entries.slice(0, markedIndex + 1);
      if (entries[markedIndex]) restoreEntry(markedIndex);
      publish();
    };
  }

  // A pending step is recorded before a drag begins. Recorded later, it would contain a part of the drag.
  editor.onDrag(recordPendingStep);

  return {
    undo: () => step(-1),
    redo: () => step(1),
    /** Ends the step that is under way, so that the next edit begins one of its own. */
    recordPendingStep,
    markEdits,
    /** Makes the document as it is now the state that Undo can't go back beyond. */
    restart(): void {
      cancelPendingStep();
      entries = [takeSnapshot()];
      index = 0;
      publish();
    },
    /** Lets an edit that is still under way take Undo and Redo for itself, by giving true. Gives the function that ends this. */
    interceptSteps(intercept: () => boolean): () => void {
      interceptors.add(intercept);
      return () => void interceptors.delete(intercept);
    },
    completeBackground,
    getEntries: () => entries,
    rewriteEntries(rewrite: (entry: EditorHistorySnapshot) => EditorHistorySnapshot): void {
      entries = entries.map(rewrite);
    },
  };
}
