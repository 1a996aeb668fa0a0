import type { Size } from '#contracts/base/geometry';
import type { AnnotationDocument } from '#contracts/capture/annotation-document';
import type { DrawingContext } from '#render-model/base/canvas';
import { renderAnnotations } from '#render-model/overlays/annotation-render';

/** Draws all strokes of a freehand drawing completely and without fading, on a canvas of the given size. */
export const drawAnnotation = (context: DrawingContext, annotation: AnnotationDocument, canvas: Size): void =>
  renderAnnotations(
    context,
    annotation,
    Number.MAX_SAFE_INTEGER,
    { x: 0, y: 0, width: canvas.width, height: canvas.height },
    { staticRender: true },
  );
