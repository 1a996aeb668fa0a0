/*
 * Changes the application's settings through the dialog and checks each change against the stored
 * preferences. Two tables drive the simple switches and folders, while settings with side effects
 * have steps of their own. One object holds the expected preferences and collects each change, so
 * later steps depend on earlier ones. At the end, a second window and then a restarted application
 * must agree with it.
 */
import assert from 'node:assert/strict';
import { mkdirSync } from 'node:fs';
import path from 'node:path';
import type { AppPreferences } from '../../src/contracts/application/preferences';
import { until } from '../../stand-ins/desktop/remote/deadline';
import { scenario } from '../support/scenario';

/**
 * Maps the label that a control shows to the preference it changes. Because the values are keys of
 * the preferences, renaming a preference breaks the build and not just the test.
 */
type Rows = Record<string, keyof AppPreferences>;

/**
 * The outer keys are the names of the tabs, which the test opens in this order. The inner keys
 * must match the accessible names of the switches exactly.
 */
const SWITCHES: Record<string, Rows> = {
  General: {
    'Start at login': 'startAtLogin',
    'Show icon in Dock': 'showDockIcon',
    'Share usage analytics': 'analyticsEnabled',
  },
  Recorder: {
    'Create zooms automatically': 'autoGenerateZooms',
    'Generate transcript automatically': 'autoGenerateTranscript',
    'Microphone enabled by default': 'microphoneEnabledByDefault',
    'Camera enabled by default': 'cameraEnabledByDefault',
    'Countdown tick sounds': 'playRecordingCountdownTicks',
    'Ask before closing unsaved recordings': 'askBeforeClosingUnsavedRecordings',
  },
  Capture: {
    'Copy to clipboard': 'copyCapturesToClipboard',
    'Preserve latest area selection': 'preserveLatestAreaSelection',
    'Capture sound effect': 'playCaptureSoundEffect',
    'Include system wallpaper': 'startCaptureProjectsWithSystemWallpaper',
    'Ask before closing unsaved captures': 'askBeforeClosingUnsavedCaptures',
    'Replace original file when copying': 'replaceOriginalOnCopy',
  },
  Export: {
    'Reveal exported file': 'revealExportsAfterSave',
    'Save project after export': 'autoSaveProjectAfterExport',
    'Recording export complete notification': 'notifyWhenRecordingExportComplete',
  },
};

/**
 * Uses the same tab names as the switches. The loop below goes through the tabs of that table, so
 * folders under a tab that is missing there would be skipped silently.
 */
const FOLDERS: Record<string, Rows> = {
  Recorder: { 'Choose recording folder': 'recordingProjectFolder' },
  Capture: {
    'Choose capture folder': 'captureFolder',
    'Choose capture editor export folder': 'captureEditorExportFolder',
  },
};

const button = (name: string) => ({ role: 'button', name });

