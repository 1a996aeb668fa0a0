/*
 * Lays out the recorder's settings in four groups and keeps no state of its own. The switch and
 * folder rows receive the whole page object, read their preference by the name in "setting" and
 * write it back through the page's update function. A changed value therefore appears once the
 * caller passes down new preferences. The two cache rows take no props and so work apart from
 * these preferences.
 */
import { DerivedMediaCacheRow, ShareThumbnailCacheRow } from './cache-rows';
import { FolderRow, type SettingsPageProps, SettingsSection, SwitchRow } from './settings-rows';

/**
 * The setting names are checked by the row types: a switch accepts only names of boolean
 * preferences, and the folder row accepts one of three folder names. Renaming a preference
 * therefore fails to compile here instead of leaving a dead row.
 */
export function RecorderSettingsPage(page: SettingsPageProps) {
  return (
    <>
      <SettingsSection title="After recording">
        <SwitchRow
          page={page}
          setting="autoGenerateZooms"
          label="Create zooms automatically"
          description="Add suggested zooms from cursor movement and clicks"
        />
        <SwitchRow
          page={page}
          setting="autoGenerateTranscript"
          label="Generate transcript automatically"
          description="Start transcription when a recording includes audio"
        />
      </SettingsSection>
      <SettingsSection title="Recording dock">
        <SwitchRow
          page={page}
          setting="microphoneEnabledByDefault"
          label="Microphone enabled by default"
          description="Start new recordings with microphone capture turned on"
        />
        <SwitchRow
          page={page}
          setting="cameraEnabledByDefault"
          label="Camera enabled by default"
          description="Start new recordings with camera capture turned on"
        />
        <SwitchRow
          page={page}
          setting="playRecordingCountdownTicks"
          label="Countdown tick sounds"
          description="Play a short tick for each visible recording countdown second"
        />
      </SettingsSection>
      <SettingsSection title="Cache">
        <DerivedMediaCacheRow />
        <ShareThumbnailCacheRow />
      </SettingsSection>
      <SettingsSection title="Project safety">
        <SwitchRow
          page={page}
          setting="askBeforeClosingUnsavedRecordings"
          label="Ask before closing unsaved recordings"
          description="Show a save prompt if the project has not been saved or exported"
        />
        <FolderRow
          page={page}
          setting="recordingProjectFolder"
          label="Recording folder"
          description="Default folder for saved recording projects and recording exports"
          fallback="~/Lumarek"
          dialogTitle="Choose recording folder"
        />
      </SettingsSection>
    </>
  );
}
