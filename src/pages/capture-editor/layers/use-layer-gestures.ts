import type { PointerEvent } from 'react';
import type { Point, Rectangle } from '#contracts/base/geometry';
import { useStore } from '#page-services/store';
import { difference } from '#render-model/base/vectors';
import { boxOf, isUnitPoint, moveRectWithin, toPixels } from '#shared/boxes/unit-geometry.ts';
import { lockToAxis } from '#ui-kit/pointer/pointer-drag.ts';
import {
  type CanvasGesture,
  findFrame,
  type GestureStep,
  locatePress,
  useCanvasGesture,
} from '../canvas/use-canvas-gesture';
import { listShownLayers } from '../document/framing';
import { patchLayer } from '../document/layer-edits';
import { isNegligibleMove, limitGroupMove, moveLayer, resolveLayerBox } from '../document/layer-moves';
import {
  type CaptureLayerKind,
  type CaptureLayerRecords,
  type CaptureLayerSnapshot,
  type CaptureLayerUpdate,
  containsLayerRef,
  findLayers,
  type LayerPatch,
  refOf,
} from '../document/layers';
import { createSnap, NO_GUIDES } from '../geometry/snapping';
import { type LayerScope, NO_GESTURE } from './layer-scope';

/** Moves layers during a drag by shifting their finished elements, without drawing or layout. */
function createLayerShift({ metrics, preview }: LayerScope, frame: Element, layers: readonly CaptureLayerSnapshot[]) {
  const ids = new Set(layers.map(({ data }) => data.id));
  const blurs = layers.flatMap(({ kind, data }) => (kind === 'blur' ? [data] : []));
  // Found at the first movement, because the press only just selects the layer, which adds its outline and handles.
  let elements: HTMLElement[] | null = null;
  const findElements = () =>
    [...frame.querySelectorAll<HTMLElement>('[data-layer-id]')].filter(({ dataset }) => ids.has(dataset.layerId!));
  const setStyle = (transform: string, willChange: string) => {
    elements ??= findElements();
    // Gives a single layer a compositing layer of its own, so that it isn't painted again. Several layers share one,
    // which is cheaper than dozens.
    const surfaces = layers.length === 1 ? elements : [frame.querySelector<HTMLElement>('[data-layer-host]')!];
    for (const { style } of elements) style.transform = transform;
    for (const { style } of surfaces) style.willChange = willChange;
  };
  return {
    show(by: Point) {
      const { x, y } = toPixels(by, metrics);
      setStyle(`translate(${x}px, ${y}px)`, 'transform');
      if (blurs.length === 0) return;
      preview.update({ blurDrafts: new Map(blurs.map((blur) => [blur.id, { ...blur, ...moveRectWithin(blur, by) }])) });
    },
    remove: () => setStyle('', ''),
  };
}

/** Returns the boxes to which a moved layer snaps. Freehand drawings have no edges worth aligning with. */
const listSnapTargets = ({ editor, metrics }: LayerScope, moved: CaptureLayerSnapshot): Rectangle[] =>
  listShownLayers(editor.store.getDocument())
    .filter(({ kind, data }) => kind !== 'annotation' && data.id !== moved.data.id)
    .map((layer) => resolveLayerBox(layer, metrics)!);

/** Returns a function that limits a drag to the canvas, to one axis with Shift, and to snap lines nearby. */
function createMoveLimiter(scope: LayerScope, layer: CaptureLayerSnapshot, box: Rectangle) {
  const snap = layer.kind === 'annotation' ? null : createSnap(scope.metrics, listSnapTargets(scope, layer));
  return ({ by, shiftKey }: GestureStep): Point => {
    const wanted = moveRectWithin(box, snap && shiftKey ? lockToAxis(by) : by);
    const { position, guides } = snap?.({ ...box, ...wanted }) ?? { position: wanted, guides: NO_GUIDES };
    scope.preview.update({ guides });
    const { x, y } = difference(position, box);
    // A text that is larger than the canvas stays centred.
    return layer.kind === 'text' ? { x: box.width > 1 ? 0 : x, y: box.height > 1 ? 0 : y } : { x, y };
  };
}

function finishGesture({ editor, preview }: LayerScope): void {
  preview.setState(NO_GESTURE);
  editor.store.endStep();
}

