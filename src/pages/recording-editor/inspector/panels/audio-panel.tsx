/*
 * Edits volume, fade-out and delay of the selected sound, and offers subtitles where the recording
 * can be transcribed and is heard. The track mode decides where the values come from: the selected
 * segment in `video` mode, otherwise the settings shared by the voiceovers. Each control sends
 * only its changed field to `updateSettings`, and the new value returns through the editor state.
 */
import { SecondaryButton } from '#ui-kit/buttons/secondary-button.tsx';
import { ToggleRow } from '#ui-kit/buttons/toggle-row.tsx';
import { FieldGroup } from '#ui-kit/fields/field-group.tsx';
import { PanelColumn } from '#ui-kit/layout/stacks.tsx';
import { NumberInput } from '#ui-kit/number-fields/number-input.tsx';
import { getActions } from '../../actions/editor-actions';
import { getSegmentAudioSettings, isRecordingHeard } from '../../document/derived';
import type { Editor } from '../../editor/editor';
import { getAudioTrackMode } from '../../editor/editor-state';
import { useDocument, useEditorState, useView } from '../../editor/use-editor-state';
import { getTranscriptActions } from '../../transcript/transcript-actions';
import { canTranscribe } from '../choose-panel';
import { InspectorPanel, LinkRow, type PanelProps, SoftDivider } from '../inspector-panel';

/**
 * Serves as both the lower limit of the field and the value set when the delay is switched on. It
 * must stay above 0, because a delay of 0 is what marks the switch as off.
 */
const SHORTEST_DELAY_SECONDS = 0.01;
/**
 * Shared by both volume fields. They show rounded values, so a stored 72.4 appears as 72, but the
 * stored number changes only when the user edits the field.
 */
const PERCENT = { unit: '%', min: 0, max: 100, step: 5 };

/**
 * Offers a link to the caption settings once a transcript exists, and a button to generate one
 * before that. While generation runs, the disabled button also replaces the link of an earlier
 * transcript.
 */
function SubtitlesSection({ editor }: { editor: Editor }) {
  const transcript = getTranscriptActions(editor);
  const hasTranscript = useDocument(editor, ({ transcriptData }) => transcriptData !== null);
  const isGenerating = useView(editor, ({ transcriptProgress }) => transcriptProgress !== null);

  // Turns subtitles on before the transcript is requested, without waiting for the result. The
  // promise is deliberately not awaited; the button follows `transcriptProgress` in the view state
  // instead.
  function generate(): void {
    transcript.setSubtitlesShown(true);
    void transcript.generate();
  }

  // Closes the audio settings before opening the caption settings, as the sidebar shows one panel
  // at a time. Setting `sidebarMode` as well keeps the transcript in view after the caption
  // settings close, instead of falling back to the layers.
  function openSettings(): void {
    getActions(editor).closePanel();
    transcript.openCaptionSettings();
    editor.setView({ sidebarMode: 'transcript' });
  }

  if (hasTranscript && !isGenerating) {
    return (
      <FieldGroup label="Subtitles">
        <LinkRow name="Subtitles" thumbnail={{ badge: 'CC' }} onClick={openSettings} />
      </FieldGroup>
    );
  }
  return (
    <SecondaryButton disabled={isGenerating} onClick={generate}>
      {isGenerating ? 'Generating subtitles…' : 'Generate subtitles'}
    </SecondaryButton>
  );
}

/** Settings of the selected segment's sound, or those that all voiceovers share. */
export function AudioSettingsPanel({ editor, id }: PanelProps) {
  // `updateSettings` is not given the `id`, although the values below are read by it in `video`
  // mode. A missing `audioDelay` counts as 0, which shows the delay as switched off. Switching it
  // off stores 0, so the earlier delay is not remembered: after 0.4 seconds, off and on again
  // gives 0.01.
  const { updateSettings, removeSelectedTrack } = getActions(editor).audio;
  const {
    volume,
    fadeOutEnabled,
    endVolume,
    fadeDuration,
    audioDelay = 0,
  } = useEditorState(editor, (state) =>
    getAudioTrackMode(state) === 'video'
      ? getSegmentAudioSettings(state.document, id)
      : state.document.audioTrackSettings,
  );
  // Both conditions matter: even a recording that can be transcribed gets no subtitles section
  // here unless its own sound is heard in the finished video.
  const offersSubtitles = useDocument(editor, (document) => canTranscribe(document) && isRecordingHeard(document));
  return (
    <InspectorPanel editor={editor} title="Audio Settings" onDelete={removeSelectedTrack}>
      {offersSubtitles && <SubtitlesSection editor={editor} />}
      {offersSubtitles && <SoftDivider />}
      <NumberInput
        {...PERCENT}
        label="Audio volume"
        value={Math.round(volume)}
        onChange={(volume) => updateSettings({ volume })}
      />
      <SoftDivider />
      <ToggleRow
        label="Fade out audio at the end"
        enabled={fadeOutEnabled}
        onToggle={() => updateSettings({ fadeOutEnabled: !fadeOutEnabled })}
      >
        <PanelColumn>
          <NumberInput
            {...PERCENT}
            label="End volume"
            value={Math.round(endVolume)}
            onChange={(endVolume) => updateSettings({ endVolume })}
          />
          <NumberInput
            label="Fade duration"
            unit="s"
            min={0.1}
            max={300}
            step={0.1}
            value={Number(fadeDuration.toFixed(1))}
            onChange={(fadeDuration) => updateSettings({ fadeDuration })}
          />
        </PanelColumn>
      </ToggleRow>
      <SoftDivider />
      <ToggleRow
        label="Audio Delay"
        enabled={audioDelay > 0}
        onToggle={() => updateSettings({ audioDelay: audioDelay > 0 ? 0 : SHORTEST_DELAY_SECONDS })}
      >
        <NumberInput
          label="Delay"
          showLabel={false}
          unit="s"
          min={SHORTEST_DELAY_SECONDS}
          max={1}
          step={0.01}
          value={Number(audioDelay.toFixed(2))}
          onChange={(audioDelay) => updateSettings({ audioDelay })}
        />
      </ToggleRow>
    </InspectorPanel>
  );
}
