/*
 * Computes the next state of the capture editor from an action, with undo and redo kept as
 * snapshots of the document and the selection. Document edits fall through to `recordEdit`, which
 * applies them with `editDocument` and pushes the state before the edit onto the past. The other
 * actions change the selection, the tool or the history itself, or adjust the document without a
 * step. Edits that share a history key join one step until something closes the group. An
 * unchanged document must come back as the same object, since that is how an edit without effect
 * is recognised.
 */
import type { CropRegion, Rectangle, Size } from '#contracts/base/geometry';
import type { CaptureExportSettings, CaptureManifest, ShapeKind } from '#contracts/project/capture-manifest';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { CAPTURE_SWATCH_COLORS } from './capture-defaults';
import { flattenCaptureManifest } from './flatten';
import { changeSettings, cropScreenshot, takeBalancedCrop } from './framing';
import {
  appendLayers,
  applyGlobalColorToAll,
  deleteLayers,
  hydrateOverlayRenderScale,
  updateLayers,
} from './layer-edits';
import {
  type CaptureLayerRef,
  type CaptureLayerSnapshot,
  type CaptureLayerUpdate,
  containsLayerRef,
  refOf,
  sameLayerRef,
} from './layers';

const CAPTURE_HISTORY_LIMIT = 50;

export type CaptureTool = ShapeKind | 'pointer' | 'text' | 'image' | 'annotation' | 'blur' | 'ocr';
export type CaptureCategory = 'background' | 'layout' | 'presets';

export interface CaptureHistoryEntry {
  data: CaptureManifest;
  /** In the order in which they were selected. */
  selectedLayers: readonly CaptureLayerRef[];
}

export interface CaptureEditorState extends CaptureHistoryEntry {
  activeTool: CaptureTool;
  activeCategory: CaptureCategory;
  /** Edits that carry this key join the last undo step. */
  activeHistoryKey: string | null;
  /** Oldest first. */
  historyPast: readonly CaptureHistoryEntry[];
  /** The next redo first. */
  historyFuture: readonly CaptureHistoryEntry[];
}

/** An action that makes an undo step. */
export type CaptureEdit = { historyKey?: string } & (
  | { type: 'updateSettings'; partial: Partial<ProjectSettings> }
  | { type: 'applyPreset'; settings: ProjectSettings; globalColor: string }
  | { type: 'addLayers'; layers: readonly CaptureLayerSnapshot[] }
  | { type: 'updateLayers'; updates: readonly CaptureLayerUpdate[] }
  | { type: 'deleteLayers'; layers: readonly CaptureLayerRef[] }
  | { type: 'updateExportSettings'; partial: Partial<CaptureExportSettings> }
  | { type: 'setGlobalColor'; color: string }
  | { type: 'addSavedColor'; color: string }
  | { type: 'removeSavedColor'; index: number }
  | { type: 'applyGlobalColorToAll' }
  | { type: 'setCropRegion'; cropRegion: CropRegion | null }
  | { type: 'setCanvasCropRegion'; canvasCropRegion: CropRegion | null }
);

export type CaptureEditorAction =
  | CaptureEdit
  | { type: 'undo' }
  | { type: 'redo' }
  | { type: 'commitHistoryGroup' }
  | { type: 'flatten'; pngDimensions: Size }
  | { type: 'hydrateOverlayRenderScale'; renderScale: number }
  | { type: 'completeSettings'; partial: Partial<ProjectSettings>; globalColor?: string | undefined }
  | { type: 'takeBalancedCrop'; crop: Rectangle }
  | { type: 'selectLayers'; layers: readonly CaptureLayerRef[] }
  | { type: 'toggleLayer'; layer: CaptureLayerRef }
  | { type: 'setActiveTool'; tool: CaptureTool }
  | { type: 'setActiveCategory'; category: CaptureCategory };

export const createCaptureEditorState = (data: CaptureManifest): CaptureEditorState => ({
  data,
  selectedLayers: [],
  activeTool: 'pointer',
  activeCategory: 'background',
  activeHistoryKey: null,
  historyPast: [],
  historyFuture: [],
});

function addSavedColor(data: CaptureManifest, color: string): CaptureManifest {
  const known = [...CAPTURE_SWATCH_COLORS, ...data.savedColors];
  // Ignores case, so `#ff0000` is already known through the swatch `#FF0000`. Returning `data`
  // itself then keeps `recordEdit` from adding a step.
  const isKnown = known.some((other) => other.toUpperCase() === color.toUpperCase());
  return isKnown ? data : { ...data, savedColors: [...data.savedColors, color] };
}

function editDocument(data: CaptureManifest, edit: CaptureEdit): CaptureManifest {
  switch (edit.type) {
    case 'updateSettings':
      // Merges one level deep: a partial with `video` replaces all of `video` and leaves
      // `background` alone.
      return changeSettings(data, { ...data.settings, ...edit.partial });
    case 'applyPreset':
      return changeSettings({ ...data, globalColor: edit.globalColor }, edit.settings);
    case 'addLayers':
      return appendLayers(data, edit.layers);
    case 'updateLayers':
      return updateLayers(data, edit.updates);
    case 'deleteLayers':
      return deleteLayers(data, edit.layers);
    case 'updateExportSettings':
      return { ...data, exportSettings: { ...data.exportSettings, ...edit.partial } };
    case 'setGlobalColor':
      return { ...data, globalColor: edit.color };
    case 'addSavedColor':
      return addSavedColor(data, edit.color);
    case 'removeSavedColor':
      return { ...data, savedColors: data.savedColors.filter((_, index) => index !== edit.index) };
    case 'applyGlobalColorToAll':
      return applyGlobalColorToAll(data);
    case 'setCropRegion':
      return cropScreenshot(data, edit.cropRegion);
    case 'setCanvasCropRegion':
      return { ...data, canvasCropRegion: edit.canvasCropRegion };
  }
}

