import type { CropRegion, CropTarget, Size } from '#contracts/base/geometry';
import { clamp } from '#render-model/base/numbers';
import { PrimaryButton } from '#ui-kit/buttons/primary-button.tsx';
import { SecondaryButton } from '#ui-kit/buttons/secondary-button.tsx';
import { Switcher } from '#ui-kit/buttons/segmented-control.tsx';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { Divider } from '#ui-kit/layout/divider.tsx';
import { PanelHeader } from '#ui-kit/layout/panel-header.tsx';
import { FieldRow, PanelColumn } from '#ui-kit/layout/stacks.tsx';
import { DimensionInput } from '#ui-kit/number-fields/dimension-input.tsx';

interface CropPanelProps {
  /** Size of the cropped video or image in pixels. */
  videoDimensions?: Size | null | undefined;
  /** Size in which the crop is displayed and entered, if that isn't pixels. */
  displayDimensions?: Size | null | undefined;
  cropRegion: CropRegion | null | undefined;
  onCropChange?: ((region: CropRegion | null) => void) | undefined;
  onExitCropMode?: (() => void) | undefined;
  onClosePanel: () => void;
  showHeader?: boolean;
  cropTarget?: CropTarget | undefined;
  onCropTargetChange?: ((target: CropTarget) => void) | undefined;
  cropTargetLabels?: Record<CropTarget, string>;
}

const DEFAULT_SIZE: Size = { width: 1920, height: 1080 };
const WHOLE: CropRegion = { x: 0, y: 0, width: 1, height: 1 };

/** Panel with the size of the crop, shown while the user is cropping. */
export function CropPanel({
  videoDimensions,
  displayDimensions,
  cropRegion,
  onCropChange,
  onExitCropMode,
  onClosePanel,
  showHeader = true,
  cropTarget,
  onCropTargetChange,
  cropTargetLabels = { screenshot: 'Screenshot', canvas: 'Canvas' },
}: CropPanelProps) {
  const size = displayDimensions ?? videoDimensions ?? DEFAULT_SIZE;
  const region = cropRegion ?? WHOLE;

  const sideInput = (prefix: string, start: 'x' | 'y', side: 'width' | 'height') => {
    const shown = Math.round(region[side] * size[side]);
    return (
      <DimensionInput
        prefix={prefix}
        value={shown}
        max={size[side]}
        onChange={(typed) => {
          const share = Math.min(typed, size[side]) / size[side];
          onCropChange?.({ ...region, [start]: clamp(region[start], 0, 1 - share), [side]: share });
        }}
      />
    );
  };

  return (
    <PanelColumn>
      {showHeader && (
        <>
          <PanelHeader title="Crop" onClose={onClosePanel} />
          <Divider tone="soft" />
        </>
      )}
      {cropTarget && onCropTargetChange && (
        <FieldGroup label="Crop Area">
          <Switcher<CropTarget>
            options={[
              { value: 'screenshot', label: cropTargetLabels.screenshot },
              { value: 'canvas', label: cropTargetLabels.canvas },
            ]}
            value={cropTarget}
            onChange={onCropTargetChange}
          />
        </FieldGroup>
      )}
      <FieldGroup label="Crop Dimensions">
        <FieldRow>
          {sideInput('W', 'x', 'width')}
          {sideInput('H', 'y', 'height')}
        </FieldRow>
      </FieldGroup>
      <Divider tone="soft" />
      <FieldRow style={{ gap: 10 }}>
        <SecondaryButton onClick={() => onCropChange?.(null)}>Reset</SecondaryButton>
        <PrimaryButton onClick={() => onExitCropMode?.()}>Apply</PrimaryButton>
      </FieldRow>
    </PanelColumn>
  );
}
