import type { TimeMaps } from '#render-model/timeline/time-maps';
import { takeOverTyping } from '#ui-kit/leave-field.ts';
import { getTimeMaps } from '../document/derived';
import { type EditorHistorySnapshot, HISTORY_PIECES, pickPieces } from '../document/document-pieces';
import { keepConsistent } from '../document/keep-consistent';
import { merge } from '../document/pieces';
import { createRecordingProject, type Edit, type RecordingProjectState } from '../document/recording-project';
import { trimSegment, widenTrimBaseline } from '../document/segment-edits';
import { createPlaybackStore, type MainEditorPlaybackController } from '../preview/playback-store';
import { type EditorState, reconcile } from './editor-state';
import {
  createSelectionActions,
  type EditorSelectionState,
  editorSelectionReducer,
  INITIAL_EDITOR_SELECTION,
  type SelectionActions,
} from './selection';
import { type EditorViewState, INITIAL_VIEW_STATE } from './view-state';

/**
 * When an edit becomes an undo step: "debounced" after a short pause, "immediate" at the end of the current command,
 * "separate" before that command's next edit, "none" never by itself.
 */
export type HistoryMode = 'debounced' | 'immediate' | 'separate' | 'none';

export type EndDrag = (isKept: boolean) => void;

interface EditEvent {
  previous: RecordingProjectState;
  next: RecordingProjectState;
  history: HistoryMode;
}

/** Access to the editor's state. The object and its functions stay the same for as long as the page exists. */
export interface Editor {
  getState(): EditorState;
  getDocument(): RecordingProjectState;
  getSelection(): EditorSelectionState;
  getView(): EditorViewState;
  getTimeMaps(): TimeMaps;
  /** Adds a listener for changes of the document, the selection or the view. Returns a function that removes it. */
  subscribe(listener: () => void): () => void;
  /**
   * Applies an edit to the document, and updates all that depends on the changed parts. Returns whether the document
   * changed. With `isFromDragStart`, the edit replaces all earlier edits of the current drag.
   */
  edit(change: Edit, options?: { history?: HistoryMode; isFromDragStart?: boolean }): boolean;
  /**
   * Starts a drag, which may edit the document while it moves. The returned function ends the drag: all its changes
   * become one undo step, or are reverted.
   */
  beginDrag(): EndDrag;
  /** Ends the current drag and keeps its changes. The function that `beginDrag` has returned then does nothing. */
  finishDrag(): void;
  /** Returns the state that cancelling the current drag would restore, or null. */
  getDragStart(): EditorHistorySnapshot | null;
  /** Adds a listener that is called before each drag starts. */
  onDrag(listener: () => void): () => void;
  /**
   * Adds to the document what it still lacks: text in a focused field, an animated transcript cut, and the pending trim
   * of the inspector. Must be called before saves and exports, and before commands that move or replace clips.
   */
  finishPendingWork(): void;
  /** Registers a function that `finishPendingWork` also calls, such as one that applies an animated transcript cut. */
  registerPendingWork(finish: () => void): void;
  /** Returns the document with the pending trim applied. The trim itself stays pending. */
  addPendingTrim(document: RecordingProjectState): RecordingProjectState;
  /** Restores an earlier document exactly as it was. Adds no undo step. */
  restoreDocument(document: RecordingProjectState): void;
  /** Adds a listener for document changes, which is called before the listeners of `subscribe`. */
  onEdit(listener: (event: EditEvent) => void): () => void;
  setView(patch: Partial<EditorViewState>): void;
  selection: SelectionActions;
  /** Playback state. The playhead moves 30 times a second, so the store has subscribers of its own. */
  store: MainEditorPlaybackController;
}