await scenario(
  'settings',
  async (machine) => {
    const lumarek = await machine.start();
    const { desktop } = lumarek;
    const dock = await lumarek.window('/dock');
    await dock.waitUntilShown();
    await desktop.statusMenu('Settings');
    await dock.waitFor({ text: 'Version 1.0.0' });
    // Escape hides the whole dock, including the settings dialog. The dock must come back without the dialog.
    await dock.press('Escape');
    // Waits for the window to be really hidden. Activating the application sooner wouldn't test
    // whether the dock comes back without its dialog.
    await desktop.until('the dock to hide', () => !dock.record.isShown);
    await desktop.call('activate');
    await dock.waitUntilShown();
    await dock.waitUntilGone({ role: 'dialog' });
    await dock.click(button('Capture'));
    const openFromDock = async (name: string) => {
      await dock.click(button('Options'));
      await dock.click({ role: 'menuitem', name });
      await dock.waitFor({ role: 'dialog', name });
    };
    await openFromDock('Account');
    await dock.press('Escape');
    await dock.waitUntilGone({ role: 'dialog' });
    await openFromDock('Settings');
    machine.keep('general.png', await lumarek.picture());

    // Starts from what the application reports, so the test needs no copy of the default values.
    const expected = await dock.request('getAppPreferences');
    // Adds the changes to the expected preferences and compares the whole object. A switch that
    // also altered an unrelated preference would therefore fail here, as would one that undid an
    // earlier change.
    const expectChange = async (changes: Partial<AppPreferences>) => {
      Object.assign(expected, changes);
      await until(JSON.stringify(changes), async () => {
        assert.deepEqual(await dock.request('getAppPreferences'), expected);
        return true;
      });
    };
    const openTab = (name: string) => dock.click({ role: 'tab', name });
    const choose = async (name: string, option: string) => {
      await dock.click({ role: 'combobox', name });
      await dock.click({ role: 'option', name: option });
    };

    for (const [tab, rows] of Object.entries(SWITCHES)) {
      await openTab(tab);
      for (const [name, key] of Object.entries(rows)) {
        await dock.click({ role: 'switch', name });
        // The new value is computed before the expected object is updated, so a preference that
        // was false is expected to be true. Turning on saving after export has a side effect: the
        // application also notes that its prompt was seen.
        await expectChange({
          [key]: !expected[key],
          ...(key === 'autoSaveProjectAfterExport' && { autoSaveProjectPromptSeen: true }),
        });
      }
      // General and Export have no folders, so the loop gets an empty object for them.
      for (const [name, key] of Object.entries(FOLDERS[tab] ?? {})) {
        // Names the folder after the preference, for example captureFolder inside the home folder.
        // Each preference occurs once, which matters because creating an existing folder would
        // throw.
        const folder = path.join(machine.home, key);
        mkdirSync(folder);
        const chooser = desktop.expectDialog();
        await dock.click(button(name));
        const dialog = await chooser;
        // The dock normally floats above other windows and would cover the system's dialog. It
        // must drop to level 0 while the dialog is open and rise again afterwards, which the wait
        // below checks.
        assert.equal(dock.record.level, 0, 'The dialog lies above the settings.');
        await dialog.choosePaths(folder);
        await desktop.until('the dock to float again', () => dock.record.level > 0);
        await expectChange({ [key]: folder });
      }
    }
    // The loop switched "Start at login" once. This checks that the system was told, and not only
    // that the preference was stored.
    assert.equal(desktop.state.application.opensAtLogin, true);
    await openTab('Recorder');
    await dock.click(button('Clear optimized media'));
    await dock.waitFor({ text: '0.00 GB used' });
    await dock.click(button('Clear cached previews'));
    await dock.waitFor({ text: '0.0 MB used · 0 previews' });
    await openTab('Capture');
    await choose('Preview position', 'Left');
    await expectChange({ capturePreviewPosition: 'left' });
    await openTab('General');
    await choose('Default launch view', 'Recorder');
    await expectChange({ defaultLaunchView: 'recorder' });
    // Hides the menu bar icon, which leaves the Dock icon on. At least one of them must stay.
    await dock.click({ role: 'switch', name: 'Show menu bar icon' });
    await expectChange({ showMenuBarIcon: false, showDockIcon: true });
    // The preference can change before the icon is gone, so the tray itself is checked as well.
    await desktop.until('the status menu to go', () => desktop.state.trays.length === 0);

    await dock.click(button('View notices'));
    await dock.waitFor({ css: 'article:first-of-type h3' });
    machine.keep('notices.png', await lumarek.picture());
    await dock.click(button('General'));

    await openTab('Shortcuts');
    await choose('Trigger keys', '⌘ ⇧ Command');
    await expectChange({ globalShortcutStyle: 'command' });
    await dock.waitFor({ text: '⌘⇧4' });
    machine.keep('conflict.png', await lumarek.picture());
    // Until now, the system's own screenshot shortcuts were in the way of the chosen keys. Turning
    // them off and checking again must bring back the normal list of shortcuts.
    await desktop.call('turnOffScreenshotShortcuts');
    await dock.click(button('Recheck'));
    await dock.waitFor({ text: 'Capture full screen' });

    // Changes a setting in the library's window. The open settings dialog must show the change.
    await openTab('Export');
    await dock.request('openLibraryWindow');
    const library = await lumarek.window('/library');
    await library.click(button('Settings'));
    // The dock turned this switch on earlier, so the library's window must show it as on.
    await library.waitFor({ css: '[aria-label="Start at login"][aria-checked=true]' });
    await library.request('updateAppPreferences', { revealExportsAfterSave: false });
    // Asks through the dock although the library made the change, so both windows must work on the
    // same preferences. The wait after it checks that the open dialog redraws its switch too.
    await expectChange({ revealExportsAfterSave: false });
    await dock.waitFor({ css: '[aria-label="Reveal exported file"][aria-checked=false]' });
    await lumarek.quit();

    const again = await machine.start();
    // The expected object holds all changes made so far, from both windows. Comparing it after a
    // new start shows that they were stored on disk.
    assert.deepEqual(await (await again.window('/dock')).request('getAppPreferences'), expected);
  },
  { displays: ['1280x720'] },
);
