import type { BackgroundSettings } from '#contracts/project/background-settings';
import { createUndoSteps } from '#shared/history/undo-steps.ts';
import { getActions } from '../../actions/editor-actions';
import { type EditorHistorySnapshot, HISTORY_PIECES, haveSamePieces, pickPieces } from '../../document/document-pieces';
import type { Editor } from '../../editor/editor';

export const HISTORY_DELAY_MS = 300;

export type EditHistory = ReturnType<typeof createEditHistory>;

/** Creates the undo history of an editor. Nothing is recorded until `restart` is called for a loaded document. */
export function createEditHistory(editor: Editor, onStepsChanged?: () => void) {
  let isStarted = false;
  let isRestoring = false;
  const interceptors = new Set<() => boolean>();

  const takeSnapshot = () => pickPieces(editor.getDocument(), HISTORY_PIECES);
  /** State at the end of the last undo step. Changes that make no step of their own become part of the next one. */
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
  /** Returns all states that the editor may restore. */
  function getEntries(): readonly EditorHistorySnapshot[] {
    const { past, future } = steps.getSteps();
    const dragStart = editor.getDragStart();
    // Removes a duplicate with the set: while an undo step is open, `past` ends with `recorded`.
    return [...new Set([...past, recorded, ...future, ...(dragStart ? [dragStart] : [])])];
  }
  /** Whether Undo and Redo are blocked, for example because a drag is unfinished. */
  const areStepsBlocked = () => editor.getDragStart() !== null || [...interceptors].some((intercept) => intercept());

  /** Changes the undo steps in place, because `markEdits` compares them by identity. */
  function rewriteEntries(rewrite: (entry: EditorHistorySnapshot) => EditorHistorySnapshot): void {
    for (const entry of getEntries()) Object.assign(entry, rewrite(entry));
  }

  /**
   * Replaces a placeholder background in all undo steps by the background that was loaded for it. Otherwise Undo would
   * bring the placeholder back.
   */
  function completeBackground(placeholder: BackgroundSettings, background: BackgroundSettings): void {
    rewriteEntries((entry) =>
      entry.settings.background === placeholder ? { ...entry, settings: { ...entry.settings, background } } : entry,
    );
  }

  editor.onEdit(({ previous, next, history }) => {
    const [before, after] = [previous.settings.background, next.settings.background];
    if (history === 'none' && before !== after && !isRestoring) completeBackground(before, after);
    if (history === 'none' && previous.activePresetId !== next.activePresetId && !isRestoring) {
      // Adds no undo step for registering or deleting a preset. The next Undo must not restore the earlier preset.
      steps.endStep();
      recorded = { ...recorded, activePresetId: next.activePresetId };
    }
    if (history === 'none' || !isStarted || HISTORY_PIECES.every((key) => previous[key] === next[key])) return;
    steps.addEdit('edit', recorded);
    // An "immediate" step ends after the current command, which may make several edits.
    if (history === 'immediate') setTimeout(steps.endStep);
    if (history === 'separate') steps.endStep();
  });
  // Ends the open undo step before a drag, or else the step would include a part of the drag.
  editor.onDrag(steps.endStep);

  /**
   * Returns the undo steps before and after the current state. They identify the place of a pending trim, which isn't a
   * step yet.
   */
  const getAdjacentSteps = () => ({ before: steps.getSteps().past.at(-1), after: steps.getSteps().future[0] });
  let trim = { pending: editor.getView().pendingSegmentTrim, ...getAdjacentSteps() };
  editor.subscribe(() => {
    const pending = editor.getView().pendingSegmentTrim;
    if (pending !== trim.pending) trim = { pending, ...getAdjacentSteps() };
  });
  /** Whether Redo would restore a step that was undone before the pending trim was made. */
  const isRedoBlockedByTrim = () => trim.pending !== null && trim.after === getAdjacentSteps().after;
  /**
   * Whether a voiceover is being recorded. Undo would then remove the previous voiceover, which Redo couldn't restore.
   */
  const isVoiceoverRunning = () => editor.getView().voiceover.phase !== 'idle';

  return {
    canUndo: () => !isVoiceoverRunning() && (editor.getView().canUndo || trim.pending !== null),
    canRedo: () => !isVoiceoverRunning() && editor.getView().canRedo && !isRedoBlockedByTrim(),
    undo(): void {
      if (isVoiceoverRunning() || areStepsBlocked()) return;
      steps.endStep();
      if (trim.pending && trim.before === getAdjacentSteps().before) getActions(editor).segments.discardPendingTrim();
      else steps.undo();
    },
    redo: () => isVoiceoverRunning() || areStepsBlocked() || isRedoBlockedByTrim() || steps.redo(),
    /** Whether the current edit event comes from Undo, Redo or `markEdits`. */
    isRestoring: () => isRestoring,
    /** Ends the open undo step, so that the next edit starts a new one. */
    recordPendingStep: steps.endStep,
    /**
     * Returns a function that reverts all edits made after this call, without an undo step. If `isRedoable` is true,
     * Redo can restore them.
     */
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
    /** Clears the history. Undo then can't go back beyond the current document. */
    restart(): void {
      isStarted = true;
      steps.replaceSteps([], []);
    },
    /**
     * Registers a function that Undo and Redo call first. They do nothing if it returns true. Returns a function that
     * removes it.
     */
    interceptUndoAndRedo(intercept: () => boolean): () => void {
      interceptors.add(intercept);
      return () => void interceptors.delete(intercept);
    },
    completeBackground,
    getEntries,
    rewriteEntries,
  };
}
