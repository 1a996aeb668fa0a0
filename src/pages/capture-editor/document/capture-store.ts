import type { CaptureManifest, ShapeKind } from '#contracts/project/capture-manifest';
import { createStore } from '#page-services/store';
import { type CaptureEdit, type CaptureLayerRef, findLayers, listLayers, refOf } from './layers';

const HISTORY_LIMIT = 50;
/** Edits of one group that follow each other more closely, as those of a slider do, are one undo step. */
const GROUP_PAUSE_MS = 350;

export type CaptureTool = ShapeKind | 'pointer' | 'text' | 'image' | 'annotation' | 'blur' | 'ocr';
export type CaptureCategory = 'background' | 'layout' | 'presets';

/** What Undo and Redo bring back. */
interface CaptureHistoryEntry {
  data: CaptureManifest;
  /** In the order in which they were selected. */
  selectedLayers: readonly CaptureLayerRef[];
}

export interface CaptureEditorState extends CaptureHistoryEntry {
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
  const kept = added.length > 0 ? added : findLayers(edited, selectedLayers);
  return added.length === 0 && kept.length === selectedLayers.length ? selectedLayers : kept.map(refOf);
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
  let openGroup: string | undefined;
  let groupTimer: ReturnType<typeof setTimeout> | undefined;

  /** Ends the undo step that is under way, so that the next edit begins one of its own. */
  function endStep(): void {
    clearTimeout(groupTimer);
    openGroup = undefined;
  }

  function change(changes: Partial<CaptureEditorState>): void {
    endStep();
    update(changes);
  }

  function takeEntry(): CaptureHistoryEntry {
    const { data, selectedLayers } = getState();
    return { data, selectedLayers };
  }
  const growPast = () => [...getState().historyPast, takeEntry()].slice(-HISTORY_LIMIT);

  return {
    getState,
    subscribe,
    getDocument: () => getState().data,
    endStep,

    /** An edit is an undo step of its own, unless it goes on with the group of the edit before it. */
    edit(change: CaptureEdit, group?: string): void {
      const data = change(getState().data);
      if (data === getState().data) return;
      const isNewStep = group === undefined || group !== openGroup;
      endStep();
      openGroup = group;
      groupTimer = setTimeout(endStep, GROUP_PAUSE_MS);
      const selectedLayers = selectAfter(data, getState());
      update({ data, selectedLayers, ...(isNewStep && { historyPast: growPast(), historyFuture: [] }) });
    },

    /** For what the editor fills in by itself, which belongs to the step before it. Tells whether anything changed. */
    complete(change: CaptureEdit): boolean {
      const data = change(getState().data);
      const isChanged = data !== getState().data;
      update({ data });
      return isChanged;
    },

    undo(): void {
      const { historyPast, historyFuture } = getState();
      const entry = historyPast.at(-1);
      if (!entry) return;
      change({ ...entry, historyPast: historyPast.slice(0, -1), historyFuture: [takeEntry(), ...historyFuture] });
    },
    redo(): void {
      const [entry, ...historyFuture] = getState().historyFuture;
      if (entry) change({ ...entry, historyPast: growPast(), historyFuture });
    },
    /** The function that it gives takes back every edit since, and leaves no undo step. */
    markEdits() {
      const { data, historyPast, historyFuture } = getState();
      return () => change({ data, historyPast, historyFuture });
    },
    /** Goes on with a document that Undo can't go back beyond. */
    restart: (data: CaptureManifest) => change({ data, selectedLayers: [], historyPast: [], historyFuture: [] }),

    selectLayers: (selectedLayers: readonly CaptureLayerRef[]) => change({ selectedLayers }),
    setActiveTool: (activeTool: CaptureTool) => change({ activeTool }),
    setActiveCategory: (activeCategory: CaptureCategory) => change({ activeCategory }),
  };
}
