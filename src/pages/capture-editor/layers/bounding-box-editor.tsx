/*
 * Lays a focusable box over a layer and turns presses and arrow keys into changes of its
 * rectangle. Presses go to the callbacks of the owner, which runs the drag, while arrow keys are
 * handled here and written straight to the editor. The box takes focus in the capture phase of a
 * press, so the keys that follow reach `handleKey`.
 */
import type { KeyboardEvent, PointerEvent } from 'react';
import type { Rectangle, Size } from '#contracts/base/geometry';
import { type BoxHandle, smallestSizeOf } from '#shared/boxes/box-resize.ts';
import { placeStyle } from '#shared/boxes/place-style.ts';
import { boxOf, clampRect, moveRectWithin, roomAround, toFractions } from '#shared/boxes/unit-geometry.ts';
import { readArrowStep } from '#ui-kit/arrow-keys.ts';
import { BoundingBoxChrome } from '#ui-kit/layout/bounding-box-chrome.tsx';
import { getLayerAttributes, type LayerProps } from './layer-scope';
import styles from './layers.module.css';

interface BoundingBoxEditorProps extends LayerProps<Rectangle & { id: string }> {
  kind: 'image' | 'blur';
  /**
   * In fractions of the canvas. It limits only resizing by keyboard here; the owner must apply its
   * own limit to drags that start in `onHandlePress`.
   */
  smallest: Size;
  onBodyPress: (press: PointerEvent) => void;
  onHandlePress: (handle: BoxHandle, press: PointerEvent) => void;
}

/** Box with which an image or blur layer is selected, moved, resized and nudged. */
export function BoundingBoxEditor({
  scope,
  kind,
  layer,
  selected,
  smallest,
  onBodyPress,
  onHandlePress,
}: BoundingBoxEditorProps) {
  const { editor, metrics, interactive } = scope;

  function handleKey(event: KeyboardEvent<HTMLElement>): void {
    if (event.key === 'Escape') event.currentTarget.blur();
    const stepPx = event.altKey ? null : readArrowStep(event);
    // Does nothing for several selected layers, which the editor's own shortcuts move together.
    if (!stepPx || !selected || !interactive || editor.store.getState().selectedLayers.length > 1) return;
    // Comes after the checks, so a key that is ignored here keeps its default action in the
    // browser.
    event.preventDefault();
    // Layers are stored in fractions: 8 pixels on a canvas 800 pixels wide become 0.01.
    const step = toFractions(stepPx, metrics);
    const isResize = event.metaKey || event.ctrlKey;
    // The left and top edges stay in place and the step moves the opposite ones. A width of 0.3
    // with a step of 0.01 becomes 0.31, and a negative step shrinks the box.
    const resized = { ...boxOf(layer), width: layer.width + step.x, height: layer.height + step.y };
    const partial = isResize
      ? clampRect(resized, smallestSizeOf(layer, smallest), roomAround(layer))
      : moveRectWithin(layer, step);
    editor.updateLayer({ kind, id: layer.id, partial });
  }

  const marks = getLayerAttributes(kind, layer.id, selected);
  return (
    // biome-ignore lint/a11y/useSemanticElements: the box is dragged, not clicked; the list of layers has the real buttons
    <div
      className={styles.boxEditor}
      style={placeStyle(layer)}
      role="button"
      aria-label={kind === 'image' ? 'Image layer' : 'Blur layer'}
      tabIndex={-1}
      onPointerDownCapture={({ currentTarget }) => currentTarget.focus({ preventScroll: true })}
      onKeyDown={handleKey}
    >
      <div className={styles.box} {...marks} onPointerDown={onBodyPress} />
      {selected && (
        <div className={styles.front} {...marks}>
          <BoundingBoxChrome
            isSelected
            showHandles={interactive}
            onCornerPointerDown={onHandlePress}
            onEdgePointerDown={onHandlePress}
          />
        </div>
      )}
    </div>
  );
}
