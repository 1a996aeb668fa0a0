/*
 * Puts an interactive box on each blur, image and text overlay that is visible at the current
 * time. The overlays come from the document, the stage's time picks the visible ones, and the
 * stage's frame turns their fractions into pixels. Drags go the other way: pixels become fractions
 * and are written through the overlay actions. Moving and resizing work only on the selected
 * overlay, while the view has an edited overlay kind. Texts snap to the video, the stage and the
 * other visible overlays, while blurs and images move freely.
 */
import type { PointerEvent } from 'react';
import type { Rectangle } from '#contracts/base/geometry';
import type { Overlay } from '#contracts/project/overlays';
import { useStore } from '#page-services/store';
import { placeInside } from '#render-model/base/rounded-rectangle';
import { fitImageOverlay } from '#render-model/overlays/overlay-frame';
import { isActiveAt } from '#render-model/overlays/overlay-time';
import { fitTextOverlay } from '#render-model/text/text-overlay-geometry';
import { type BoxHandle, resizeBox } from '#shared/boxes/box-resize.ts';
import { boxOf, rectToFractions, toFractions } from '#shared/boxes/unit-geometry.ts';
import { lockToAxis } from '#ui-kit/pointer/pointer-drag.ts';
import { getActions } from '../../actions/editor-actions';
import { getShownBlurs } from '../../document/drawn-blurs';
import { getDrawnImages, getDrawnTexts } from '../../document/overlay-frames';
import { getSelectedOverlayId } from '../../editor/selection';
import { useDocument, useSelection, useView } from '../../editor/use-editor-state';
import type { StageStore } from '../stage-state';
import { InlineTextOverlayEditor } from './inline-text-overlay-editor';
import type { LayerProps } from './layer-props';
import styles from './layers.module.css';
import { OverlayFrame } from './overlay-frame';
import { PictureFrame } from './picture-frame';
import { SnapGuideLines } from './snap-guide-lines';
import { useLayerDrag, useSnapDrag } from './use-layer-drag';

/**
 * In pixels of the preview. `PictureFrame` converts them to fractions of the frame.
 */
const SMALLEST_PICTURE_PX = { width: 32, height: 24 };
/** Low enough for a blur over one line of text. */
const SMALLEST_BLUR_PX = { width: 4, height: 4 };

/** Returns the visible overlays. During playback, this causes a render only when one appears or disappears. */
function useVisibleOverlays<Item extends Overlay>(stage: StageStore, overlays: readonly Item[]): Item[] {
  // Joins the ids to one string, because equal strings compare as equal, while a new array would
  // differ at each change of time. Ids must not contain a line break. Nothing counts as visible
  // while the stage has a card.
  const ids = useStore(stage, ({ time, card }) =>
    overlays.flatMap((overlay) => (!card && isActiveAt(overlay, time) ? overlay.id : [])).join('\n'),
  ).split('\n');
  return overlays.filter(({ id }) => ids.includes(id));
}

