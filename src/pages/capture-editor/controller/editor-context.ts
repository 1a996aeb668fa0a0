import type { CropRegion, CropTarget } from '#contracts/base/geometry';
import type { Store } from '#page-services/store';
import type { CaptureStore } from '../document/capture-store';
import type { CaptureLayerSnapshot } from '../document/layers';
import type { CaptureCanvasMetrics } from '../geometry/canvas-metrics';

/** What the editor shows besides the document. None of it is saved or undone. */
export interface CaptureViewState {
  cropMode: CropTarget | null;
  /** The open crop as it is being dragged. The document gets it at the release. */
  draggedCrop: CropRegion | null;
  /** The layer whose handle is being dragged, as it is by now. The document gets it at the release. */
  draggedLayer: CaptureLayerSnapshot['data'] | null;
  /** The panel shows only while nothing is selected. */
  isColorPanelOpen: boolean;
  /** Save is rewriting the PNG, and the editor takes no input. */
  isSaving: boolean;
  editingTextLayerId: string | null;
  /** The text tool has just added a text, whose panel takes the typing that follows. */
  hasNewText: boolean;
  hasOcrText: boolean;
  /** Null until the stage has been measured. */
  metrics: CaptureCanvasMetrics | null;
  keepDrawingToolActive: boolean;
}

export const INITIAL_VIEW_STATE: CaptureViewState = {
  cropMode: null,
  draggedCrop: null,
  draggedLayer: null,
  isColorPanelOpen: false,
  isSaving: false,
  editingTextLayerId: null,
  hasNewText: false,
  hasOcrText: false,
  metrics: null,
  keepDrawingToolActive: false,
};

/** What every group of commands works on. */
export interface EditorContext {
  store: CaptureStore;
  view: Store<CaptureViewState>;
}
