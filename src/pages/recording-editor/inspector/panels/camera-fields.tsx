/** Fields that camera segments and presets have in common. */

import type { CameraPositionMode, CameraSettings } from '#contracts/capture/camera-bubble';
import { AlignmentButtons } from '#ui-kit/buttons/alignment-buttons.tsx';
import { listOptions } from '#ui-kit/fields/list-options.ts';
import {
  AlignBottomIcon,
  AlignLeftIcon,
  AlignMiddleHIcon,
  AlignMiddleVIcon,
  AlignRightIcon,
  AlignTopIcon,
} from '#ui-kit/icons/editor-icons.tsx';
import { InputSlider } from '#ui-kit/number-fields/input-slider.tsx';
import { ChoiceField } from '../inspector-panel';

/**
 * Props shared by the field groups below, which keep no state of their own. Their controls show
 * values from settings and report an edit as a patch holding just the changed field, such as {
 * scale: 120 }. The owner of the settings must merge that patch, because the other fields are left
 * out of it.
 */
export interface CameraFieldProps {
  settings: CameraSettings;
  onChange: (patch: Partial<CameraSettings>) => void;
}

const SHAPES = ['1:1', '9:16', '16:9'] as const;
/**
 * Keys are the stored modes and values are the button labels. The mode 'screen' also affects other
 * fields: it disables the shape choices and removes the radius slider.
 */
const POSITION_MODES = listOptions<CameraPositionMode>({ canvas: 'Canvas', video: 'Video', screen: 'Screen' });
const VERTICAL_ALIGNMENTS = [
  { value: 'top', icon: () => <AlignTopIcon size={20} /> },
  { value: 'middle', icon: () => <AlignMiddleVIcon size={20} /> },
  { value: 'bottom', icon: () => <AlignBottomIcon size={20} /> },
] as const;
const HORIZONTAL_ALIGNMENTS = [
  { value: 'left', icon: () => <AlignLeftIcon size={20} /> },
  { value: 'center', icon: () => <AlignMiddleHIcon size={20} /> },
  { value: 'right', icon: () => <AlignRightIcon size={20} /> },
] as const;

/**
 * Without hasLabels, both label props are undefined. The type admits just true or nothing, so a
 * caller leaves the prop out to get unlabelled buttons.
 */
export const CameraAlignmentFields = ({ settings, onChange, hasLabels }: CameraFieldProps & { hasLabels?: true }) => (
  <>
    <AlignmentButtons
      label={hasLabels && 'Vertical Alignment'}
      options={VERTICAL_ALIGNMENTS}
      value={settings.verticalAlignment}
      onChange={(verticalAlignment) => onChange({ verticalAlignment })}
    />
    <AlignmentButtons
      label={hasLabels && 'Horizontal Alignment'}
      options={HORIZONTAL_ALIGNMENTS}
      value={settings.horizontalAlignment}
      onChange={(horizontalAlignment) => onChange({ horizontalAlignment })}
    />
  </>
);

/**
 * Scale is stored in percent and passed through unconverted, so 150 on the slider is 150 in the
 * settings. In 'screen' mode the shape choices are disabled, yet the stored shape stays selected.
 */
export const CameraSizeFields = ({ settings, onChange, scaleLabel }: CameraFieldProps & { scaleLabel: string }) => (
  <>
    <InputSlider
      label={scaleLabel}
      unit="%"
      min={50}
      max={200}
      value={settings.scale}
      onChange={(scale) => onChange({ scale })}
    />
    <ChoiceField
      label="Camera Shape"
      options={SHAPES.map((value) => ({ value, label: value, disabled: settings.positionMode === 'screen' }))}
      value={settings.shape}
      onChange={(shape) => onChange({ shape })}
    />
  </>
);

/**
 * Removing the radius slider in 'screen' mode sends no patch, so these fields leave the stored
 * radius as it was.
 */
export const CameraPositionFields = ({ settings, onChange }: CameraFieldProps) => (
  <>
    <ChoiceField
      label="Camera Position"
      options={POSITION_MODES}
      value={settings.positionMode}
      onChange={(positionMode) => onChange({ positionMode })}
    />
    <InputSlider
      label="Padding"
      unit="px"
      max={100}
      value={settings.padding}
      onChange={(padding) => onChange({ padding })}
    />
    {settings.positionMode !== 'screen' && (
      <InputSlider
        label="Radius"
        unit="px"
        max={100}
        value={settings.radius}
        onChange={(radius) => onChange({ radius })}
      />
    )}
  </>
);
