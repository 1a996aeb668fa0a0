/*
 * Shows a frame around the captions that can be dragged and resized once it is selected. During a
 * drag, each movement puts an edit into the stage store as a draft, and the box is computed from
 * the document with this draft applied. Only the release makes the edit in the document itself.
 * Sizes are converted between the canvas's CSS pixels and the preset's units, which refer to a
 * canvas 1080 high.
 */
import { type PointerEvent, useEffect, useEffectEvent, useState } from 'react';
import type { Point, Rectangle, Size } from '#contracts/base/geometry';
import type { SubtitlePreset } from '#contracts/project/subtitles';
import { useStore } from '#page-services/store';
import { clamp } from '#render-model/base/numbers';
import type { BoxHandle } from '#shared/boxes/box-resize.ts';
import { centerOf } from '#shared/boxes/unit-geometry.ts';
import { isForPopup } from '#ui-kit/dialogs/is-for-popup.ts';
import { isEditableElement } from '#ui-kit/is-editable-element.ts';
import { merge } from '../../document/pieces';
import type { Edit } from '../../document/recording-project';
import { useDocument } from '../../editor/use-editor-state';
import { getShownSubtitlePreset } from '../../transcript/text/derived-text';
import { boxStyle, type LayerProps } from './layer-props';
import styles from './layers.module.css';
import { OverlayFrame } from './overlay-frame';
import { resizeSideways } from './resize-sideways';
import { SnapGuideLines } from './snap-guide-lines';
import { useLayerDrag, useSnapDrag } from './use-layer-drag';

const REFERENCE_HEIGHT = 1080;
/** Part of the font size that lies above the baseline. */
const ASCENT = 0.78;

/** Returns the box of a caption with two lines. `position` is the baseline of the first line. */
function getCaptionBox(preset: SubtitlePreset, canvas: Size): { box: Rectangle; position: Point } {
  // On a canvas 540 high, the scale is 0.5, so a `maxWidth` of 1200 becomes 600.
  const scale = canvas.height / REFERENCE_HEIGHT;
  const [width, fontSize] = [preset.maxWidth * scale, preset.fontSize * scale];
  const line = fontSize * preset.lineHeight;
  const x = (preset.positionX ?? 0.5) * canvas.width;
  // Without a stored position, the first baseline lies one line above the bottom margin. With a
  // height of 1080, a margin of 0.1, a font size of 60 and a line height of 1.2, it is at 1080 -
  // 108 - 72 = 900. The box then starts at 900 - 46.8 = 853.2 and is 72 + 60 = 132 high.
  const y = (preset.positionY ?? 1 - preset.bottomMargin - line / canvas.height) * canvas.height;
  return { position: { x, y }, box: { x: x - width / 2, y: y - ASCENT * fontSize, width, height: line + fontSize } };
}

/**
 * The edit changes only the given fields, and serves both as a draft and as the final change.
 */
const changePreset =
  (patch: Partial<SubtitlePreset>): Edit =>
  (document) =>
    merge(document, { activeSubtitlePreset: merge(document.activeSubtitlePreset, patch) });

/** Box for moving and resizing the captions while their settings are open. */
export function CaptionBlock({ editor, stage, geometry }: LayerProps) {
  const [isSelected, setIsSelected] = useState(false);
  const document = useDocument(editor, (whole) => whole);
  const draft = useStore(stage, (state) => state.draft);
  const isOnCard = useStore(stage, (state) => state.card !== null);
  const startDrag = useLayerDrag(editor);
  const [guides, startSnapDrag] = useSnapDrag(editor);

  // As an effect event, it sees the current `isSelected` although the listener is added only once.
  // The first Escape ends the selection, and the next one closes the caption settings. Keys for
  // text fields and popups are left to them.
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.defaultPrevented) return;
    if (isEditableElement(event.target) || isForPopup(event.target)) return;
    event.preventDefault();
    if (isSelected) setIsSelected(false);
    else editor.setView({ captionSettingsOpen: false });
  });
  useEffect(() => {
    const listening = new AbortController();
    addEventListener('keydown', (event) => onKeyDown(event), { signal: listening.signal });
    return () => listening.abort();
  }, []);
  // Has to come after all hooks, which React needs to run in the same order on each render.
  if (isOnCard) return null;

  // Leaves out the canvas's offset, since the box is placed inside an element that already has it.
  const size = { width: geometry.canvas.width, height: geometry.canvas.height };
  const { box, position } = getCaptionBox(getShownSubtitlePreset(draft?.(document) ?? document), size);

  function startMove(press: PointerEvent): void {
    // Dragging reports the box's center, but the preset stores the baseline. With a center at
    // 919.2 and a baseline at 900, 19.2 is subtracted from each new center.
    const moveTo = ({ x, y }: Point) =>
      changePreset({ positionX: x / size.width, positionY: (y - centerOf(box).y + position.y) / size.height });
    startSnapDrag(press, {
      box,
      bounds: size,
      padding: 0,
      targets: [],
      onMove: (center) => stage.update({ draft: moveTo(center) }),
      onRelease: (center) => editor.edit(moveTo(center)),
      onEnd: () => stage.update({ draft: null }),
    });
  }

  function startResize(handle: BoxHandle, press: PointerEvent): void {
    // `box` comes from the render in which the handle was pressed, so the travel is applied to the
    // size at the start and not to the draft.
    const resizeBy = (travel: Point) => {
      const { width, centerX } = resizeSideways(box, handle, travel.x);
      // Reverses the scale of `getCaptionBox`: 300 pixels on a canvas 540 high are stored as 600.
      const maxWidth = (width * REFERENCE_HEIGHT) / size.height;
      // Resizing can also move the center, which is kept within the canvas.
      return changePreset({ maxWidth, positionX: clamp(centerX / size.width, 0, 1) });
    };
    startDrag(press, {
      onMove: (travel) => stage.update({ draft: resizeBy(travel) }),
      onRelease: (travel) => editor.edit(resizeBy(travel)),
      onEnd: () => stage.update({ draft: null }),
    });
  }

  // Until it is selected, the frame can only be opened, not moved. The catcher below it then ends
  // the selection on a press outside.
  return (
    <div className={styles.layer}>
      {isSelected && <div className={styles.catcher} onPointerDown={() => setIsSelected(false)} />}
      <div className={styles.canvas} style={boxStyle(geometry.canvas)}>
        <OverlayFrame
          label="Caption block"
          box={box}
          isText
          isSelected={isSelected}
          isEditable={isSelected}
          onOpen={() => setIsSelected(true)}
          onPress={isSelected ? startMove : undefined}
          onHandlePress={startResize}
        />
        <SnapGuideLines guides={guides} />
      </div>
    </div>
  );
}
