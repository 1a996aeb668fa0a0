import { isSameValue } from '#contracts/base/is-same-value';
import type { CaptureManifest, ShapeKind } from '#contracts/project/capture-manifest';
import { createStore } from '#page-services/store';
import { createUndoSteps } from '#shared/history/undo-steps.ts';
import { type CaptureEdit, type CaptureLayerRef, findLayers, listLayers, refOf } from './layers';

export type CaptureTool = ShapeKind | 'pointer' | 'text' | 'image' | 'annotation' | 'blur' | 'ocr';
export type CaptureCategory = 'background' | 'layout' | 'presets';

const CAPTURE_HISTORY_LIMIT = 50;
const HISTORY_GROUP_COMMIT_MS = 350;

/** State that undo and redo restore. */
interface CaptureHistoryEntry {
  data: CaptureManifest;
  /** Selected layers, in the order in which they were selected. */
  selectedLayers: readonly CaptureLayerRef[];
}

interface CaptureEditorState extends CaptureHistoryEntry {
  activeTool: CaptureTool;
  activeCategory: CaptureCategory;
  /** Undo steps, oldest first. */
  historyPast: readonly CaptureHistoryEntry[];
  /** Redo steps, next one first. */
  historyFuture: readonly CaptureHistoryEntry[];
}

/** Returns the selection after an edit. Added layers become selected, and removed ones are dropped. */
function selectAfter(edited: CaptureManifest, { data, selectedLayers }: CaptureHistoryEntry) {
  const knownIds = new Set(listLayers(data).map((layer) => layer.data.id));
  const added = listLayers(edited).filter((layer) => !knownIds.has(layer.data.id));
  if (added.length > 0) return added.map(refOf);
  const kept = findLayers(edited, selectedLayers);
  return kept.length === selectedLayers.length ? selectedLayers : kept.map(refOf);
}

export type CaptureStore = ReturnType<typeof createCaptureStore>;

/** Creates the store of the document with its selection, active tool and undo steps. */
export function createCaptureStore(firstDocument: CaptureManifest) {
  const { getState, subscribe, update } = createStore<CaptureEditorState>({
    data: firstDocument,
    selectedLayers: [],
    activeTool: 'pointer',
    activeCategory: 'background',
    historyPast: [],
    historyFuture: [],
  });
  const getDocument = () => getState().data;
  let { pngPath } = firstDocument;
  const movedDocuments = new WeakMap<CaptureManifest, CaptureManifest>();

  /** Updates the picture's path in an older document, which undo may restore. Repeated calls return the same object. */
  function updatePicturePath(document: CaptureManifest): CaptureManifest {
    if (document.pngPath === pngPath) return document;
    const known = movedDocuments.get(document);
    const moved = known?.pngPath === pngPath ? known : { ...document, pngPath };
    movedDocuments.set(document, moved);
    return moved;
  }

  const { endStep, addEdit, replaceSteps, undo, redo } = createUndoSteps<CaptureHistoryEntry>({
    limit: CAPTURE_HISTORY_LIMIT,
    pauseMs: HISTORY_GROUP_COMMIT_MS,
    read: () => ({ data: getDocument(), selectedLayers: getState().selectedLayers }),
    isSame: (one, other) => isSameValue(one.data, other.data),
    restore: ({ data, selectedLayers }) => update({ data: updatePicturePath(data), selectedLayers }),
    onChange: (historyPast, historyFuture) => update({ historyPast, historyFuture }),
  });

  function show(changes: Partial<CaptureEditorState>): void {
    endStep();
    update(changes);
  }

  return {
    getState,
    subscribe,
    getDocument,
    endStep,
    undo,
    redo,

    /**
     * Applies an edit and returns whether the document has changed. Successive edits with the same group join one undo
     * step. Null is for automatic changes, which join the step before them.
     */
    edit(change: CaptureEdit, group: string | symbol | null = Symbol()): boolean {
      const data = change(getDocument());
      if (isSameValue(data, getDocument())) return false;
      if (group !== null) addEdit(group);
      update({ data, selectedLayers: selectAfter(data, getState()) });
      return true;
    },

    /** Returns a function that reverts all later edits without an undo step. With `isRedoable`, redo restores them. */
    markEdits() {
      const { data, historyPast, historyFuture } = getState();
      return (isRedoable = false) => {
        if (isRedoable) endStep();
        const { data: edited, selectedLayers, historyFuture: undone } = getState();
        const kept = updatePicturePath(data);
        const isRedone = isRedoable && edited !== kept;
        replaceSteps(historyPast, isRedone ? [{ data: edited, selectedLayers }, ...undone] : historyFuture);
        update({ data: kept });
      };
    },

    /**
     * Changes the screenshot's path after its file was copied to another project. Returns a function that changes the
     * path in older documents.
     */
    movePicture(newPath: string) {
      pngPath = newPath;
      update({ data: updatePicturePath(getDocument()) });
      return updatePicturePath;
    },

    /** Replaces the document and clears the undo steps. */
    restart(data: CaptureManifest): void {
      replaceSteps([], []);
      update({ data, selectedLayers: [] });
    },

    selectLayers: (selectedLayers: readonly CaptureLayerRef[]) => show({ selectedLayers }),
    setActiveTool: (activeTool: CaptureTool) => show({ activeTool }),
    setActiveCategory: (activeCategory: CaptureCategory) => show({ activeCategory }),
  };
}
