import type { BackgroundSettings } from '#contracts/project/background-settings';
import { createUndoSteps } from '#shared/history/undo-steps.ts';
import { getActions } from '../../actions/editor-actions';
import { type EditorHistorySnapshot, HISTORY_PIECES, haveSamePieces, pickPieces } from '../../document/document-pieces';
import type { Editor } from '../../editor/editor';

export const HISTORY_DELAY_MS = 300;

export type EditHistory = ReturnType<typeof createEditHistory>;

/** The undo steps of an editor. It records nothing until `restart` has been called for a loaded document. */
export function createEditHistory(editor: Editor, onStepsChanged?: () => void) {
  let isStarted = false;
  let isRestoring = false;
  const interceptors = new Set<() => boolean>();

  const takeSnapshot = () => pickPieces(editor.getDocument(), HISTORY_PIECES);
  /** The document as the last step left it. What changes without a step becomes part of the next one. */
  let recorded = takeSnapshot();
  function restore(snapshot: EditorHistorySnapshot): void {
    isRestoring = true;
    editor.restoreDocument({ ...editor.getDocument(), ...snapshot });
    isRestoring = false;
  }

  const steps = createUndoSteps<EditorHistorySnapshot>({
    limit: 49,
    pauseMs: HISTORY_DELAY_MS,
    read: takeSnapshot,
    restore(snapshot) {
      restore(snapshot);
      editor.setView({ backgroundStateRevision: editor.getView().backgroundStateRevision + 1 });
    },
    isSame: (one, other) => haveSamePieces(one, other, HISTORY_PIECES),
    onChange(past, future, isOpen) {
      if (!isOpen) recorded = takeSnapshot();
      editor.setView({ canUndo: past.length > 0, canRedo: future.length > 0 });
      onStepsChanged?.();
    },
  });
  /** All states that the editor may come back to. */
  function getEntries(): readonly EditorHistorySnapshot[] {
    const { past, future } = steps.getSteps();
    const dragStart = editor.getDragStart();
    // A set, because `past` ends with `recorded` while a step is open.
    return [...new Set([...past, recorded, ...future, ...(dragStart ? [dragStart] : [])])];
  }
  /** What is half dragged is no state to leave or to come back to. */
  const isIntercepted = () => editor.getDragStart() !== null || [...interceptors].some((intercept) => intercept());

  /** Changes the entries in place, because `markEdits` compares them by identity. */
  function rewriteEntries(rewrite: (entry: EditorHistorySnapshot) => EditorHistorySnapshot): void {
    for (const entry of getEntries()) Object.assign(entry, rewrite(entry));
  }

  /** A background that the editor has filled in by itself was always there: Undo doesn't bring its placeholder back. */
  function completeBackground(placeholder: BackgroundSettings, background: BackgroundSettings): void {
    rewriteEntries((entry) =>
      entry.settings.background === placeholder ? { ...entry, settings: { ...entry.settings, background } } : entry,
    );
  }

  editor.onEdit(({ previous, next, history }) => {
    const [before, after] = [previous.settings.background, next.settings.background];
    if (history === 'none' && before !== after && !isRestoring) completeBackground(before, after);
    if (history === 'none' && previous.activePresetId !== next.activePresetId && !isRestoring) {
      // A preset that was registered or deleted is no step, and Undo of the next step doesn't bring back the one before.
      steps.endStep();
      recorded = { ...recorded, activePresetId: next.activePresetId };
    }
    if (history === 'none' || !isStarted || HISTORY_PIECES.every((key) => previous[key] === next[key])) return;
    steps.addEdit('edit', recorded);
    // Even an immediate step waits for the command to end, which may make several edits.
    if (history === 'immediate') setTimeout(steps.endStep);
    if (history === 'separate') steps.endStep();
  });
  // Ended any later, this step would include a part of the drag.
  editor.onDrag(steps.endStep);

  /** A trim that waits is no step yet. Its place is between the steps that Undo and Redo would take when it was made. */
  const readNeighbours = () => ({ before: steps.getSteps().past.at(-1), after: steps.getSteps().future[0] });
  let trim = { pending: editor.getView().pendingSegmentTrim, ...readNeighbours() };
  editor.subscribe(() => {
    const pending = editor.getView().pendingSegmentTrim;
    if (pending !== trim.pending) trim = { pending, ...readNeighbours() };
  });
  /** Whether what Redo would bring back was undone before the trim that waits. */
  const isRedoHeld = () => trim.pending !== null && trim.after === readNeighbours().after;
  /** The running voiceover is no step yet: Undo would remove the one before it, which Redo could not bring back. */
  const isVoiceoverRunning = () => editor.getView().voiceover.phase !== 'idle';

  return {
    /** Whether the menu offers Undo. */
    canUndo: () => !isVoiceoverRunning() && (editor.getView().canUndo || trim.pending !== null),
    /** Whether the menu offers Redo. */
    canRedo: () => !isVoiceoverRunning() && editor.getView().canRedo && !isRedoHeld(),
    undo(): void {
      if (isVoiceoverRunning() || isIntercepted()) return;
      steps.endStep();
      if (trim.pending && trim.before === readNeighbours().before) getActions(editor).segments.giveUpPendingTrim();
      else steps.undo();
    },
    redo: () => isVoiceoverRunning() || isIntercepted() || isRedoHeld() || steps.redo(),
    /** Whether the edit that is being told of puts an earlier or later state back. */
    isRestoring: () => isRestoring,
    /** Ends the step that is under way, so that the next edit begins one of its own. */
    recordPendingStep: steps.endStep,
    /** Gives a function that takes back every edit made since, without an undo step. Redo may be left with them. */
    markEdits(): (isRedoable?: boolean) => void {
      steps.endStep();
      const marked = new Set(steps.getSteps().past);
      return (isRedoable = false) => {
        if (isRedoable) steps.endStep();
        const { past, future } = steps.getSteps();
        const before = past.find((entry) => !marked.has(entry));
        if (!before) return;
        const undone = isRedoable ? [takeSnapshot()] : [];
        restore(before);
        steps.replaceSteps(past.slice(0, past.indexOf(before)), [...undone, ...future]);
      };
    },
    /** Clears the undo steps: Undo can't go back beyond the document as it is now. */
    restart(): void {
      isStarted = true;
      steps.replaceSteps([], []);
    },
    /** Lets an edit that is still under way take Undo and Redo for itself, by giving true. Gives the function that ends this. */
    interceptSteps(intercept: () => boolean): () => void {
      interceptors.add(intercept);
      return () => void interceptors.delete(intercept);
    },
    completeBackground,
    getEntries,
    rewriteEntries,
  };
}
