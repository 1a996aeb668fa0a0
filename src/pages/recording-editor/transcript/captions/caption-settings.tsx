/*
 * Lays out the settings panel for the style of the captions. The active preset is read from the
 * document and handed down to the fields, which send their edits back as patches through one
 * shared function. That function writes the merged preset to the document and also starts a draft
 * name, so that the changed style can be saved as a new preset. Picking a finished preset bypasses
 * it and therefore starts no draft.
 */
import type { SubtitlePreset } from '#contracts/project/subtitles';
import { ColorField } from '#shared/color/color-field.tsx';
import { FontFields } from '#shared/overlays/text-style-fields.tsx';
import { Switcher } from '#ui-kit/buttons/segmented-control.tsx';
import { ToggleRow } from '#ui-kit/buttons/toggle-row.tsx';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { listOptions } from '#ui-kit/fields/list-options.ts';
import { Divider } from '#ui-kit/layout/divider.tsx';
import { PanelHeader } from '#ui-kit/layout/panel-header.tsx';
import { PanelColumn } from '#ui-kit/layout/stacks.tsx';
import { NumberInput } from '#ui-kit/number-fields/number-input.tsx';
import type { Editor } from '../../editor/editor';
import { useDocument } from '../../editor/use-editor-state';
import { getTranscriptActions } from '../transcript-actions';
import { HexColorField } from './hex-color-field';
import { SelectedPreset, type SelectedPresetProps } from './selected-preset';

const BOLD = 700;
/**
 * The values are booleans so that a choice can be stored in the preset's uppercase field as it is.
 */
const CASES = [
  { value: false, label: 'As Typed' },
  { value: true, label: 'Uppercase' },
];
const HIGHLIGHT_MODES = listOptions<NonNullable<SubtitlePreset['highlightMode']>>({
  progressive: 'Progressive',
  single: 'Single',
});

interface StyleFieldsProps {
  preset: SubtitlePreset;
  /**
   * Takes just the fields that change. The rest of the preset is filled in from the document.
   */
  change(patch: Partial<SubtitlePreset>): void;
}

function TextFields({ preset, change }: StyleFieldsProps) {
  return (
    <FieldGroup label="Text">
      <FontFields style={preset} onChange={change} defaultWeight={BOLD} />
      <HexColorField title="Font color" unit="fill" color={preset.color} onChange={(color) => change({ color })} />
      <Switcher options={CASES} value={Boolean(preset.uppercase)} onChange={(uppercase) => change({ uppercase })} />
    </FieldGroup>
  );
}

function EffectFields({ preset, change }: StyleFieldsProps) {
  // A missing flag counts as on for stroke and highlight but as off for the background, which
  // matches the swatch. The toggles store the opposite of the resolved value, so the first click
  // on a preset without strokeEnabled stores false, not true.
  const { strokeEnabled = true, highlightEnabled = true, backgroundEnabled = false } = preset;
  return (
    <>
      <ToggleRow label="Stroke" enabled={strokeEnabled} onToggle={() => change({ strokeEnabled: !strokeEnabled })}>
        <NumberInput
          label="Stroke width"
          showLabel={false}
          unit="px"
          max={20}
          value={preset.strokeWidth}
          onChange={(strokeWidth) => change({ strokeWidth })}
        />
        <HexColorField
          title="Stroke color"
          color={preset.strokeColor}
          onChange={(strokeColor) => change({ strokeColor })}
        />
      </ToggleRow>
      <Divider tone="soft" />
      <ToggleRow
        label="Highlight"
        enabled={highlightEnabled}
        onToggle={() => change({ highlightEnabled: !highlightEnabled })}
      >
        <Switcher
          options={HIGHLIGHT_MODES}
          // Captions without this setting are drawn in the mode "single".
          value={preset.highlightMode ?? 'single'}
          onChange={(highlightMode) => change({ highlightMode })}
        />
        <HexColorField
          title="Highlight color"
          color={preset.highlightColor}
          onChange={(highlightColor) => change({ highlightColor })}
        />
      </ToggleRow>
      <Divider tone="soft" />
      <ToggleRow
        label="Background"
        enabled={backgroundEnabled}
        onToggle={() => change({ backgroundEnabled: !backgroundEnabled })}
      >
        <ColorField
          title="Background color"
          side="left"
          color={preset.backgroundColor ?? '#000000'}
          opacity={preset.backgroundOpacity ?? 50}
          onColorChange={(backgroundColor) => change({ backgroundColor })}
          onOpacityChange={(backgroundOpacity) => change({ backgroundOpacity })}
        />
      </ToggleRow>
    </>
  );
}

/**
 * Leaves out preset and onPick, because the component supplies both from the editor.
 */
type CaptionSettingsProps = Pick<SelectedPresetProps, 'saved' | 'draftName' | 'onDraftNameChange'> & { editor: Editor };

export function CaptionSettings({ editor, ...naming }: CaptionSettingsProps) {
  const actions = getTranscriptActions(editor);
  const preset = useDocument(editor, (document) => document.activeSubtitlePreset);
  const close = () => editor.setView({ captionSettingsOpen: false });
  const change = (patch: Partial<SubtitlePreset>) => {
    // Merges into the preset that the document holds at the time of the call, not the one from the
    // last render. A callback kept from an older render would otherwise write outdated values back
    // over newer ones.
    actions.setSubtitlePreset({ ...editor.getDocument().activeSubtitlePreset, ...patch });
    // Turns null into an empty draft, which makes the preset row show its name field. A name that
    // was already typed is passed on unchanged, so further edits of the style do not erase it.
    naming.onDraftNameChange(naming.draftName ?? '');
  };

  return (
    <PanelColumn>
      <PanelHeader
        title="Captions Settings"
        onClose={close}
        onDelete={() => {
          // Delete hides the captions and closes the panel along with them. It removes none of the
          // saved presets.
          close();
          actions.setSubtitlesShown(false);
        }}
      />
      <Divider tone="soft" />
      <SelectedPreset {...naming} preset={preset} onPick={actions.setSubtitlePreset} />
      <Divider tone="soft" />
      <TextFields preset={preset} change={change} />
      <Divider tone="soft" />
      <EffectFields preset={preset} change={change} />
    </PanelColumn>
  );
}
