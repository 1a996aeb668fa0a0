/*
 * Puts a frame on a text overlay, lets its side handles change the width, and shows a text field
 * inside it while the user types. The overlay's fractions of the video area become a box in pixels
 * for display, and a resize turns pixels back into fractions before they leave through `onUpdate`.
 * Typed text leaves the same way. While the typing state is set, the frame gets no press handler,
 * so the box can't be moved.
 */
import { type PointerEvent, useState } from 'react';
import type { Rectangle, Size } from '#contracts/base/geometry';
import type { TextOverlay } from '#contracts/project/overlays';
import { clamp } from '#render-model/base/numbers';
import { placeInside } from '#render-model/base/rounded-rectangle';
import {
  getTextOverlayLayout,
  getTextOverlayStyle,
  TEXT_OVERLAY_REFERENCE_HEIGHT,
} from '#render-model/text/text-overlay-style';
import type { BoxHandle } from '#shared/boxes/box-resize.ts';
import type { Editor } from '../../editor/editor';
import { InlineTextField } from './inline-text-field';
import { OverlayFrame } from './overlay-frame';
import { useLayerDrag } from './use-layer-drag';

/**
 * Measured in pixels of the preview, so the smallest stored width depends on the frame: 0.05 for a
 * frame 960 wide, 0.025 for one 1920 wide.
 */
const NARROWEST_PX = 48;

interface InlineTextOverlayEditorProps {
  editor: Editor;
  overlay: TextOverlay;
  /** Area of the video in the preview. */
  frame: Rectangle;
  stageSize: Size;
  isSelected: boolean;
  isEditable: boolean;
  onOpen(): void;
  onPress: ((press: PointerEvent) => void) | undefined;
  onUpdate(patch: Partial<TextOverlay>): void;
}

/** Box of a text overlay. The canvas also draws the text while the user types. The text field only adds the caret. */
export function InlineTextOverlayEditor(props: InlineTextOverlayEditorProps) {
  const { overlay, frame, stageSize, isSelected, isEditable, onOpen, onPress, onUpdate } = props;
  const [isTyping, setIsTyping] = useState(false);
  const startDrag = useLayerDrag(props.editor);
  const box = placeInside(frame, overlay);
  const { font, lineHeight, style } = getTextOverlayLayout(overlay, frame.width, frame.height);

  function startResize(handle: BoxHandle, press: PointerEvent): void {
    const [left, right] = [box.x, box.x + box.width];
    // Read at the reference height, not at the displayed one, because it is subtracted from a
    // width in reference units below.
    const { backgroundPaddingX } = getTextOverlayStyle(overlay, TEXT_OVERLAY_REFERENCE_HEIGHT);
    startDrag(press, {
      onMove({ x: by }) {
        // The limits are the stage, not the video, so the stored x can be negative: with a frame
        // at 100 that is 800 wide, a start of 20 gives -0.1. The side that isn't dragged keeps its
        // place.
        const start = handle === 'w' ? clamp(left + by, 0, right - NARROWEST_PX) : left;
        const end = handle === 'e' ? clamp(right + by, left + NARROWEST_PX, stageSize.width) : right;
        // Scales the width to the reference height. If that height is twice the frame's, a box of
        // 300 px becomes 600 units, and a padding of 20 on both sides leaves a text width of 560.
        // The lower limit of 1 keeps the width positive when the padding uses up the box.
        const referenceWidth = ((end - start) * TEXT_OVERLAY_REFERENCE_HEIGHT) / frame.height;
        onUpdate({
          x: (start - frame.x) / frame.width,
          width: (end - start) / frame.width,
          textWidth: Math.max(1, referenceWidth - 2 * backgroundPaddingX),
        });
      },
    });
  }

  return (
    <OverlayFrame
      label="Text overlay"
      box={box}
      isText
      isSelected={isSelected}
      isEditable={isEditable}
      isTyping={isTyping}
      cornerRadius={style.backgroundEnabled ? style.backgroundRadius : 0}
      onOpen={onOpen}
      onStartTyping={() => setIsTyping(true)}
      onPress={isTyping ? undefined : onPress}
      onHandlePress={startResize}
    >
      {isTyping && (
        <InlineTextField
          editor={props.editor}
          label="Text overlay content"
          text={overlay.text}
          style={{
            font: font.replace('px ', `px/${lineHeight}px `),
            textAlign: style.textAlign,
            color: 'transparent',
            caretColor: style.color,
            padding: `${style.backgroundPaddingY}px ${style.backgroundPaddingX}px`,
            maxWidth: frame.width,
            ...(overlay.textWidth ? { width: box.width } : { minWidth: box.width }),
          }}
          onChangeText={(text) => onUpdate({ text })}
          onStopTyping={() => setIsTyping(false)}
        />
      )}
    </OverlayFrame>
  );
}
