/*
 * Shows a single switch for `showAppDocksInScreenCaptures` and passes its own props on as `page`,
 * which gives the row access to the preferences.
 */
import { type SettingsPageProps, SettingsSection, SwitchRow } from './settings-rows';

export function ExperimentalSettingsPage(page: SettingsPageProps) {
  return (
    <SettingsSection title="Experimental">
      <SwitchRow
        page={page}
        setting="showAppDocksInScreenCaptures"
        label="Show app docks in screenshots and recordings"
        description="Include the picker, recording, and capture docks in screen captures"
      />
    </SettingsSection>
  );
}
