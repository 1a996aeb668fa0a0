/*
 * Shows the settings of a single layer on a title card and writes changes back through the card
 * actions. The panel binds the card's and layer's ids into one `change` function, which the text
 * or image fields call with partial patches. Imported images are scaled down to the room that the
 * card leaves, and typed sizes keep the proportions of the visible part of the image. Alignment
 * takes its own path, because it also has to reset a dragged position.
 */
import type { Size } from '#contracts/base/geometry';
import type { FillerBlock, FillerImageLayer, FillerLayer, FillerTextLayer } from '#contracts/project/filler-block';
import { croppedAspectOf } from '#render-model/overlays/image-crop';
import { TITLE_CARD_DEFAULTS } from '#render-model/title-cards/title-card-layers';
import { getTitleCardArea } from '#render-model/title-cards/title-card-layout';
import type { ImportedImage } from '#shared/images/import-user-image-file.ts';
import { ImageAnimationRow, TextAnimationRow } from '#shared/overlays/animation-rows.tsx';
import { ImageButton } from '#shared/overlays/image-button.tsx';
import { LayerPanel } from '#shared/overlays/layer-panel.tsx';
import { TextContentField, TextStyleFields, TextWidthRow } from '#shared/overlays/text-style-fields.tsx';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { FieldRow } from '#ui-kit/layout/stacks.tsx';
import { DimensionInput } from '#ui-kit/number-fields/dimension-input.tsx';
import { getActions } from '../../actions/editor-actions';
import type { LayerPatch } from '../../document/card-edits';
import { getCanvasDimensions } from '../../document/derived';
import type { RecordingProjectState } from '../../document/recording-project';
import type { Editor } from '../../editor/editor';
import { useShallowEditorState } from '../../editor/use-editor-state';
import { SoftDivider } from '../inspector-panel';
import { LayerAlignmentButtons } from '../layer-alignment-buttons';
import { useHasNewText } from '../use-has-new-text';

/**
 * Limits an image at import, whereas the next constant limits what can be typed later. A user can
 * therefore enlarge an image beyond its imported size.
 */
const LONGEST_IMPORTED_SIDE_PX = 800;
const LONGEST_SIDE_PX = 7680;

/**
 * Rounds to whole pixels, but never to 0, so a very narrow image keeps a side of at least 1 pixel.
 */
const toPixels = (length: number) => Math.max(1, Math.round(length));

/**
 * Returns the room for an image inside the card's margins, where its handles can be reached. A minimum size prevents
 * tiny images on cards with wide margins.
 */
function getRoom(document: RecordingProjectState, card: FillerBlock): Size {
  const { width, height, inset } = getTitleCardArea(card, getCanvasDimensions(document));
  const { imageSize } = TITLE_CARD_DEFAULTS;
  // A card 608 pixels wide with an inset of 24 leaves 560. With an inset of 300 only 8 would be
  // left, so the minimum applies.
  return { width: Math.max(imageSize, width - 2 * inset), height: Math.max(imageSize, height - 2 * inset) };
}

interface LayerFieldsProps<Layer> {
  layer: Layer;
  onChange: (patch: LayerPatch) => void;
}

/**
 * An unset width arrives as null, but the layer stores it as `undefined`, hence the conversion.
 */
const TextLayerFields = ({ layer, onChange, isNew }: LayerFieldsProps<FillerTextLayer> & { isNew: boolean }) => (
  <>
    <TextWidthRow width={layer.width} onChange={(width) => onChange({ width: width ?? undefined })} />
    <TextContentField
      name="Text layer content"
      text={layer.text}
      isNew={isNew}
      onChange={(text) => onChange({ text })}
    />
    <TextStyleFields style={layer} onChange={onChange} />
    <SoftDivider />
    <TextAnimationRow layer={layer} onChange={onChange} />
  </>
);

function ImageLayerFields({ layer, onChange, room }: LayerFieldsProps<FillerImageLayer> & { room: Size }) {
  function showImage({ src, width, height }: ImportedImage): void {
    const longest = LONGEST_IMPORTED_SIDE_PX / Math.max(width, height);
    // The smallest factor wins, so that both sides fit, and 1 keeps small images from being
    // enlarged. In a room 560 wide and high enough, 1600 × 1200 gives 0.5 from the import limit
    // and 0.35 from the width, so the image becomes 560 × 420.
    const scale = Math.min(1, longest, room.width / width, room.height / height);
    const size = { width: toPixels(width * scale), height: toPixels(height * scale) };
    // The crop belonged to the previous image and would cut the new one at an unrelated place. The
    // unscaled size is stored along with the scaled one.
    onChange({ src, ...size, sourceWidth: width, sourceHeight: height, crop: undefined });
  }

  function resize(side: keyof Size, length: number): void {
    // Uses the proportions after cropping, so the visible part is not distorted. At an aspect of
    // 4:3, typing a width of 200 sets the height to 150.
    const aspect = croppedAspectOf(layer);
    const other =
      aspect && (side === 'width' ? { height: toPixels(length / aspect) } : { width: toPixels(length * aspect) });
    // Without a known aspect, just the typed side changes.
    onChange({ [side]: toPixels(length), ...(other || {}) });
  }

  const sideInput = (side: keyof Size, prefix: string) => (
    <DimensionInput
      prefix={prefix}
      unit="px"
      min={1}
      max={LONGEST_SIDE_PX}
      value={toPixels(layer[side])}
      onChange={(length) => resize(side, length)}
    />
  );
  return (
    <>
      <FieldGroup label="Image">
        <ImageButton src={layer.src} onImport={showImage} />
      </FieldGroup>
      <FieldGroup label="Size">
        <FieldRow>
          {sideInput('width', 'W')}
          {sideInput('height', 'H')}
        </FieldRow>
      </FieldGroup>
      <SoftDivider />
      <ImageAnimationRow layer={layer} onChange={onChange} keepsSettings />
    </>
  );
}

/** Settings of one text or image on a title card. */
export function CardLayerPanel({ editor, card, layer }: { editor: Editor; card: FillerBlock; layer: FillerLayer }) {
  const { id } = card;
  const { cards } = getActions(editor);
  // `getRoom` builds a new object each time, so the result has to be compared by its width and
  // height and not by identity.
  const room = useShallowEditorState(editor, ({ document }) => getRoom(document, card));
  const isNew = useHasNewText(editor);
  // Text and image fields share this function. It sends only the changed fields, so the rest of
  // the layer stays as it is.
  const change = (patch: LayerPatch) => cards.updateLayer(id, layer.id, patch);
  // Clears the position that the layer was dragged to, which would override the alignment.
  const align = (patch: LayerPatch) => change({ ...patch, positionX: undefined, positionY: undefined });
  return (
    <LayerPanel
      title={layer.type === 'text' ? 'Text Settings' : 'Image Block'}
      onBack={cards.clearLayerSelection}
      onDelete={() => cards.removeLayer(id, layer.id)}
    >
      <LayerAlignmentButtons
        onAlignVertical={(verticalAlignment) => align({ verticalAlignment })}
        onAlignHorizontal={(horizontalAlignment) => align({ horizontalAlignment })}
      />
      {layer.type === 'text' ? (
        <TextLayerFields layer={layer} onChange={change} isNew={isNew} />
      ) : (
        <ImageLayerFields layer={layer} onChange={change} room={room} />
      )}
    </LayerPanel>
  );
}
