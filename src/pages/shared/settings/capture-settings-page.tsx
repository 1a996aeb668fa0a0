/*
 * Lays out the capture settings in four sections: after a capture, the capture dock, new projects
 * and files. It has no state of its own and works on the preferences in its props. Switch and
 * folder rows receive the whole `page` with the name of the preference they stand for, while the
 * select row is given its value and change handler explicitly.
 */
import type { AppPreferences } from '#contracts/application/preferences';
import { listOptions } from '#ui-kit/fields/list-options.ts';
import { FolderRow, SelectRow, type SettingsPageProps, SettingsSection, SwitchRow } from './settings-rows';
import { canProbeWallpaperAccess, WallpaperAccessRow } from './wallpaper-access-row';

/**
 * The keys are the values of the preference and the texts are what the user reads. The type
 * argument ties them to the preference's type. Built once for the module, as the choices don't
 * depend on props.
 */
const PREVIEW_POSITIONS = listOptions<AppPreferences['capturePreviewPosition']>({ right: 'Right', left: 'Left' });

/**
 * Takes its props as one object instead of destructuring them, so that `page` can be handed on to
 * the rows unchanged.
 */
export function CaptureSettingsPage(page: SettingsPageProps) {
  // The row for wallpaper access directly follows the switch it belongs to. It appears only while
  // that preference is on and `canProbeWallpaperAccess` returns true, and the preference is tested
  // first, so the probe check is skipped when it is off. The position select passes
  // `updatePreferences` an object with just the changed field. Each `setting` must name a
  // preference that suits its row: on or off for switches, a folder for folder rows.
  return (
    <>
      <SettingsSection title="After capture">
        <SelectRow
          label="Preview position"
          description="Choose which bottom corner shows new capture previews"
          options={PREVIEW_POSITIONS}
          value={page.preferences.capturePreviewPosition}
          onChange={(capturePreviewPosition) => page.updatePreferences({ capturePreviewPosition })}
        />
        <SwitchRow
          page={page}
          setting="copyCapturesToClipboard"
          label="Copy to clipboard"
          description="Copy each new capture so it can be pasted immediately"
        />
      </SettingsSection>
      <SettingsSection title="Capture dock">
        <SwitchRow
          page={page}
          setting="preserveLatestAreaSelection"
          label="Preserve latest area selection"
          description="Remember the last drawn capture area for the next area capture"
        />
        <SwitchRow
          page={page}
          setting="playCaptureSoundEffect"
          label="Capture sound effect"
          description="Play the sound effect after a successful capture"
        />
      </SettingsSection>
      <SettingsSection title="New capture projects">
        <SwitchRow
          page={page}
          setting="startCaptureProjectsWithSystemWallpaper"
          label="Include system wallpaper"
          description="Use the current desktop wallpaper as the first background choice"
        />
        {page.preferences.startCaptureProjectsWithSystemWallpaper && canProbeWallpaperAccess() && (
          <WallpaperAccessRow />
        )}
        <SwitchRow
          page={page}
          setting="askBeforeClosingUnsavedCaptures"
          label="Ask before closing unsaved captures"
          description="Show a save prompt if the capture project has not been saved or exported"
        />
        <SwitchRow
          page={page}
          setting="replaceOriginalOnCopy"
          label="Replace original file when copying"
          description="After a successful Copy, overwrite the captured screenshot on disk when you close the editor"
        />
      </SettingsSection>
      <SettingsSection title="Files">
        <FolderRow
          page={page}
          setting="captureFolder"
          label="Capture folder"
          description="Default folder for screenshots saved from the capture preview"
          fallback="Desktop"
          dialogTitle="Choose capture folder"
        />
        <FolderRow
          page={page}
          setting="captureEditorExportFolder"
          label="Editor export folder"
          description="Default folder for captures exported from the editor"
          fallback="Last used"
          dialogTitle="Choose capture editor export folder"
        />
      </SettingsSection>
    </>
  );
}
