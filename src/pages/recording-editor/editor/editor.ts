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
 * When an edit becomes an undo step: once the edits have stopped for a moment, at the end of the command that makes it,
 * before that command's next edit, or not by itself.
 */
export type HistoryMode = 'debounced' | 'immediate' | 'separate' | 'none';

export type EndDrag = (isKept: boolean) => void;

interface EditEvent {
  previous: RecordingProjectState;
  next: RecordingProjectState;
  history: HistoryMode;
}

/** The one handle on the editor's state. It and its functions stay the same for as long as the page lives. */
export interface Editor {
  getState(): EditorState;
  getDocument(): RecordingProjectState;
  getSelection(): EditorSelectionState;
  getView(): EditorViewState;
  getTimeMaps(): TimeMaps;
  /** Hears every change of the document, the selection or the view. Gives the function that ends this. */
  subscribe(listener: () => void): () => void;
  /**
   * Applies an edit and the consistency step at once. Tells whether the document changed. With `isFromDragStart`, the edit
   * replaces all that the drag under way has done so far.
   */
  edit(change: Edit, options?: { history?: HistoryMode; isFromDragStart?: boolean }): boolean;
  /**
   * Begins a drag, which may edit as it moves. The function that this gives ends it: what it has changed becomes one undo
   * step, or is taken back and leaves none.
   */
  beginDrag(): EndDrag;
  /** Keeps what the drag under way has done so far. Its own end then does nothing. */
  finishDrag(): void;
  /** What the drag under way would put back; null without one. A save changes it in place, like the undo steps. */
  getDragStart(): EditorHistorySnapshot | null;
  /** Hears each drag before it begins. */
  onDrag(listener: () => void): () => void;
  /**
   * Brings into the document what the user has done but the document lacks: text in a field that is not left yet, words
   * that still dissolve, and the trim that waits in the inspector. Needed before whatever reads the document for good, and
   * before commands that move or replace clips. Selecting something else applies a trim by itself.
   */
  finishPendingWork(): void;
  /** Registers a function that `finishPendingWork` also calls. The transcript's one applies a cut that is still animated. */
  registerPendingWork(finish: () => void): void;
  /** What a document becomes with that trim, which goes on waiting. */
  addPendingTrim(document: RecordingProjectState): RecordingProjectState;
  /** Puts back a document that the editor has held before, exactly as it was. Makes no undo step. */
  restoreDocument(document: RecordingProjectState): void;
  /** Hears every change of the document, before the subscribers do. */
  onEdit(listener: (event: EditEvent) => void): () => void;
  setView(patch: Partial<EditorViewState>): void;
  selection: SelectionActions;
  /** The playhead. It changes 30 times a second, so it has its own subscribers. */
  store: MainEditorPlaybackController;
}

function listen<Listener>(listeners: Set<Listener>, listener: Listener): () => void {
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

  function tellOfEdit(previous: RecordingProjectState, history: HistoryMode): void {
    const event = { previous, next: state.document, history };
    for (const listener of editListeners) listener(event);
  }

  function commit(patch: Partial<EditorState>, history: HistoryMode = 'none'): void {
    const before = state;
    const changed = merge(before, patch);
    if (changed === before) return;
    state = reconcile(changed);
    if (state.document !== before.document) tellOfEdit(before.document, history);
    for (const subscriber of subscribers) subscriber();
  }

  const edit: Editor['edit'] = (change, { history = 'debounced', isFromDragStart = false } = {}) => {
    // The consistency step compares with the document that the edit was made from.
    const previous = isFromDragStart && drag ? merge(state.document, drag.start) : state.document;
    const next = change(previous);
    if (next === state.document) return false;
    // A command that comes in the middle of a drag, such as an import that ends, is no part of it.
    if (history === 'immediate' || history === 'separate') drag?.end(true);
    commit({ document: keepConsistent(previous, next) }, drag ? 'none' : history);
    return true;
  };

  const setView = (patch: Partial<EditorViewState>) => commit({ view: merge(state.view, patch) });

  const trimAsPending: Edit = (document) => {
    const trim = state.view.pendingSegmentTrim;
    if (!trim) return document;
    const baseline = { startTime: trim.baselineStartTime, endTime: trim.baselineEndTime };
    const draft = { startTime: trim.draftStartTime, endTime: trim.draftEndTime };
    return trimSegment(widenTrimBaseline(document, trim.segmentId, baseline), trim.segmentId, draft);
  };

  function applyPendingTrim(): void {
    if (!state.view.pendingSegmentTrim) return;
    edit(trimAsPending, { history: 'separate' });
    setView({ pendingSegmentTrim: null, allowedTrimRange: null });
  }

  return {
    getState: () => state,
    getDocument: () => state.document,
    getSelection: () => state.selection,
    getView: () => state.view,
    getTimeMaps: () => getTimeMaps(state.document),
    subscribe: (listener) => listen(subscribers, listener),
    onEdit: (listener) => listen(editListeners, listener),
    edit,
    finishPendingWork() {
      takeOverTyping();
      for (const finish of pendingWork) finish();
      applyPendingTrim();
    },
    registerPendingWork: (finish) => void pendingWork.push(finish),
    addPendingTrim: (document) => keepConsistent(document, trimAsPending(document)),
    finishDrag: () => drag?.end(true),
    beginDrag() {
      drag?.end(true);
      for (const listener of dragListeners) listener();
      const before = state.document;
      // Only the pieces of the history are put back. What was measured meanwhile, such as the size of a video, stays.
      const start = pickPieces(before, HISTORY_PIECES);
      const end: EndDrag = (isKept) => {
        if (drag?.end !== end) return;
        drag = null;
        if (isKept && state.document !== before) tellOfEdit(before, 'debounced');
        if (!isKept) commit({ document: merge(state.document, start) });
      };
      drag = { start, end };
      return end;
    },
    getDragStart: () => drag?.start ?? null,
    onDrag: (listener) => listen(dragListeners, listener),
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
