/*
 * Builds the settings panels for shapes, texts and freehand annotations on a shared `LayerPanel`.
 * The panels keep no state: they read their values from `layer`, fit them to the range of the
 * fields, and send changes through `onUpdate`. A change holds only the properties that were
 * edited, so that several selected layers can take it over without losing their other settings.
 */
import type { AnnotationLayer, CaptureTextLayer, ShapeOverlay } from '#contracts/project/capture-manifest';
import { clamp } from '#render-model/base/numbers';
import { ColorField } from '#shared/color/color-field.tsx';
import { LayerPanel, type LayerPanelProps } from '#shared/overlays/layer-panel.tsx';
import {
  TextBackgroundRow,
  TextContentField,
  TextStyleFields,
  TextWidthRow,
} from '#shared/overlays/text-style-fields.tsx';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { Divider } from '#ui-kit/layout/divider.tsx';
import { InputSlider } from '#ui-kit/number-fields/input-slider.tsx';
import { NumberInput } from '#ui-kit/number-fields/number-input.tsx';
import {
  CAPTURE_ANNOTATION_BRUSH,
  DEFAULT_CAPTURE_GLOBAL_COLOR,
  DEFAULT_SHAPE_STROKE_WIDTH,
  normalizeCaptureHexColor,
} from '../document/capture-defaults';
import type { AnnotationEdit, LayerPatch } from '../document/layers';
import { isLineShape } from '../geometry/line-geometry';
import { captureTools } from '../tools/capture-tools';

/** Props of a layer panel. The panel shows the first selected layer, and its changes apply to all of them. */
interface PanelProps<Layer, Change = LayerPatch<Layer>> extends Omit<LayerPanelProps, 'title' | 'children'> {
  layer: Layer;
  /**
   * Takes a partial change. Annotations use their own type for it, because their colour and brush
   * lie inside the layer's `data`.
   */
  onUpdate: (change: Change) => void;
}

const FALLBACK_STROKE_COLOR = '#FF453A';
/**
 * Upper end of the slider, not of the stored value: a stroke of 30 is shown as 24, but the
 * clamping alone doesn't change the layer.
 */
const WIDEST_STROKE_PX = 24;
const LARGEST_BRUSH_PX = 16;

/**
 * Offers different fields by shape. Lines have no fill, and their stroke can't be removed, since
 * nothing would remain visible. Markers have a fill and a number but no stroke fields. Other
 * shapes have both fill and stroke.
 */
export function CaptureShapePanel({ layer: shape, onUpdate, ...panel }: PanelProps<ShapeOverlay>) {
  const isMarker = shape.kind === 'numbered';
  const isLine = isLineShape(shape);
  // The default of `title` reads `label`, which must therefore be destructured first.
  const { label, title = label } = captureTools[shape.kind];
  // Also stands in for a missing fill: the empty fill field shows this colour, and opening the
  // field fills the shape with it.
  const strokeColor = normalizeCaptureHexColor(shape.color, FALLBACK_STROKE_COLOR);
  const hasFill = Boolean(shape.fillColor);
  // A width of 0 means no stroke, while the colour is kept. Choosing a stroke colour then also
  // sets the default width, without which the new colour would stay invisible.
  const hasStroke = shape.strokeWidth > 0;
  const createRemoveAction = (ariaLabel: string, change: LayerPatch<ShapeOverlay>) => ({
    ariaLabel,
    onClick: () => onUpdate(change),
  });

  return (
    <LayerPanel {...panel} title={title}>
      {!isLine && (
        <FieldGroup label="Fill Color">
          <ColorField
            title="Fill color"
            side="left"
            showEyedropper
            color={normalizeCaptureHexColor(shape.fillColor, strokeColor)}
            isEmpty={!hasFill}
            trailingAction={hasFill ? createRemoveAction('Remove fill', { fillColor: null }) : undefined}
            onOpen={hasFill ? undefined : () => onUpdate({ fillColor: strokeColor })}
            onColorChange={(fillColor) => onUpdate({ fillColor })}
          />
        </FieldGroup>
      )}
      {isMarker ? (
        <NumberInput
          label="Number"
          unit=""
          min={1}
          max={999}
          value={shape.number ?? 1}
          onChange={(number) => onUpdate({ number })}
        />
      ) : (
        <FieldGroup label="Stroke Color">
          <ColorField
            title="Stroke color"
            side="left"
            showEyedropper
            color={strokeColor}
            isEmpty={!hasStroke}
            trailingAction={hasStroke && !isLine ? createRemoveAction('Remove stroke', { strokeWidth: 0 }) : undefined}
            onColorChange={(color) =>
              onUpdate({ color, ...(!hasStroke && { strokeWidth: DEFAULT_SHAPE_STROKE_WIDTH }) })
            }
          />
        </FieldGroup>
      )}
      {!isMarker && hasStroke && (
        <InputSlider
          label="Stroke"
          min={1}
          max={WIDEST_STROKE_PX}
          value={clamp(Math.round(shape.strokeWidth), 1, WIDEST_STROKE_PX)}
          onChange={(width) => onUpdate({ strokeWidth: Math.round(width) })}
        />
      )}
    </LayerPanel>
  );
}

