import type { Size } from '#contracts/base/geometry';
import type { FillerImageLayer, FillerLayer, FillerTextLayer } from '#contracts/project/filler-block';
import { croppedAspectOf } from '#render-model/overlays/image-crop';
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
import { type PanelProps, SoftDivider } from '../inspector-panel';
import { LayerAlignmentButtons } from '../layer-alignment-buttons';
import { useHasNewText } from '../use-has-new-text';

const LONGEST_IMPORTED_SIDE_PX = 800;
const LONGEST_SIDE_PX = 7680;

interface LayerFieldsProps<Layer> {
  layer: Layer;
  onChange: (patch: LayerPatch) => void;
}

const toPixels = (length: number) => Math.max(1, Math.round(length));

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

function ImageLayerFields({ layer, onChange }: LayerFieldsProps<FillerImageLayer>) {
  function showImage({ src, width, height }: ImportedImage): void {
    const scale = Math.min(1, LONGEST_IMPORTED_SIDE_PX / Math.max(width, height));
    const size = { width: toPixels(width * scale), height: toPixels(height * scale) };
    onChange({ src, ...size, sourceWidth: width, sourceHeight: height, crop: undefined });
  }

  function resize(side: keyof Size, length: number): void {
    const aspect = croppedAspectOf(layer);
    const other =
      aspect && (side === 'width' ? { height: toPixels(length / aspect) } : { width: toPixels(length * aspect) });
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

/** One text or picture of a title card. */
export function CardLayerPanel({ editor, id, layer }: PanelProps & { layer: FillerLayer }) {
  const { cards } = getActions(editor);
  const isNew = useHasNewText(editor);
  const change = (patch: LayerPatch) => cards.updateLayer(id, layer.id, patch);
  // A place that the layer was dragged to would win over any alignment.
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
        <ImageLayerFields layer={layer} onChange={change} />
      )}
    </LayerPanel>
  );
}
