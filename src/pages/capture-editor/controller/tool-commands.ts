/*
 * Switches tools and turns finished drawings into layers of the document. The add commands build
 * an edit and pass it to `draw`, which stores it, reports it and then usually returns to the
 * pointer. The canvas reports its measurements here as well, and new layers take their render
 * scale from them.
 */
import type { Rectangle, Size } from '#contracts/base/geometry';
import type { AnnotationDocument } from '#contracts/capture/annotation-document';
import type { ShapeKind } from '#contracts/project/capture-manifest';
import { trackEvent } from '#page-services/diagnostics/analytics';
import { measureEditorPerformanceOperation } from '#page-services/diagnostics/editor-performance';
import { resizeAbout } from '#shared/boxes/box-resize.ts';
import type { CaptureTool } from '../document/capture-store';
import { hydrateOverlayRenderScale } from '../document/layer-edits';
import type { CaptureEdit } from '../document/layers';
import {
  addAnnotation,
  addBlurOverlay,
  addImageOverlay,
  addShapeOverlay,
  addTextOverlay,
  type NewShapeExtras,
} from '../document/new-layers';
import { type CaptureCanvasMetrics, renderScaleOf } from '../geometry/canvas-metrics';
import type { EditorContext } from './editor-context';

/** Returns the largest box with the picture's proportions, centred in the drawn box. */
function fitPictureInBox(picture: Size, box: Rectangle, metrics: CaptureCanvasMetrics | null): Rectangle {
  // The box is in fractions of the canvas, so the ratio is corrected by the canvas's own. For a
  // 400×200 picture on a 1000×500 canvas it is 2 / 2 = 1; a box of 0.4×0.2 then gives 0.2×0.2,
  // which is 200×100 pixels.
  const ratio = picture.width / picture.height / (metrics ? metrics.naturalWidth / metrics.naturalHeight : 1);
  const width = Math.min(box.width, box.height * ratio);
  return resizeAbout(box, { x: 0, y: 0 }, { width, height: width / ratio });
}

/** Creates the commands that choose a tool and add the layers drawn with it. */
export function createToolCommands({ store, view }: EditorContext) {
  // Undefined until the canvas has been measured. reportMetrics passes the scale on to the
  // document later.
  const getRenderScale = () => {
    const { metrics } = view.getState();
    return metrics ? renderScaleOf(metrics) : undefined;
  };

  // The default is evaluated on each call and applies whenever `keepsTool` is undefined, so the
  // user's current setting counts.
  function draw(tool: CaptureTool, edit: CaptureEdit, keepsTool = view.getState().keepDrawingToolActive): void {
    const [operation, details] = tool === 'annotation' ? ['draw'] : ['add', { layerType: tool }];
    measureEditorPerformanceOperation(operation, () => store.edit(edit), details);
    trackEvent('capture_overlay_added', { tool });
    if (!keepsTool) store.setActiveTool('pointer');
  }

  return {
    selectTool(tool: CaptureTool) {
      view.update({ isColorPanelOpen: false, editingTextLayerId: null });
      if (tool === 'text') {
        view.update({ hasNewText: true });
        // A text is added at once, without a drawn box. The explicit false returns to the pointer
        // even if drawing tools are set to stay active.
        draw(tool, addTextOverlay, false);
      } else {
        // Choosing the active OCR tool again switches it off; other tools just stay active.
        store.setActiveTool(tool === 'ocr' && store.getState().activeTool === 'ocr' ? 'pointer' : tool);
      }
    },

    addShape: (kind: Exclude<ShapeKind, 'numbered'>, box: Rectangle, extras: NewShapeExtras) =>
      draw(kind, addShapeOverlay(kind, box, { ...extras, renderScale: getRenderScale() })),

    // False becomes undefined so that the setting decides. Passing false itself would force the
    // pointer.
    addMarker: (box: Rectangle, keepsTool: boolean) =>
      draw('numbered', addShapeOverlay('numbered', box, { renderScale: getRenderScale() }), keepsTool || undefined),

    addBlur: (box: Rectangle) => draw('blur', addBlurOverlay(box, getRenderScale())),

    addPicture({ src, width, height }: Size & { src: string }, box: Rectangle) {
      const fitted = fitPictureInBox({ width, height }, box, view.getState().metrics);
      draw('image', addImageOverlay(src, fitted, { width, height }));
    },

    // The tool stays active after each stroke, whatever the setting, so that several strokes can
    // follow each other.
    addStroke: (stroke: AnnotationDocument) => draw('annotation', addAnnotation(stroke), true),

    reportMetrics(metrics: CaptureCanvasMetrics) {
      view.update({ metrics });
      // The null key keeps a mere measurement out of the undo steps.
      store.edit((document) => hydrateOverlayRenderScale(document, renderScaleOf(metrics)), null);
    },

    reportOcrAvailability(hasOcrText: boolean) {
      view.update({ hasOcrText });
      // Leaves the OCR tool once there is no text for it to work on.
      if (!hasOcrText && store.getState().activeTool === 'ocr') store.setActiveTool('pointer');
    },
  };
}
