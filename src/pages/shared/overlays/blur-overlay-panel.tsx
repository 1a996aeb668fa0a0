/*
 * Builds the settings column for a selected blur layer, with sliders for pixel size and corner
 * radius and, unless switched off, a choice of animation. The layer comes in through props and no
 * copy is kept here: a control sends a patch with just its own field to the owner, which must pass
 * the changed layer back for the new value to show. Title, back, delete and align controls are
 * left to LayerPanel.
 */
import type { BlurOverlay } from '#contracts/project/overlays';
import { clamp } from '#render-model/base/numbers';
import { Switcher } from '#ui-kit/buttons/segmented-control.tsx';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { Divider } from '#ui-kit/layout/divider.tsx';
import { InputSlider } from '#ui-kit/number-fields/input-slider.tsx';
import { BLUR_OVERLAY_ANIMATION_OPTIONS } from './animation-options';
import { LayerPanel, type LayerPanelProps } from './layer-panel';

interface BlurOverlayPanelProps extends Pick<LayerPanelProps, 'onAlign' | 'selectionCount'> {
  selectedBlurOverlay: BlurOverlay;
  onSetBlurOverlayEditing?: ((isEditing: boolean) => void) | undefined;
  onUpdateSelectedBlurOverlay?: ((patch: Partial<BlurOverlay>) => void) | undefined;
  onDeleteSelectedBlurOverlay?: (() => void) | undefined;
  showAnimation?: boolean;
}

/**
 * The defaults stand in for missing fields and, like the rounding and clamping below, affect what
 * is shown, not what is stored. A stored pixel size of 2.6 shows as 4 and stays 2.6 until the
 * slider reports a value.
 */
export function BlurOverlayPanel({
  selectedBlurOverlay: { pixelSize = 14, cornerRadius = 0, animationStyle = 'fade' },
  onSetBlurOverlayEditing,
  onUpdateSelectedBlurOverlay: update,
  onDeleteSelectedBlurOverlay,
  showAnimation = true,
  ...panel
}: BlurOverlayPanelProps) {
  return (
    <LayerPanel
      {...panel}
      title="Blur Settings"
      onBack={() => onSetBlurOverlayEditing?.(false)}
      onDelete={onDeleteSelectedBlurOverlay}
    >
      <InputSlider
        label="Pixel Size"
        min={4}
        max={40}
        value={clamp(Math.round(pixelSize), 4, 40)}
        onChange={(value) => update?.({ pixelSize: Math.round(value) })}
      />
      <InputSlider
        label="Radius"
        max={64}
        value={clamp(Math.round(cornerRadius), 0, 64)}
        onChange={(value) => update?.({ cornerRadius: Math.round(value) })}
      />
      {showAnimation && (
        <>
          <Divider tone="soft" />
          <FieldGroup label="Animation">
            <Switcher
              options={BLUR_OVERLAY_ANIMATION_OPTIONS}
              value={animationStyle}
              onChange={(style) => update?.({ animationStyle: style })}
            />
          </FieldGroup>
        </>
      )}
    </LayerPanel>
  );
}
