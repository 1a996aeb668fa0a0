/*
 * Puts editable frames over the texts and pictures of the title card that the stage currently
 * shows. Layers are laid out in units of the composition, scaled to CSS pixels, and then moved by
 * a transform for their animation. Gestures go the other way: pixels are turned back into
 * fractions or composition units before `updateLayer` gets them. The stage's store holds what the
 * gestures share: the typed layer, the frozen animation time and the draft of a move.
 */
import { type PointerEvent, useEffect, useMemo } from 'react';
import type { Point, Rectangle } from '#contracts/base/geometry';
import type { FillerBlock, FillerLayer } from '#contracts/project/filler-block';
import { useStore } from '#page-services/store';
import { getBidirectionalImageAnimationRenderState } from '#render-model/overlays/image-animation';
import { getFillerTextAnimationStateForSegment } from '#render-model/text/text-animation';
import { getFillerLayers, TITLE_CARD_DEFAULTS } from '#render-model/title-cards/title-card-layers';
import {
  getTitleCardArea,
  layoutFillerImage,
  layoutFillerText,
  type TitleCardArea,
} from '#render-model/title-cards/title-card-layout';
import type { BoxHandle } from '#shared/boxes/box-resize.ts';
import { centerOf, toFractions } from '#shared/boxes/unit-geometry.ts';
import { getActions } from '../../actions/editor-actions';
import { updateCardLayer } from '../../document/card-edits';
import { useSelection } from '../../editor/use-editor-state';
import { InlineTextField } from './inline-text-field';
import { boxStyle, type LayerProps } from './layer-props';
import styles from './layers.module.css';
import { OverlayFrame } from './overlay-frame';
import { PictureFrame } from './picture-frame';
import { resizeSideways } from './resize-sideways';
import { SnapGuideLines } from './snap-guide-lines';
import { useLayerDrag, useSnapDrag } from './use-layer-drag';

/** Smallest side of an image, in units of the composition. */
const SMALLEST_IMAGE = 20;

/**
 * Created at the first text layer and then shared by all cards.
 */
let measurer: OffscreenCanvasRenderingContext2D | undefined;

/** Returns the area of a layer without its animation, in CSS pixels. */
function layOutLayer(layer: FillerLayer, area: TitleCardArea, scale: number) {
  const scaled = ({ x, y, width, height }: Rectangle) => ({
    x: x * scale,
    y: y * scale,
    width: width * scale,
    height: height * scale,
  });
  // Pictures return before a canvas context is needed. Their `text` of null is also what excludes
  // them from the search for the main text.
  if (layer.type === 'image') return { layer, box: scaled(layoutFillerImage(layer, area)), text: null };
  measurer ??= new OffscreenCanvas(1, 1).getContext('2d')!;
  const text = layoutFillerText(measurer, layer, area);
  const { center, boxWidth: width, startY: y, lines, lineHeight } = text;
  // The layout gives the centre but CSS needs the left edge. With a centre at 400, a width of 200
  // and three lines of 40, the box starts at 300 and is 120 high; at a scale of 0.5, that becomes
  // 150 and 60 pixels.
  return { layer, text, box: scaled({ x: center.x - width / 2, y, width, height: lines.length * lineHeight }) };
}

/**
 * Returns the CSS transform for a layer's animation. Text that appears in pieces uses that of its first piece.
 * Undefined at rest, because the handles of a transformed box can't lie above other boxes.
 */
function getTransform(
  { layer, text }: ReturnType<typeof layOutLayer>,
  elapsed: number,
  duration: number,
  scale: number,
) {
  // Never negative: at 3.1 seconds into a card of 3 seconds, 0 remains.
  const remaining = Math.max(0, duration - elapsed);
  const state =
    layer.type === 'image'
      ? getBidirectionalImageAnimationRenderState(layer, elapsed, remaining)
      : getFillerTextAnimationStateForSegment(layer, elapsed, remaining, {
          index: 0,
          segmentCount: text?.tokens.length ?? 1,
        });
  const { translateX: x, translateY: y } = state;
  if (x === 0 && y === 0 && state.scale === 1) return undefined;
  // The shift is in units of the composition and needs the preview's scale, while `state.scale` is
  // a plain factor. A shift of 40 at a preview scale of 0.5 gives 20px.
  return `translate(${x * scale}px, ${y * scale}px) scale(${state.scale})`;
}

