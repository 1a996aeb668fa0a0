import type { Rectangle, Size } from '#contracts/base/geometry';
import type { AnnotationDocument } from '#contracts/capture/annotation-document';
import type { ShapeKind } from '#contracts/project/capture-manifest';
import { trackEvent } from '#page-services/diagnostics/analytics';
import { resizeAbout } from '#shared/boxes/box-resize.ts';
import type { CaptureTool } from '../document/capture-editor-reducer';
import type { NewShapeExtras } from '../document/new-layers';
import { type CaptureCanvasMetrics, renderScaleOf } from '../geometry/canvas-metrics';
import type { EditorContext } from './editor-context';

/** The largest box of the picture's shape in the middle of the drawn one. */
function fitPictureInBox(picture: Size, box: Rectangle, metrics: CaptureCanvasMetrics | null): Rectangle {
  const ratio = picture.width / picture.height / (metrics ? metrics.naturalWidth / metrics.naturalHeight : 1);
  const width = Math.min(box.width, box.height * ratio);
  return resizeAbout(box, { x: 0, y: 0 }, { width, height: width / ratio });
}

/** Choosing a tool, and what becomes of the things drawn with it. */
export function createToolCommands({ store, view }: EditorContext) {
  const getRenderScale = () => {
    const { metrics } = view.getState();
    return metrics ? renderScaleOf(metrics) : undefined;
  };

  function finishDrawing(tool: CaptureTool, keepsTool = view.getState().keepDrawingToolActive): void {
    trackEvent('capture_overlay_added', { tool });
    if (!keepsTool) store.setActiveTool('pointer');
  }

  return {
    selectTool(tool: CaptureTool) {
      view.update({ isColorPanelOpen: false, editingTextLayerId: null });
      if (tool === 'text') {
        view.update({ hasNewText: true });
        store.addTextOverlay();
        finishDrawing(tool, false);
      } else {
        store.setActiveTool(tool === 'ocr' && store.getState().activeTool === 'ocr' ? 'pointer' : tool);
      }
    },

    addShape(kind: Exclude<ShapeKind, 'numbered'>, box: Rectangle, extras: NewShapeExtras) {
      store.addShapeOverlay(kind, box, { ...extras, renderScale: getRenderScale() });
      finishDrawing(kind);
    },

    addMarker(box: Rectangle, keepsTool: boolean) {
      store.addShapeOverlay('numbered', box, { renderScale: getRenderScale() });
      finishDrawing('numbered', keepsTool || view.getState().keepDrawingToolActive);
    },

    addBlur(box: Rectangle) {
      store.addBlurOverlay(box, getRenderScale());
      finishDrawing('blur');
    },

    addPicture({ src, width, height }: Size & { src: string }, box: Rectangle) {
      store.addImageOverlay(src, fitPictureInBox({ width, height }, box, view.getState().metrics), { width, height });
      finishDrawing('image');
    },

    addStroke(stroke: AnnotationDocument) {
      store.addAnnotation(stroke);
      finishDrawing('annotation', true);
    },

    reportMetrics(metrics: CaptureCanvasMetrics) {
      view.update({ metrics });
      store.hydrateOverlayRenderScale(renderScaleOf(metrics));
    },

    reportOcrAvailability(hasOcrText: boolean) {
      view.update({ hasOcrText });
      if (!hasOcrText && store.getState().activeTool === 'ocr') store.setActiveTool('pointer');
    },
  };
}