/**
 * `selectionCount` is taken out of the other props because it also decides whether the content can
 * be edited. With several texts selected, typing would give all of them the same content, so the
 * field is left out.
 */
export function CaptureTextPanel({
  layer: text,
  isNew,
  onUpdate,
  selectionCount = 1,
  ...panel
}: PanelProps<CaptureTextLayer> & { isNew: boolean }) {
  // The width row may report null for no fixed width, which is stored as undefined. The layout
  // then sizes the text by its content.
  return (
    <LayerPanel {...panel} title="Text Settings" selectionCount={selectionCount}>
      <TextWidthRow width={text.width} onChange={(width) => onUpdate({ width: width ?? undefined })} />
      {selectionCount <= 1 && (
        <TextContentField text={text.text} isNew={isNew} onChange={(typed) => onUpdate({ text: typed })} />
      )}
      <TextStyleFields style={text} onChange={onUpdate} />
      <Divider tone="soft" />
      <TextBackgroundRow style={text} onChange={onUpdate} />
    </LayerPanel>
  );
}

export function CaptureAnnotationPanel({
  layer: { data },
  onUpdate,
  ...panel
}: PanelProps<AnnotationLayer, AnnotationEdit>) {
  // The defaults apply to each property separately, so a brush that has only a radius gets an
  // opacity of 1.
  const { radius = CAPTURE_ANNOTATION_BRUSH.radius, opacity = 1 } = data.brush ?? {};
  // `onAlign` comes after the spread so that it overrides the passed handler. The colour shown is
  // that of the first stroke, even if others differ. An opacity of 0.45 appears as 45 and is
  // divided by 100 again on change; a radius of 3.6 appears as 4.
  return (
    <LayerPanel {...panel} title="Annotation" onAlign={undefined}>
      <FieldGroup label="Color">
        <ColorField
          title="Ink color"
          side="left"
          showEyedropper
          color={normalizeCaptureHexColor(data.strokes[0]?.color, DEFAULT_CAPTURE_GLOBAL_COLOR)}
          opacity={clamp(Math.round(opacity * 100), 1, 100)}
          onColorChange={(color) => onUpdate({ color })}
          onOpacityChange={(percent) => onUpdate({ brush: { opacity: percent / 100 } })}
        />
      </FieldGroup>
      <InputSlider
        label="Size"
        min={1}
        max={LARGEST_BRUSH_PX}
        value={clamp(Math.round(radius), 1, LARGEST_BRUSH_PX)}
        onChange={(size) => onUpdate({ brush: { radius: Math.round(size) } })}
      />
    </LayerPanel>
  );
}