function addListener<Listener>(listeners: Set<Listener>, listener: Listener): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export function createEditor(document = createRecordingProject()): Editor {
  let state: EditorState = { document, selection: INITIAL_EDITOR_SELECTION, view: INITIAL_VIEW_STATE };
  const subscribers = new Set<() => void>();
  const editListeners = new Set<(event: EditEvent) => void>();
  const dragListeners = new Set<() => void>();
  const pendingWork: (() => void)[] = [];
  let drag: { start: EditorHistorySnapshot; end: EndDrag } | null = null;

  function notifyEditListeners(previous: RecordingProjectState, history: HistoryMode): void {
    const event = { previous, next: state.document, history };
    for (const listener of editListeners) listener(event);
  }

  function commit(patch: Partial<EditorState>, history: HistoryMode = 'none'): void {
    const before = state;
    const changed = merge(before, patch);
    if (changed === before) return;
    state = reconcile(changed);
    if (state.document !== before.document) notifyEditListeners(before.document, history);
    for (const subscriber of subscribers) subscriber();
  }

  const edit: Editor['edit'] = (change, { history = 'debounced', isFromDragStart = false } = {}) => {
    // Document that the edit is applied to. With `isFromDragStart`, this is the document from the start of the drag.
    const previous = isFromDragStart && drag ? merge(state.document, drag.start) : state.document;
    const next = change(previous);
    if (next === state.document) return false;
    // Ends a running drag before a command with an undo step of its own, such as an import that finishes during the
    // drag.
    if (history === 'immediate' || history === 'separate') drag?.end(true);
    commit({ document: keepConsistent(previous, next) }, drag ? 'none' : history);
    return true;
  };

  const setView = (patch: Partial<EditorViewState>) => commit({ view: merge(state.view, patch) });

  const withPendingTrim: Edit = (document) => {
    const trim = state.view.pendingSegmentTrim;
    if (!trim) return document;
    const baseline = { startTime: trim.baselineStartTime, endTime: trim.baselineEndTime };
    const draft = { startTime: trim.draftStartTime, endTime: trim.draftEndTime };
    return trimSegment(widenTrimBaseline(document, trim.segmentId, baseline), trim.segmentId, draft);
  };

  function applyPendingTrim(): void {
    if (!state.view.pendingSegmentTrim) return;
    edit(withPendingTrim, { history: 'separate' });
    setView({ pendingSegmentTrim: null, allowedTrimRange: null });
  }

  return {
    getState: () => state,
    getDocument: () => state.document,
    getSelection: () => state.selection,
    getView: () => state.view,
    getTimeMaps: () => getTimeMaps(state.document),
    subscribe: (listener) => addListener(subscribers, listener),
    onEdit: (listener) => addListener(editListeners, listener),
    edit,
    finishPendingWork() {
      takeOverTyping();
      for (const finish of pendingWork) finish();
      applyPendingTrim();
    },
    registerPendingWork: (finish) => void pendingWork.push(finish),
    addPendingTrim: (document) => keepConsistent(document, withPendingTrim(document)),
    finishDrag: () => drag?.end(true),
    beginDrag() {
      drag?.end(true);
      for (const listener of dragListeners) listener();
      const before = state.document;
      // State that a cancelled drag restores, which is only what undo steps contain. Values measured during the drag,
      // such as a video's size, are kept.
      const start = pickPieces(before, HISTORY_PIECES);
      const end: EndDrag = (isKept) => {
        if (drag?.end !== end) return;
        drag = null;
        if (isKept && state.document !== before) notifyEditListeners(before, 'debounced');
        if (!isKept) commit({ document: merge(state.document, start) });
      };
      drag = { start, end };
      return end;
    },
    getDragStart: () => drag?.start ?? null,
    onDrag: (listener) => addListener(dragListeners, listener),
    restoreDocument: (document) => commit({ document }),
    setView,
    selection: createSelectionActions((action) => {
      const getNext = () => editorSelectionReducer(state.selection, action);
      if (getNext().selectedSegmentId !== state.view.pendingSegmentTrim?.segmentId) applyPendingTrim();
      commit({ selection: merge(state.selection, getNext()) });
    }),
    store: createPlaybackStore(),
  };
}
