import type { Rectangle } from '#contracts/base/geometry';
import type { Store } from '#page-services/store';
import type { CaptureEditorHandle } from '../controller/capture-editor-handle';
import type { CaptureCanvasMetrics } from '../geometry/canvas-metrics';
import { NO_GUIDES, type SnapGuides } from '../geometry/snapping';

/** What a running gesture shows outside its own layer. */
interface GesturePreview {
  guides: SnapGuides;
  /** Where the blur layers that are being moved or resized lie now, by id. */
  blurDrafts: ReadonlyMap<string, Rectangle>;
}

export const NO_GESTURE: GesturePreview = { guides: NO_GUIDES, blurDrafts: new Map() };

/** What all the layers of a canvas share. */
export interface LayerScope {
  editor: CaptureEditorHandle;
  metrics: CaptureCanvasMetrics;
  preview: Store<GesturePreview>;
  /** Layers take the pointer only with the pointer tool and outside the crop modes. */
  interactive: boolean;
}

export interface LayerProps<Layer> {
  scope: LayerScope;
  layer: Layer;
  selected: boolean;
}

/**
 * A layer is two elements: its picture, stacked as in an export, and its target for the pointer, stacked so that the
 * layers that are hardest to hit otherwise come first. Both carry these marks, by which a drag finds and shifts them.
 */
export const layerMarks = (kind: string, id: string, selected: boolean) => ({
  'data-layer-kind': kind,
  'data-layer-id': id,
  'data-capture-layer-selected': selected,
});
