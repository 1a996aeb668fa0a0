/*
 * Shows three switches for what follows an export: revealing the file, saving the project and
 * sending a notification. The page holds no state and hands its props on to each row.
 */
import { type SettingsPageProps, SettingsSection, SwitchRow } from './settings-rows';

/**
 * The project switch carries `alsoSets`, so that a choice made here is stored together with
 * `autoSaveProjectPromptSeen` as true.
 */
export function ExportSettingsPage(page: SettingsPageProps) {
  return (
    <SettingsSection title="After export">
      <SwitchRow
        page={page}
        setting="revealExportsAfterSave"
        label="Reveal exported file"
        description="Show the finished file in Finder after export"
      />
      <SwitchRow
        page={page}
        setting="autoSaveProjectAfterExport"
        label="Save project after export"
        description="Also save an editable project to the recording folder after every successful export"
        alsoSets={{ autoSaveProjectPromptSeen: true }}
      />
      <SwitchRow
        page={page}
        setting="notifyWhenRecordingExportComplete"
        label="Recording export complete notification"
        description="Show a system notification when a recording export finishes"
      />
    </SettingsSection>
  );
}
