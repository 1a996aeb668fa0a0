import { isSameValue } from '#contracts/base/is-same-value';
import type { CaptureManifest, ShapeKind } from '#contracts/project/capture-manifest';
import { createStore } from '#page-services/store';
import { createUndoSteps } from '#shared/history/undo-steps.ts';
import { type CaptureEdit, type CaptureLayerRef, findLayers, listLayers, refOf } from './layers';

export type CaptureTool = ShapeKind | 'pointer' | 'text' | 'image' | 'annotation' | 'blur' | 'ocr';
export type CaptureCategory = 'background' | 'layout' | 'presets';

const CAPTURE_HISTORY_LIMIT = 50;
const HISTORY_GROUP_COMMIT_MS = 350;

/** What Undo and Redo bring back. */
interface CaptureHistoryEntry {
  data: CaptureManifest;
  /** In the order in which they were selected. */
  selectedLayers: readonly CaptureLayerRef[];
}

interface CaptureEditorState extends CaptureHistoryEntry {
  activeTool: CaptureTool;
  activeCategory: CaptureCategory;
  /** Oldest first. */
  historyPast: readonly CaptureHistoryEntry[];
  /** The next redo first. */
  historyFuture: readonly CaptureHistoryEntry[];
}

/** An edit selects the layers that it adds, and deselects those that it removes. */
function selectAfter(edited: CaptureManifest, { data, selectedLayers }: CaptureHistoryEntry) {
  const knownIds = new Set(listLayers(data).map((layer) => layer.data.id));
  const added = listLayers(edited).filter((layer) => !knownIds.has(layer.data.id));
  if (added.length > 0) return added.map(refOf);
  const kept = findLayers(edited, selectedLayers);
  return kept.length === selectedLayers.length ? selectedLayers : kept.map(refOf);
}

export type CaptureStore = ReturnType<typeof createCaptureStore>;

/** The document with its selection, its tool and its undo steps. */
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

  /** What Undo brings back may be from before the picture moved. One document always gives the same one. */
  function locatePicture(document: CaptureManifest): CaptureManifest {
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
    restore: ({ data, selectedLayers }) => update({ data: locatePicture(data), selectedLayers }),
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
     * An edit is an undo step of its own, unless it goes on with the group of the edit before it. Null is for what the
     * editor fills in by itself, which belongs to the step before it. One that sets what is there already is none. Tells
     * whether the document changed.
     */
    edit(change: CaptureEdit, group: string | symbol | null = Symbol()): boolean {
      const data = change(getDocument());
      if (isSameValue(data, getDocument())) return false;
      if (group !== null) addEdit(group);
      update({ data, selectedLayers: selectAfter(data, getState()) });
      return true;
    },

    /** Gives a function that takes back every edit made since, without an undo step. Redo may be left with them. */
    markEdits() {
      const { data, historyPast, historyFuture } = getState();
      return (isRedoable = false) => {
        if (isRedoable) endStep();
        const { data: edited, selectedLayers, historyFuture: undone } = getState();
        const kept = locatePicture(data);
        const isRedone = isRedoable && edited !== kept;
        replaceSteps(historyPast, isRedone ? [{ data: edited, selectedLayers }, ...undone] : historyFuture);
        update({ data: kept });
      };
    },

    /** Goes on with the picture's copy in another project. Gives what a document from before it is from now on. */
    movePicture(newPath: string) {
      pngPath = newPath;
      update({ data: locatePicture(getDocument()) });
      return locatePicture;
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
