import type { Rectangle } from '#contracts/base/geometry';
import type { Store } from '#page-services/store';
import type { CaptureEditorHandle } from '../controller/capture-editor-handle';
import type { CaptureCanvasMetrics } from '../geometry/canvas-metrics';
import { NO_GUIDES, type SnapGuides } from '../geometry/snapping';

/** State of a running drag that other elements than the dragged one need, such as the mosaics of blurs. */
interface GesturePreview {
  guides: SnapGuides;
  /** Current areas of the blur layers that are being moved or resized, by id. */
  blurDrafts: ReadonlyMap<string, Rectangle>;
}

export const NO_GESTURE: GesturePreview = { guides: NO_GUIDES, blurDrafts: new Map() };

/** Values that all layers of a canvas share. */
export interface LayerScope {
  editor: CaptureEditorHandle;
  metrics: CaptureCanvasMetrics;
  preview: Store<GesturePreview>;
  /** Whether layers react to the pointer: only with the pointer tool and outside the crop modes. */
  interactive: boolean;
}

export interface LayerProps<Layer> {
  scope: LayerScope;
  layer: Layer;
  selected: boolean;
}

/**
 * Returns the attributes by which a drag finds all elements of a layer: its picture, its pointer targets, and its
 * outline and handles.
 */
export const getLayerAttributes = (kind: string, id: string, selected: boolean) => ({
  'data-layer-kind': kind,
  'data-layer-id': id,
  'data-capture-layer-selected': selected,
});
