import type { CropRegion, CropTarget } from '#contracts/base/geometry';
import type { Store } from '#page-services/store';
import type { CaptureStore } from '../document/capture-store';
import type { CaptureLayerSnapshot } from '../document/layers';
import type { CaptureCanvasMetrics } from '../geometry/canvas-metrics';

/** State of the editor besides the document. It is neither saved nor undone. */
export interface CaptureViewState {
  cropMode: CropTarget | null;
  /** Current crop during a drag. The document changes when the pointer is released. */
  draggedCrop: CropRegion | null;
  /** Current state of the layer whose handle is being dragged. The document changes when the pointer is released. */
  draggedLayer: CaptureLayerSnapshot['data'] | null;
  /** Whether the global colour panel is open. It is hidden while a layer is selected. */
  isColorPanelOpen: boolean;
  /** True while Save rewrites the PNG. The editor takes no input then. */
  isSaving: boolean;
  editingTextLayerId: string | null;
  /** True right after the text tool has added a text. The text's panel then takes the focus for typing. */
  hasNewText: boolean;
  hasOcrText: boolean;
  /** Size and layout of the canvas on the screen. Null until the available area has been measured. */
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

/** The stores that all groups of commands work on. */
export interface EditorContext {
  store: CaptureStore;
  view: Store<CaptureViewState>;
}
