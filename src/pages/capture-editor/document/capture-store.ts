import type { CropRegion, Rectangle, Size } from '#contracts/base/geometry';
import type { AnnotationDocument } from '#contracts/capture/annotation-document';
import type { CaptureExportSettings, CaptureManifest, ShapeKind } from '#contracts/project/capture-manifest';
import type { ProjectSettings } from '#contracts/project/project-settings';
import {
  finishEditorPerformanceOperation,
  startEditorPerformanceOperation,
} from '#page-services/diagnostics/editor-performance';
import { createStore } from '#page-services/store';
import {
  type CaptureCategory,
  type CaptureEditorAction,
  type CaptureTool,
  captureEditorReducer,
  createCaptureEditorState,
} from './capture-editor-reducer';
import {
  type CaptureLayerRef,
  type CaptureLayerSnapshot,
  type CaptureLayerUpdate,
  createLayerId,
  LAYER_KINDS,
} from './layers';
import {
  createBlurLayer,
  createImageLayer,
  createShapeLayer,
  createTextLayer,
  type NewShapeExtras,
} from './new-layers';

const HISTORY_GROUP_COMMIT_MS = 350;

export type CaptureStore = ReturnType<typeof createCaptureStore>;

/** The document with its selection, tool and history, and a named operation for each action on them. */
export function createCaptureStore(firstDocument: CaptureManifest) {
  const { getState, setState, subscribe } = createStore(createCaptureEditorState(firstDocument));
  let groupTimer: ReturnType<typeof setTimeout> | undefined;

  function dispatch(action: CaptureEditorAction): void {
    if ('historyKey' in action) {
      clearTimeout(groupTimer);
      groupTimer = setTimeout(commitHistoryGroup, HISTORY_GROUP_COMMIT_MS);
    }
    setState(captureEditorReducer(getState(), action));
  }

  function commitHistoryGroup(): void {
    clearTimeout(groupTimer);
    dispatch({ type: 'commitHistoryGroup' });
  }

  function dispatchMeasured(kind: string, action: CaptureEditorAction, details?: Record<string, unknown>): void {
    const operationId = startEditorPerformanceOperation(kind, details);
    dispatch(action);
    finishEditorPerformanceOperation(operationId, kind, details);
  }

  const add = (layer: CaptureLayerSnapshot, layerType: string = layer.kind) =>
    dispatchMeasured('add', { type: 'addLayers', layers: [layer] }, { layerType });

  const getDocument = () => getState().data;

  return {
    getState,
    subscribe,
    getDocument,
    commitHistoryGroup,
    /** The function that it gives takes back every edit since, and leaves no undo step. */
    markEdits() {
      const { data, historyPast, historyFuture } = getState();
      return () => setState({ ...getState(), data, historyPast, historyFuture, activeHistoryKey: null });
    },
    undo: () => dispatch({ type: 'undo' }),
    redo: () => dispatch({ type: 'redo' }),
    flatten: (pngDimensions: Size) => dispatch({ type: 'flatten', pngDimensions }),

    updateSettings(partial: Partial<ProjectSettings>) {
      const action = { type: 'updateSettings', partial, historyKey: 'settings' } as const;
      if (partial.background) dispatchMeasured('background', action);
      else dispatch(action);
    },
    completeSettings: (partial: Partial<ProjectSettings>, globalColor?: string) =>
      dispatch({ type: 'completeSettings', partial, globalColor }),
    applyPreset: (settings: ProjectSettings, globalColor: string) =>
      dispatchMeasured('background', { type: 'applyPreset', settings, globalColor }),
    updateExportSettings: (partial: Partial<CaptureExportSettings>) =>
      dispatch({ type: 'updateExportSettings', partial, historyKey: 'exportSettings' }),

    addImageOverlay: (src: string, box: Rectangle, naturalSize?: Size) =>
      add({ kind: 'image', data: createImageLayer(src, box, naturalSize) }),
    addBlurOverlay: (box: Rectangle, renderScale?: number) =>
      add({ kind: 'blur', data: createBlurLayer(box, renderScale) }),
    addTextOverlay: () => add({ kind: 'text', data: createTextLayer(getDocument()) }),
    addShapeOverlay: (kind: ShapeKind, box: Rectangle, extras?: NewShapeExtras) =>
      add({ kind: 'shape', data: createShapeLayer(getDocument(), kind, box, extras) }, kind),
    addAnnotation(data: AnnotationDocument) {
      const layer = { id: createLayerId(LAYER_KINDS.annotation.idPrefix), data };
      dispatchMeasured('draw', { type: 'addLayers', layers: [{ kind: 'annotation', data: layer }] });
    },
    /** Adds copies with new ids, which become the selection. */
    insertLayers(snapshots: readonly CaptureLayerSnapshot[]) {
      const copy = ({ kind, data }: CaptureLayerSnapshot) =>
        ({ kind, data: { ...data, id: createLayerId(LAYER_KINDS[kind].idPrefix) } }) as CaptureLayerSnapshot;
      dispatch({ type: 'addLayers', layers: snapshots.map(copy) });
    },
    updateLayer: (update: CaptureLayerUpdate, historyKey = `${update.kind}:${update.id}`) =>
      dispatch({ type: 'updateLayers', updates: [update], historyKey }),
    updateLayers: (updates: readonly CaptureLayerUpdate[], historyKey: string) =>
      dispatch({ type: 'updateLayers', updates, historyKey }),
    deleteLayers: (layers: readonly CaptureLayerRef[]) => dispatch({ type: 'deleteLayers', layers }),
    hydrateOverlayRenderScale(renderScale: number) {
      if (renderScale > 0 && Number.isFinite(renderScale)) dispatch({ type: 'hydrateOverlayRenderScale', renderScale });
    },

    selectLayers: (layers: readonly CaptureLayerRef[]) => dispatch({ type: 'selectLayers', layers }),
    toggleLayerSelection: (layer: CaptureLayerRef) => dispatch({ type: 'toggleLayer', layer }),
    setActiveTool: (tool: CaptureTool) => dispatch({ type: 'setActiveTool', tool }),
    setActiveCategory: (category: CaptureCategory) => dispatch({ type: 'setActiveCategory', category }),

    setGlobalColor: (color: string) => dispatch({ type: 'setGlobalColor', color, historyKey: 'globalColor' }),
    addSavedColor: (color: string) => dispatch({ type: 'addSavedColor', color }),
    removeSavedColor: (index: number) => dispatch({ type: 'removeSavedColor', index }),
    applyGlobalColorToAll: () => dispatch({ type: 'applyGlobalColorToAll' }),

    setCropRegion: (cropRegion: CropRegion | null) =>
      dispatch({ type: 'setCropRegion', cropRegion, historyKey: 'cropRegion' }),
    takeBalancedCrop: (crop: Rectangle) => dispatch({ type: 'takeBalancedCrop', crop }),
    setCanvasCropRegion: (canvasCropRegion: CropRegion | null) =>
      dispatch({ type: 'setCanvasCropRegion', canvasCropRegion, historyKey: 'canvasCropRegion' }),
  };
}