function createMove(scope: LayerScope, frame: Element, layer: CaptureLayerSnapshot): CanvasGesture {
  const shift = createLayerShift(scope, frame, [layer]);
  const getAllowedMove = createMoveLimiter(scope, layer, boxOf(resolveLayerBox(layer, scope.metrics)!));
  return {
    operation: { kind: 'move', details: { layerType: layer.kind } },
    onStep: (step) => shift.show(getAllowedMove(step)),
    onEnd(last) {
      shift.remove();
      const by = last && getAllowedMove(last);
      if (by && !isNegligibleMove(by)) scope.editor.updateLayer(moveLayer(layer, by, scope.metrics));
      finishGesture(scope);
    },
  };
}

function createGroupDrag(scope: LayerScope, frame: Element, layerType: CaptureLayerKind): CanvasGesture {
  const { data, selectedLayers } = scope.editor.store.getState();
  const layers = findLayers(data, selectedLayers);
  const shift = createLayerShift(scope, frame, layers);
  return {
    operation: { kind: 'move', details: { layerType, grouped: true } },
    onStep: ({ by }) => shift.show(limitGroupMove(layers, by, scope.metrics)),
    onEnd(last) {
      shift.remove();
      if (last) scope.editor.dragLayerGroupBy(last.by);
      finishGesture(scope);
    },
  };
}

interface HandleEdit<Layer> {
  anchor: string;
  /** Returns the changed fields for the current position of the drag. */
  resolve: (step: GestureStep) => LayerPatch<Layer>;
  /** Returns the change that a click without a drag makes. */
  resolveClick?: (() => LayerPatch<Layer>) | undefined;
}

/** Tolerance for the movement of the hand during a click, which must not edit anything. */
const CLICK_TRAVEL_PX = 3;

/** Makes a gesture follow the pointer only after a real movement, and then exactly, even back to the first pixel. */
function ignoreClick({ onStep, onEnd, ...gesture }: CanvasGesture): CanvasGesture {
  let isDrag = false;
  const follows = ({ travelPx }: GestureStep) => {
    isDrag ||= travelPx > CLICK_TRAVEL_PX;
    return isDrag;
  };
  return {
    ...gesture,
    onStep: (step) => follows(step) && onStep(step),
    onEnd: (last, isCancelled) => onEnd(last && follows(last) ? last : null, isCancelled),
  };
}

/**
 * Gestures that all layers share. During a gesture, the document stays unchanged, and `shown` is the layer in its
 * dragged state. The release makes one edit with an undo step of its own.
 */
export function useLayerGestures<Kind extends CaptureLayerKind>(
  scope: LayerScope,
  kind: Kind,
  data: CaptureLayerRecords[Kind],
) {
  type Layer = CaptureLayerRecords[Kind];
  const { editor, preview } = scope;
  const layer = { kind, data } as CaptureLayerSnapshot;
  const draft = useStore(editor.view, ({ draggedLayer }) => (draggedLayer?.id === data.id ? draggedLayer : null));
  const startGesture = useCanvasGesture();

  function startMove(press: PointerEvent): void {
    if (press.button !== 0) return;
    const { selectedLayers } = editor.store.getState();
    const isSelected = containsLayerRef(selectedLayers, refOf(layer));
    // Ignores a press outside the canvas, because a layer's parts there are cropped away and invisible.
    if (!isSelected && !isUnitPoint(locatePress(press))) return;
    const isGroup = !press.shiftKey && selectedLayers.length > 1 && isSelected;
    const frame = findFrame(press);
    editor.selectLayerOnCanvas(refOf(layer), press.shiftKey);
    startGesture(press, ignoreClick(isGroup ? createGroupDrag(scope, frame, kind) : createMove(scope, frame, layer)));
  }

  function startEdit(press: PointerEvent, { anchor, resolve, resolveClick }: HandleEdit<Layer>): void {
    if (press.button !== 0) return;
    editor.selectLayerOnCanvas(refOf(layer), false);
    const gesture: CanvasGesture = {
      operation: { kind: 'resize', details: { layerType: kind, anchor } },
      onStep(step) {
        const edited = patchLayer(data, resolve(step));
        editor.view.update({ draggedLayer: edited });
        if (kind === 'blur') preview.update({ blurDrafts: new Map([[data.id, edited as Rectangle]]) });
      },
      onEnd(last, isCancelled) {
        editor.view.update({ draggedLayer: null });
        const partial = last ? resolve(last) : isCancelled ? undefined : resolveClick?.();
        if (partial) editor.updateLayer({ kind, id: data.id, partial } as CaptureLayerUpdate);
        finishGesture(scope);
      },
    };
    startGesture(press, ignoreClick(gesture));
  }

  return { shown: (draft as Layer | null) ?? data, startMove, startEdit };
}