/** Boxes of the blur, image and text overlays. They follow the zoom. */
export function OverlayLayers({ editor, stage, geometry }: LayerProps) {
  const blurs = useVisibleOverlays(stage, useDocument(editor, getShownBlurs));
  const drawnImages = useVisibleOverlays(stage, useDocument(editor, getDrawnImages));
  const drawnTexts = useVisibleOverlays(stage, useDocument(editor, getDrawnTexts));
  const isEmpty = blurs.length + drawnImages.length + drawnTexts.length === 0;
  // With no visible overlay the selector keeps returning null, so a moving frame causes no render
  // here. The early return has to stay below all hooks.
  const frame = useStore(stage, (state) => (isEmpty ? null : state.frame));
  const selectedId = getSelectedOverlayId(useSelection(editor));
  const isEditing = useView(editor, (view) => view.editedOverlayKind !== null);
  const startDrag = useLayerDrag(editor);
  const [guides, startSnapDrag] = useSnapDrag(editor);
  if (!frame) return null;

  const frameAspect = frame.width / frame.height;
  const images = drawnImages.map((overlay) => fitImageOverlay(overlay, frameAspect));
  const texts = drawnTexts.map((overlay) => fitTextOverlay(overlay, frameAspect));
  const { overlays: actions } = getActions(editor);
  // The zoom can change the frame during a drag. Handlers that call this convert with the frame of
  // the moment instead of the one from the render in which the press happened.
  const getLiveFrame = (): Rectangle => stage.getState().frame ?? frame;
  // The first factor is the zoom, the second the scale of the preview. A frame of 1600 over a
  // video area of 800 gives 2, a canvas of 960 for 1920 units gives 0.5, so a radius of 12 units
  // is displayed with 12 px.
  const pixelsPerUnit = (frame.width / geometry.video.width) * (geometry.canvas.width / geometry.logicalSize.width);

  // `x` and `y` are the position at the press, and each move adds the whole travel to them. On a
  // frame 1000 wide, 50 px of travel add 0.05.
  const startMove = (kind: 'blur' | 'image', { id, x, y }: Overlay, press: PointerEvent) =>
    startDrag(press, {
      onMove(travel, { shiftKey }) {
        const by = toFractions(shiftKey ? lockToAxis(travel) : travel, getLiveFrame());
        actions[kind].move(id, x + by.x, y + by.y, frameAspect);
      },
    });

  const startBlurResize = (overlay: Overlay, handle: BoxHandle, press: PointerEvent) =>
    startDrag(press, {
      onMove(travel) {
        // Computed on each move, so the limit follows the zoom: 4 px are 0.005 of a frame 800
        // wide, but 0.0025 of one 1600 wide. Zooming in thus allows smaller blurs.
        const smallest = rectToFractions({ x: 0, y: 0, ...SMALLEST_BLUR_PX }, getLiveFrame());
        const options = { smallest, fromCenter: false, keepRatio: false };
        actions.blur.resize(
          overlay.id,
          resizeBox(boxOf(overlay), handle, toFractions(travel, getLiveFrame()), options),
        );
      },
    });

  // Keeps the frame of the press for the whole drag, unlike the blur and image moves. The box and
  // the snap targets are measured in pixels of that frame, so the result must be converted with
  // the same one.
  const startTextMove = (overlay: Overlay, press: PointerEvent) => {
    const box = placeInside(frame, overlay);
    // Leaves out the dragged text by identity, so it doesn't snap to itself. This works because
    // `overlay` is an element of the same `texts` array.
    const others = [...blurs, ...images, ...texts]
      .filter((other) => other !== overlay)
      .map((other) => ({ id: other.id, ...placeInside(frame, other) }));
    startSnapDrag(press, {
      box,
      bounds: { width: geometry.width, height: geometry.height },
      padding: 0,
      targets: [{ id: 'video-frame', ...frame }, ...others],
      onMove(center) {
        // Snapping returns a centre in stage pixels, but the action takes the top left corner in
        // fractions of the frame. A centre of 500 with a box 200 wide and a frame at 100 gives
        // 300, which is 0.375 of a frame 800 wide.
        const corner = { x: center.x - box.width / 2 - frame.x, y: center.y - box.height / 2 - frame.y };
        const { x, y } = toFractions(corner, frame);
        actions.text.move(overlay.id, x, y, frameAspect);
      },
    });
  };

  return (
    <div className={styles.layer}>
      {blurs.map((overlay) => {
        const isEditable = isEditing && overlay.id === selectedId;
        return (
          <OverlayFrame
            key={overlay.id}
            label="Blur overlay"
            box={placeInside(frame, overlay)}
            area={frame}
            isSelected={overlay.id === selectedId}
            isEditable={isEditable}
            cornerRadius={Math.max(0, Math.round((overlay.cornerRadius ?? 0) * pixelsPerUnit))}
            onOpen={() => actions.blur.openSettings(overlay.id)}
            onPress={isEditable ? (press) => startMove('blur', overlay, press) : undefined}
            onHandlePress={(handle, press) => startBlurResize(overlay, handle, press)}
          />
        );
      })}
      {images.map((overlay) => {
        const isEditable = isEditing && overlay.id === selectedId;
        // The resize callback gets a crop only from a cropping drag. Box and crop then go into one
        // update, so they change together.
        return (
          <PictureFrame
            key={overlay.id}
            editor={editor}
            label="Image overlay"
            picture={overlay}
            box={placeInside(frame, overlay)}
            area={frame}
            smallest={SMALLEST_PICTURE_PX}
            isSelected={overlay.id === selectedId}
            isEditable={isEditable}
            onOpen={() => actions.image.openSettings(overlay.id)}
            onPress={isEditable ? (press) => startMove('image', overlay, press) : undefined}
            onResize={(box, crop) =>
              crop
                ? actions.image.update(overlay.id, { ...box, crop }, frameAspect)
                : actions.image.resize(overlay.id, box, frameAspect)
            }
          />
        );
      })}
      {texts.map((overlay) => {
        const isEditable = isEditing && overlay.id === selectedId;
        return (
          <InlineTextOverlayEditor
            key={overlay.id}
            editor={editor}
            overlay={overlay}
            frame={frame}
            stageSize={geometry}
            isSelected={overlay.id === selectedId}
            isEditable={isEditable}
            onOpen={() => actions.text.openSettings(overlay.id)}
            onPress={isEditable ? (press) => startTextMove(overlay, press) : undefined}
            onUpdate={(patch) => actions.text.update(overlay.id, patch, frameAspect)}
          />
        );
      })}
      <SnapGuideLines guides={guides} />
    </div>
  );
}
