/*
 * Shows the export choices as rows of switchers above one button that starts or cancels an export,
 * and an estimate below it. The form keeps no state: the current values come in through the props,
 * and each choice goes out through onChange as a patch with a single field. The chosen format
 * decides the rest of the form, because a GIF has one frame rate, one resolution and no
 * compression row.
 */
import type { RecordingResolution } from '#contracts/application/preferences';
import type { ExportCompression, ExportSettings } from '#contracts/export/export-scene';
import { formatResolutionLabel } from '#render-model/frame/export-resolutions';
import { ExportEstimateInfo } from '#shared/export/export-estimate-info.tsx';
import { PrimaryButton } from '#ui-kit/buttons/primary-button.tsx';
import { type SegmentOption, Switcher } from '#ui-kit/buttons/segmented-control.tsx';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { listOptions } from '#ui-kit/fields/list-options.ts';
import { Divider } from '#ui-kit/layout/divider.tsx';
import { type ExportEstimate, formatEstimatedSize, formatEstimatedTime } from '../export-estimate';
import { GIF_SETTINGS, GIF_WIDTH_LABEL } from '../export-settings';

const FORMATS = listOptions<ExportSettings['format']>({ mp4: 'MP4', gif: 'GIF' });
const COMPRESSIONS = listOptions<Exclude<ExportCompression, 'share'>>({
  minimal: 'Quality',
  socials: 'Socials',
  web: 'Web',
});
const VIDEO_FRAME_RATES = [30, 60];
/**
 * A GIF has a single size, so the row holds one entry. Its value is the resolution from
 * GIF_SETTINGS, but its label names the width.
 */
const GIF_RESOLUTIONS = [{ value: GIF_SETTINGS.resolution, label: GIF_WIDTH_LABEL }];

interface LabeledSwitcherProps<Value> {
  title: string;
  options: readonly SegmentOption<Value>[];
  selected: Value;
  onSelect: (value: Value) => void;
}

/**
 * Value ties the options, the selected value and the callback together, so the compiler rejects a
 * row whose callback expects another type than its options hold.
 */
function LabeledSwitcher<Value>({ title, options, selected, onSelect }: LabeledSwitcherProps<Value>) {
  return (
    <FieldGroup label={title} labelTone="subtle">
      <Switcher options={options} value={selected} onChange={onSelect} />
    </FieldGroup>
  );
}

interface ExportSettingsFormProps {
  settings: ExportSettings;
  resolutions: readonly RecordingResolution[];
  estimate: Pick<ExportEstimate, 'seconds' | 'megabytes'>;
  isExporting: boolean;
  /**
   * Blocks starting an export, but not cancelling one. With disabled and isExporting both true,
   * the button's condition gives false and "Cancel Export" stays clickable.
   */
  disabled: boolean;
  /**
   * Receives just the field that was chosen, for example { format: 'gif' }. The form doesn't adapt
   * the frame rate or the resolution to a new format, so that is up to the owner of the settings.
   */
  onChange: (changes: Partial<ExportSettings>) => void;
  onToggleExport: () => void;
}

export function ExportSettingsForm(props: ExportSettingsFormProps) {
  const { settings, resolutions, estimate, isExporting, disabled, onChange, onToggleExport } = props;
  const isGif = settings.format === 'gif';
  // An MP4 offers 30FPS and 60FPS, a GIF just the rate from GIF_SETTINGS.
  const frameRates = isGif ? [GIF_SETTINGS.frameRate] : VIDEO_FRAME_RATES;

  return (
    <>
      <LabeledSwitcher
        title="Export As"
        options={FORMATS}
        selected={settings.format}
        onSelect={(format) => onChange({ format })}
      />
      <LabeledSwitcher
        title="Frame Rate"
        options={frameRates.map((value) => ({ value, label: `${value}FPS` }))}
        selected={settings.frameRate}
        onSelect={(frameRate) => onChange({ frameRate })}
      />
      <LabeledSwitcher
        title="Resolution"
        options={isGif ? GIF_RESOLUTIONS : resolutions.map((value) => ({ value, label: formatResolutionLabel(value) }))}
        selected={settings.resolution}
        onSelect={(resolution) => onChange({ resolution })}
      />
      {!isGif && (
        <LabeledSwitcher
          title="Compression"
          options={COMPRESSIONS}
          selected={settings.compression}
          onSelect={(compression) => onChange({ compression })}
        />
      )}
      <Divider tone="soft" />
      <PrimaryButton disabled={disabled && !isExporting} onClick={onToggleExport}>
        {isExporting ? 'Cancel Export' : 'Export File'}
      </PrimaryButton>
      <ExportEstimateInfo time={formatEstimatedTime(estimate.seconds)} size={formatEstimatedSize(estimate.megabytes)} />
    </>
  );
}
