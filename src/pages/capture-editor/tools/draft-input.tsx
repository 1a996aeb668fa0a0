/*
 * Turns pointer presses on the canvas into new layers. A drag becomes a draft that is resolved
 * again at each step, shown as a preview and committed at the release, where the tool decides
 * which editor call receives the box. A marker needs no drag and is placed at the press itself.
 */
import { type PointerEvent, useState } from 'react';
import type { Rectangle } from '#contracts/base/geometry';
import { useStore } from '#page-services/store';
import { placeStyle } from '#shared/boxes/place-style.ts';
import { clampPoint } from '#shared/boxes/unit-geometry.ts';
import { type GestureStep, locatePress, useCanvasGesture } from '../canvas/use-canvas-gesture';
import type { CaptureEditorHandle } from '../controller/capture-editor-handle';
import { createShapeLayer, type NewShapeExtras } from '../document/new-layers';
import { describeShape } from '../drawing/shape-drawing';
import { type CaptureCanvasMetrics, naturalSizeOf, renderScaleOf } from '../geometry/canvas-metrics';
import { type DraftShape, type DraftTool, placeMarker, resolveDraft } from '../geometry/draft-geometry';
import { directionOf, isLineShape } from '../geometry/line-geometry';
import { CanvasSvg, ShapePaths } from '../layers/shape-picture';
import styles from './drawing-input.module.css';

export interface ToolInputProps<Tool> {
  editor: CaptureEditorHandle;
  tool: Tool;
  metrics: CaptureCanvasMetrics;
  /** Called when a box was drawn with the image tool. */
  onPictureBox: (box: Rectangle) => void;
}

/**
 * Blur and image drafts are shown as a plain box, so they need neither shape extras nor a shape
 * preview.
 */
type DraftShapeKind = Exclude<DraftTool, 'blur' | 'image'>;

/**
 * Serves both the preview and the commit, so that the two agree. The end points are added only for
 * lines, whose course the box alone doesn't tell.
 */
const extrasOf = (kind: DraftShapeKind, { start, end }: DraftShape): NewShapeExtras => ({
  direction: directionOf(start, end),
  ...(isLineShape({ kind }) && { start, end }),
});

/** Preview of a shape that is being drawn. It looks like the finished layer, so that nothing jumps at the release. */
function ShapeDraftPreview(props: Omit<ToolInputProps<DraftShapeKind>, 'onPictureBox'> & { draft: DraftShape }) {
  const { editor, tool, metrics, draft } = props;
  const document = useStore(editor.store, ({ data }) => data);
  // The render scale is added for the preview alone; `commit` passes the extras on without it.
  const extras = { ...extrasOf(tool, draft), renderScale: renderScaleOf(metrics) };
  const picture = describeShape(createShapeLayer(document, tool, draft.box, extras), naturalSizeOf(metrics));
  return <CanvasSvg metrics={metrics}>{picture && <ShapePaths picture={picture} />}</CanvasSvg>;
}

export function DraftInput({ editor, tool, metrics, onPictureBox }: ToolInputProps<DraftTool>) {
  const [draft, setDraft] = useState<DraftShape | null>(null);
  const startGesture = useCanvasGesture();

  function commit(shape: DraftShape): void {
    // A draft that is too small is dropped, so a mere click leaves no layer.
    if (!shape.isLargeEnough) return;
    if (tool === 'image') onPictureBox(shape.box);
    else if (tool === 'blur') editor.addBlur(shape.box);
    else editor.addShape(tool, shape.box, extrasOf(tool, shape));
  }

  function startDraft(press: PointerEvent): void {
    if (press.button !== 0) return;
    const start = clampPoint(locatePress(press));
    // Computes the shape from the fixed start and the current step, never from the previous draft.
    // Pressing or releasing Shift or Alt during the drag therefore takes effect at the next step
    // without leaving a trace.
    const shapeAt = ({ point, shiftKey, altKey }: GestureStep) =>
      resolveDraft(tool, { start, current: clampPoint(point), shiftKey, altKey }, metrics);
    startGesture(press, {
      isDrawing: true,
      onStep: (step) => setDraft(shapeAt(step)),
      onEnd(last, isCancelled) {
        // Removes the preview first, so that it also goes away when the gesture is cancelled or
        // the draft is too small.
        setDraft(null);
        // Resolves the last step again, because `draft` in this closure is still the value from
        // the render in which the press began. Without a last step there is nothing to commit.
        if (last && !isCancelled) commit(shapeAt(last));
      },
    });
  }

  return (
    <div className={styles.surface} onPointerDown={startDraft}>
      {draft &&
        (tool === 'blur' || tool === 'image' ? (
          <div className={styles.draftBox} style={placeStyle(draft.box)} />
        ) : (
          <ShapeDraftPreview editor={editor} tool={tool} metrics={metrics} draft={draft} />
        ))}
    </div>
  );
}

export function MarkerInput({ editor, metrics }: Pick<ToolInputProps<never>, 'editor' | 'metrics'>) {
  function stamp(press: PointerEvent): void {
    if (press.button !== 0) return;
    // No gesture is started here, so the handler itself has to keep the press from the browser's
    // default action and from the handlers of its ancestors.
    press.preventDefault();
    press.stopPropagation();
    editor.addMarker(placeMarker(locatePress(press), metrics), press.shiftKey);
  }
  return <div className={styles.surface} onPointerDown={stamp} />;
}