export function TitleCardLayers(props: LayerProps) {
  const card = useStore(props.stage, (state) => state.card?.filler);
  // The key mounts the layers anew for another card, so the cleanup below also runs when one card
  // directly follows another.
  return card && <CardLayers key={card.id} {...props} card={card} />;
}

/** Boxes for editing the texts and pictures of the current title card. */
function CardLayers({ editor, stage, geometry, card }: LayerProps & { card: FillerBlock }) {
  const { selectedFillerBlockId, selectedFillerLayer } = useSelection(editor);
  const typedLayerId = useStore(stage, (state) => state.typedLayerId);
  const shift = useStore(stage, (state) => state.cardShift);
  // The frozen time wins over the running one. `??` matters here, because a freeze at 0 seconds is
  // valid.
  const elapsed = useStore(stage, (state) => state.frozenOffsetSeconds ?? state.card?.offsetSeconds ?? 0);
  const startDrag = useLayerDrag(editor);
  const [guides, startSnapDrag] = useSnapDrag(editor);
  // Ends typing when the card disappears, because a text field that is removed with its card gets no `blur` event.
  useEffect(() => () => stage.update({ typedLayerId: null, frozenOffsetSeconds: null }), [stage]);

  const { cards } = getActions(editor);
  const size = { width: geometry.canvas.width, height: geometry.canvas.height };
  // CSS pixels per unit of the composition: a canvas 960 pixels wide that shows 1920 units gives
  // 0.5.
  const scale = size.width / geometry.logicalSize.width;
  const area = useMemo(() => getTitleCardArea(card, geometry.logicalSize), [card, geometry.logicalSize]);
  // The layout doesn't depend on `elapsed`, so the progress of an animation alone doesn't measure
  // the texts again.
  const placed = useMemo(
    () => getFillerLayers(card).map((layer) => layOutLayer(layer, area, scale)),
    [card, area, scale],
  );
  // The first text in layer order, or undefined on a card with pictures only. `startMove` compares
  // it by identity, which works because both come from `placed`.
  const mainText = placed.find(({ text }) => text)?.layer;

  function startMove(layer: FillerLayer, box: Rectangle, press: PointerEvent): void {
    // Turns a centre in CSS pixels into fractions of the canvas: (480, 135) on 960 × 540 becomes
    // 0.5 and 0.25.
    const positionOf = (center: Point) => {
      const { x, y } = toFractions(center, size);
      return { positionX: x, positionY: y };
    };
    const move = (center: Point) => cards.updateLayer(card.id, layer.id, positionOf(center));
    // While the main text is dragged, its position exists only as a draft on the stage, and
    // `updateLayer` is called once, at the release. Other layers are updated at each movement.
    const draftMove = (center: Point) =>
      stage.update({ draft: (document) => updateCardLayer(document, card.id, layer.id, positionOf(center)) });
    // Selects at the press, because a click without real movement never reaches `onMove`.
    cards.selectLayer(card.id, layer.id);
    // Box, bounds, padding and targets must all be in CSS pixels. The layer itself is left out of
    // the targets, or it would snap to its own old place.
    startSnapDrag(press, {
      box,
      bounds: size,
      padding: area.inset * scale,
      targets: placed.filter((other) => other.layer !== layer).map((other) => ({ id: other.layer.id, ...other.box })),
      ...(layer === mainText ? { onMove: draftMove, onRelease: move } : { onMove: move }),
      // Without this, the draft would stay on the stage after the drag.
      onEnd: () => stage.update({ draft: null }),
    });
  }

  /** Stops the card's animations while the button is pressed, so that no layer moves away from the pointer. */
  function freezeUntilRelease({ button }: PointerEvent): void {
    if (button !== 0) return;
    // One abort removes all three listeners, whichever event comes first.
    const held = new AbortController();
    const resumeAnimations = () => {
      held.abort();
      stage.update({ frozenOffsetSeconds: null });
    };
    // Listens on the window, because the button may be released outside the card. `blur` covers a
    // window that loses the focus during the press.
    for (const type of ['pointerup', 'pointercancel', 'blur'])
      addEventListener(type, resumeAnimations, { signal: held.signal });
    stage.update({ frozenOffsetSeconds: elapsed });
  }

  const startTextResize = (layer: FillerLayer, box: Rectangle, handle: BoxHandle, press: PointerEvent) =>
    startDrag(press, {
      // `travel` is applied to the box as it was at the press, so movements don't add up twice. A
      // width of 240 pixels at a scale of 0.5 is stored as 480 units, and the centre as a fraction
      // of the canvas. No height is stored, since it follows from the number of lines.
      onMove(travel) {
        const { width, centerX } = resizeSideways(box, handle, travel.x);
        cards.updateLayer(card.id, layer.id, { width: width / scale, positionX: centerX / size.width });
      },
    });

  // The freeze needs the capture phase: a drag stops the propagation of its press, so a bubbling
  // handler here would miss it.
  return (
    <div className={styles.layer} onPointerDownCapture={freezeUntilRelease}>
      <div className={styles.canvas} style={boxStyle({ ...geometry.canvas, x: geometry.canvas.x + shift * scale })}>
        {placed.map((item) => {
          const { layer, box, text } = item;
          const isSelected = card.id === selectedFillerBlockId && layer.id === selectedFillerLayer;
          const isTyping = layer.id === typedLayerId;
          // The transform is dropped during typing, so the text field stays at the layer's resting
          // place.
          const frame = {
            box,
            transform: isTyping ? undefined : getTransform(item, elapsed, card.duration, scale),
            isSelected,
            isEditable: isSelected,
            isTyping,
            onOpen: () => cards.selectLayer(card.id, layer.id),
            onPress: (press: PointerEvent) => startMove(layer, box, press),
          };
          if (layer.type === 'image') {
            // A resized picture arrives in fractions: 0.25 of an area 1920 wide is stored as 480.
            // A result of 10 is raised to the smallest side, 20. The crop is only written if the
            // resize passes one.
            return (
              <PictureFrame
                key={layer.id}
                {...frame}
                editor={editor}
                label="Title card image"
                picture={layer}
                area={{ x: 0, y: 0, ...size }}
                smallest={{ width: SMALLEST_IMAGE * scale, height: SMALLEST_IMAGE * scale }}
                onResize={(resized, crop) =>
                  cards.updateLayer(card.id, layer.id, {
                    width: Math.max(SMALLEST_IMAGE, Math.round(resized.width * area.width)),
                    height: Math.max(SMALLEST_IMAGE, Math.round(resized.height * area.height)),
                    positionX: centerOf(resized).x,
                    positionY: centerOf(resized).y,
                    ...(crop && { crop }),
                  })
                }
              />
            );
          }
          // The text field exists only during typing. A layer with its own width keeps it;
          // otherwise the field starts at the measured width and can grow up to `maxTextWidth`.
          return (
            <OverlayFrame
              key={layer.id}
              {...frame}
              label="Title card text"
              isText
              onStartTyping={() => stage.update({ typedLayerId: layer.id })}
              onHandlePress={(handle, press) => startTextResize(layer, box, handle, press)}
            >
              {isTyping && text && (
                <InlineTextField
                  editor={editor}
                  label="Title card text content"
                  text={layer.text}
                  placeholder={TITLE_CARD_DEFAULTS.text}
                  style={{
                    // The font is set in the composition's units and then scaled, so that lines break as on the canvas.
                    font: text.font.replace('px ', `px/${text.lineHeight}px `),
                    textAlign: text.textAlign,
                    direction: text.direction,
                    color: text.textColor,
                    scale,
                    maxWidth: text.maxTextWidth,
                    ...(layer.width ? { width: text.boxWidth } : { minWidth: text.boxWidth }),
                  }}
                  onChangeText={(typed) => cards.updateLayer(card.id, layer.id, { text: typed })}
                  onStopTyping={() => stage.update({ typedLayerId: null })}
                />
              )}
            </OverlayFrame>
          );
        })}
        <SnapGuideLines guides={guides} />
      </div>
    </div>
  );
}