/**
 * New layers become the selection, deleted ones leave it, and other edits keep it. Without the
 * filter, the selection would point to layers that are gone.
 */
function selectAfter(edit: CaptureEdit, selection: readonly CaptureLayerRef[]): readonly CaptureLayerRef[] {
  if (edit.type === 'addLayers') return edit.layers.map(refOf);
  if (edit.type === 'deleteLayers') return selection.filter((ref) => !containsLayerRef(edit.layers, ref));
  return selection;
}

const snapshotCaptureHistory = ({ data, selectedLayers }: CaptureEditorState): CaptureHistoryEntry => ({
  data,
  selectedLayers,
});

/**
 * Saves the state as it is before the change. With 50 entries in the past, the new one makes 51
 * and `slice` drops the oldest.
 */
const pushHistory = (state: CaptureEditorState) =>
  [...state.historyPast, snapshotCaptureHistory(state)].slice(-CAPTURE_HISTORY_LIMIT);

function recordEdit(state: CaptureEditorState, edit: CaptureEdit): CaptureEditorState {
  const data = editDocument(state.data, edit);
  if (data === state.data) return state;
  const edited = { ...state, data, selectedLayers: selectAfter(edit, state.selectedLayers) };
  // Joins the open step, as the past already holds the state before the group. An edit without a
  // key has `undefined` here, which never equals the `null` of a closed group, so it gets its own
  // step. The redo list needs no clearing: the edit that opened the group emptied it, and undo and
  // redo both close the group.
  if (edit.historyKey === state.activeHistoryKey) return edited;
  return { ...edited, historyPast: pushHistory(state), historyFuture: [], activeHistoryKey: edit.historyKey ?? null };
}

/**
 * Keeps the order of selection. Toggling `a` in `[a, b]` gives `[b]`, and toggling it again gives
 * `[b, a]`.
 */
function toggleLayer(selection: readonly CaptureLayerRef[], layer: CaptureLayerRef): CaptureLayerRef[] {
  const others = selection.filter((ref) => !sameLayerRef(ref, layer));
  return others.length < selection.length ? others : [...selection, layer];
}

export function captureEditorReducer(state: CaptureEditorState, action: CaptureEditorAction): CaptureEditorState {
  // After this, an edit with the same key as before starts a new step instead of joining the old
  // one.
  const closeGroup = (change: Partial<CaptureEditorState>) => ({ ...state, ...change, activeHistoryKey: null });
  switch (action.type) {
    case 'undo': {
      const entry = state.historyPast.at(-1);
      if (!entry) return state;
      const historyFuture = [snapshotCaptureHistory(state), ...state.historyFuture];
      // The entry brings back the document and the selection, while the active tool and category
      // stay as they are.
      return closeGroup({ ...entry, historyPast: state.historyPast.slice(0, -1), historyFuture });
    }
    case 'redo': {
      const [entry, ...historyFuture] = state.historyFuture;
      // Goes through `pushHistory`, so that a redo keeps to the limit and can itself be undone.
      return entry ? closeGroup({ ...entry, historyPast: pushHistory(state), historyFuture }) : state;
    }
    case 'commitHistoryGroup':
      return state.activeHistoryKey === null ? state : closeGroup({});
    case 'flatten': {
      const data = flattenCaptureManifest(state.data, action.pngDimensions);
      // Both lists are emptied because their documents belong to the picture before it was
      // flattened. Undo then finds no entry.
      return closeGroup({ data, selectedLayers: [], historyPast: [], historyFuture: [] });
    }
    case 'hydrateOverlayRenderScale': {
      const data = hydrateOverlayRenderScale(state.data, action.renderScale);
      return data === state.data ? state : closeGroup({ data });
    }
    // What the editor fills in by itself is nothing to undo.
    case 'completeSettings': {
      const { partial, globalColor = state.data.globalColor } = action;
      const settings = { ...state.data.settings, ...partial };
      // Leaves the open group and both lists as they are, so a later undo goes back to the state
      // before the last recorded step.
      return { ...state, data: changeSettings({ ...state.data, globalColor }, settings) };
    }
    // No step of its own: it belongs to the one that has turned balance on.
    case 'takeBalancedCrop': {
      const data = takeBalancedCrop(state.data, action.crop);
      return data === state.data ? state : closeGroup({ data });
    }
    case 'selectLayers':
      return closeGroup({ selectedLayers: action.layers });
    case 'toggleLayer':
      return closeGroup({ selectedLayers: toggleLayer(state.selectedLayers, action.layer) });
    case 'setActiveTool':
      return closeGroup({ activeTool: action.tool });
    case 'setActiveCategory':
      return closeGroup({ activeCategory: action.category });
    default:
      // The cases above leave just the `CaptureEdit` types, so a new action that is not an edit
      // fails type checking here until it gets its own case.
      return recordEdit(state, action);
  }
}
