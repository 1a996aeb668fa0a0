/*
 * Tests recording presets, the start-up preset, the desktop wallpaper and caption presets together
 * with a sample editor in a real browser. Most tests drive the hooks directly, and one clicks
 * through the sidebar. Stored presets are written to localStorage before the hook or the sidebar
 * is rendered, and a fake page bridge plays the part of the desktop that supplies the wallpaper.
 * The assertions then read the project, the list of presets and the undo history.
 */
import { useState } from 'react';
import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render, renderHook } from 'vitest-browser-react';
import { installFakePageBridge } from '#page-services/testing/fake-page-bridge';
import { getDefaultPreset } from '#render-model/text/subtitle-presets';
import { DEFAULT_RECORDING_PRESET, type RecordingPreset } from '../document/project-defaults';
import type { Editor } from '../editor/editor';
import { SettingsSidebar } from '../inspector/settings/settings-sidebar';
import { createEditHistory } from '../session/history/edit-history';
import { createSampleEditor } from '../testing/sample-editor';
import { followDesktopWallpaper, waitForBackground } from './desktop-wallpaper';
import { createStartupPreset } from './startup-preset';
import { useRecordingPresets } from './use-recording-presets';
import { useSubtitlePresets } from './use-subtitle-presets';

const { settings, cameraSettings } = DEFAULT_RECORDING_PRESET;
/**
 * Differs from the default look in two values, padding 8 and camera scale 50, so these numbers
 * show whether the preset was applied. It needs an id of its own, because stored records with the
 * default's id are dropped.
 */
const TIGHT: RecordingPreset = {
  ...DEFAULT_RECORDING_PRESET,
  id: 'tight',
  name: 'Tight',
  isDefault: false,
  settings: { ...settings, video: { ...settings.video, padding: 8 } },
  cameraSettings: { ...cameraSettings, scale: 50 },
};

function Sidebar({ editor }: { editor: Editor }) {
  // The initializer runs once per mount. Creating the start-up preset on each render would
  // register another edit listener every time.
  const [startup] = useState(() => createStartupPreset(editor, () => {}));
  return <SettingsSidebar editor={editor} presets={useRecordingPresets(editor, startup)} pictureHolders={new Set()} />;
}

beforeEach(() => localStorage.clear());

// Each row lists the steps in order and whether the preset's look must be in place at the end. In
// the fifth row, the set-up makes load 1 eligible, the second load raises the number to 2, and the
// offer is refused because 1 no longer matches.
test.each<[string, string[], boolean]>([
  ['a recording that loads after it has arrived', ['offer', 'load', 'set up'], true],
  ['a recording that has loaded before', ['load', 'set up', 'offer'], true],
  ['an editor that stays empty', ['offer'], true],
  ['an opened or recovered project', ['load', 'offer'], false],
  ['a project opened in place of the recording', ['load', 'set up', 'load', 'offer'], false],
  ['a recording that has been edited', ['load', 'set up', 'edit', 'offer'], false],
])('the start-up preset and %s', (_what, steps, isApplied) => {
  const { editor, segments, project } = createSampleEditor();
  let restarts = 0;
  const startup = createStartupPreset(editor, () => restarts++);
  // While media is opening, an offer is just remembered. Without this, the first row would apply
  // the preset to the empty editor at once and restart the history, although it expects no
  // restart.
  editor.setView({ isOpeningMedia: steps.includes('load') });
  for (const step of steps) {
    if (step === 'offer') startup.offer(TIGHT);
    if (step === 'load') editor.setView({ loadGeneration: editor.getView().loadGeneration + 1, isOpeningMedia: false });
    if (step === 'set up') startup.applyStartupPreset();
    // A split is an undoable edit by the user, which ends the recording's claim to the preset.
    if (step === 'edit') segments.split(5);
  }
  // 8 is the padding of TIGHT, 64 that of the untouched sample project.
  expect(project().settings.video.padding).toBe(isApplied ? 8 : 64);
  // The undo history restarts, so that undo can't restore the look before the preset.
  expect(restarts).toBe(isApplied && steps.at(-1) === 'offer' ? 1 : 0);
});

test('presets of an older version are listed, applied, edited, saved and deleted', async () => {
  // Lacks most of the video, background and camera fields. They are filled in from the default
  // preset on loading, which makes the result equal to TIGHT.
  const older = { ...TIGHT, settings: { video: { padding: 8 } }, cameraSettings: { scale: 50 } };
  // Of these three records just the last is accepted: the first has the reserved id of the
  // built-in preset, the second has no name or settings. The default in the expected list is the
  // one from the code, not the stored one.
  localStorage.setItem('orvelle.recorderPresets', JSON.stringify([DEFAULT_RECORDING_PRESET, { id: 'broken' }, older]));
  const { editor, zooms, project } = createSampleEditor([[0, 20]], { cameraOffset: 0 });
  const startup = createStartupPreset(editor, () => {});
  const { result, act } = await renderHook(() => useRecordingPresets(editor, startup));
  expect(result.current.presets).toEqual([DEFAULT_RECORDING_PRESET, TIGHT]);
  zooms.add({ startTime: 1, endTime: 3 });
  // This zoom level differs from the preset's, so that the test can tell that it survives both
  // apply and update, and that saving the current look picks it up.
  zooms.update(project().zoomPoints[0]!.id, { zoomLevel: 2.2 });

  await act(() => result.current.apply('tight'));
  expect(Object.values(project().cameraSettingsById)).toMatchObject([{ scale: 50 }]);
  // The preset is active by now, so update changes the project as well as the list. Naming
  // cameraSettings as the touched part limits what is applied.
  await act(() =>
    result.current.update('tight', { cameraSettings: { ...cameraSettings, scale: 70 } }, ['cameraSettings']),
  );
  expect(project()).toMatchObject({ cameraPresetSettings: { scale: 70 }, zoomPoints: [{ zoomLevel: 2.2 }] });

  // The number in the name counts the saved presets without the built-in one: Tight is the first,
  // so this becomes #2. The new preset also becomes the active one.
  await act(() => result.current.saveCurrent());
  expect(result.current.presets).toMatchObject([
    { name: 'Default' },
    { name: 'Tight' },
    {
      name: 'Custom Preset #2',
      id: project().activePresetId,
      settings: TIGHT.settings,
      zoomSettings: { zoomLevel: 2.2 },
    },
  ]);
  // Removing the active preset must clear the project's reference to it, or the project would name
  // a preset that isn't in the list.
  await act(() => result.current.remove(project().activePresetId!));
  expect([result.current.presets.length, project().activePresetId]).toEqual([2, null]);
});

test('the settings of a preset change only what was touched there; the list of presets is nothing to undo', async () => {
  // Provides the desktop's wallpaper, which the dialog imports for a preset without one.
  installFakePageBridge({
    importCurrentDesktopWallpaper: () => ({ ok: true, path: '', assetUrl: 'lumarek-file:///today.png' }),
  });
  localStorage.setItem('orvelle.recorderPresets', JSON.stringify([TIGHT]));
  const background = { ...settings.background, color: '#ff0000' };
  const { editor, look, camera, project } = createSampleEditor([[0, 20]], { cameraOffset: 0, activePresetId: 'tight' });
  const history = createEditHistory(editor);
  history.restart();
  const cameraId = project().cameraSegments[0]!.id;
  // Moves the project away from its active preset in three values: colour, padding 33 and camera
  // scale 90. Editing the preset may overwrite only those that are touched in its dialog.
  look.updateSettings({ background, video: { ...settings.video, padding: 33 } });
  camera.updateSettings(cameraId, { scale: 90 });
  history.recordPendingStep();

  await render(<Sidebar editor={editor} />);
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const readLook = () => [
    project().settings.background.color,
    project().settings.video.padding,
    project().cameraSettingsById[cameraId]!.scale,
  ];
  await button('Presets').click();
  await button('Preset settings').click();
  await page.getByRole('textbox', { name: 'Preset Name' }).fill('Narrow');
  // Waits for the imported wallpaper, so that the preset is saved with the picture already shown.
  // Its arrival isn't a change by the user, and the project must stay red.
  await expect.element(page.getByRole('img', { name: 'Background' })).toBeVisible();
  await button('Save Preset').click();
  await expect.element(button('Narrow')).toBeVisible();
  expect(readLook()).toEqual(['#ff0000', 33, 90]);

  await button('Preset settings').click();
  // Padding and background both belong to the settings, yet just the padding may reach the
  // project. The expected look is therefore red, 12 and 90.
  await page.getByRole('dialog').getByRole('spinbutton', { name: 'Padding' }).fill('12');
  await button('Save Preset').click();
  expect(readLook()).toEqual(['#ff0000', 12, 90]);

  // Closes the pending step first. Otherwise the change of padding could be counted as a step that
  // came from registering the preset.
  history.recordPendingStep();
  const steps = history.getEntries().length;
  await button('Register Current Preset').click();
  await expect.element(button('Custom Preset #2')).toHaveAttribute('aria-pressed', 'true');
  expect(history.getEntries().length).toBe(steps);
  look.updateSettings({ video: { ...settings.video, padding: 50 } });
  // Undo takes the padding from 50 back to 12 but leaves the new preset active, because activating
  // it was edited without history.
  history.undo();
  expect(readLook()[1]).toBe(12);
  await expect.element(button('Custom Preset #2')).toHaveAttribute('aria-pressed', 'true');
  // Switches to another preset and back. The saved preset must contain the look of the camera clip, although the clip
  // wasn't selected.
  await button('Narrow').click();
  // Narrow still has the camera scale 50 of TIGHT, as its dialog changed just the name and the
  // padding. The 90 seen after switching back can therefore come only from the saved preset.
  expect(readLook()[2]).toBe(50);
  await button('Custom Preset #2').click();
  expect(readLook()).toEqual(['#ff0000', 12, 90]);
});

test('a preset outlives the files that its wallpaper was shown from', async () => {
  const { editor, look, project } = createSampleEditor();
  installFakePageBridge({
    importCurrentDesktopWallpaper: () => ({ ok: true, path: '', assetUrl: 'lumarek-file:///today.png' }),
  });
  followDesktopWallpaper(editor, createEditHistory(editor));
  // The wallpaper isn't imported while media is opening, so the last step of this test depends on
  // this flag.
  editor.setView({ isOpeningMedia: false });
  const { result, act } = await renderHook(() =>
    useRecordingPresets(
      editor,
      createStartupPreset(editor, () => {}),
    ),
  );
  // Gives the project a wallpaper, saves the look as a preset and returns that preset, which is
  // the last because saving appends to the list.
  const savePresetWith = async (wallpaperUploadUrl: string, wallpaperUploadSource: 'desktop' | 'custom') => {
    const background = { ...settings.background, wallpaperUploadUrl, wallpaperUploadSource };
    await act(() => look.updateSettings({ background }));
    await act(() => result.current.saveCurrent());
    const savedAt = Date.now();
    // Waits for the next millisecond, because the id of a preset is the time at which it was saved.
    await expect.poll(() => Date.now()).toBeGreaterThan(savedAt);
    return result.current.presets.at(-1)!;
  };

  // A blob URL stands for a picture that lasts no longer than the page. The saved preset must hold
  // the bytes themselves, as a data URL.
  const picture = URL.createObjectURL(new Blob(['picture'], { type: 'image/png' }));
  const withPicture = await savePresetWith(picture, 'custom');
  expect(withPicture.settings.background.wallpaperUploadUrl).toBe(`data:image/png;base64,${btoa('picture')}`);

  // A desktop wallpaper is left out of the preset instead of being embedded. Applying the preset
  // then leaves a placeholder, which the import replaces with today's picture.
  const withDesktop = await savePresetWith('lumarek-file:///yesterday.png', 'desktop');
  expect(withDesktop.settings.background).not.toHaveProperty('wallpaperUploadUrl');
  await act(() => result.current.apply(withDesktop.id));
  await expect.poll(() => project().settings.background.wallpaperUploadUrl).toBe('lumarek-file:///today.png');
});

test('the default look shows the desktop’s wallpaper without any panel; a saved project keeps its plain background', async () => {
  // The copy matters because a saved background is recognised by identity, not by its fields. The
  // same object must be in the document and in savedBackground.
  const saved = { ...settings.background };
  const { editor, project } = createSampleEditor([[0, 20]], { settings: { ...settings, background: saved } });
  editor.setView({ savedBackground: saved });
  const bridge = installFakePageBridge({ importCurrentDesktopWallpaper: () => ({ ok: false, error: 'Refused.' }) });
  followDesktopWallpaper(editor, createEditHistory(editor));
  editor.setView({ isOpeningMedia: false });
  const startup = createStartupPreset(editor, () => {});
  const { result, act } = await renderHook(() => useRecordingPresets(editor, startup));
  // Waits for the running import, if there is one, and returns the background with the number of
  // imports so far.
  const readBackground = async () => {
    await waitForBackground(editor);
    return [project().settings.background, bridge.callsOf('importCurrentDesktopWallpaper').length];
  };
  expect(await readBackground()).toEqual([saved, 0]);
  // The default preset brings an equal background in another object, so it counts as a placeholder
  // and one import is tried. The bridge refuses, and the plain background stays.
  await act(() => result.current.apply('default'));
  expect(await readBackground()).toEqual([saved, 1]);

  const assetUrl = 'lumarek-file:///today.png';
  bridge.answers.importCurrentDesktopWallpaper = () => ({ ok: true, path: '', assetUrl });
  // Another copy makes the background a new object again, which starts a second import, this time
  // with an answer that succeeds.
  editor.edit((document) => ({ ...document, settings: { ...settings, background: { ...saved } } }));
  // The second import must have begun before the background is read, since the wait covers just
  // the latest completion that was registered.
  await expect.poll(() => bridge.callsOf('importCurrentDesktopWallpaper').length).toBe(2);
  expect(await readBackground()).toMatchObject([{ wallpaperUploadUrl: assetUrl }, 2]);
});

test('Undo during the fetch of the desktop’s wallpaper keeps Redo, which brings the wallpaper at once', async () => {
  const { editor, look, project } = createSampleEditor();
  look.updateSettings({ background: { ...settings.background, color: '#ff0000' } });
  const history = createEditHistory(editor);
  history.restart();
  // Lets the test decide when the import ends, so that Undo can happen while it is still running.
  const fetched = Promise.withResolvers<{ ok: true; path: string; assetUrl: string }>();
  const bridge = installFakePageBridge({ importCurrentDesktopWallpaper: () => fetched.promise });
  followDesktopWallpaper(editor, history);
  editor.setView({ isOpeningMedia: false });

  // Replaces the red background with a placeholder, which makes this the step that Undo takes back
  // and Redo returns to.
  look.updateSettings({ background: { ...settings.background } });
  await expect.poll(() => bridge.callsOf('importCurrentDesktopWallpaper').length).toBe(1);
  // The project is red again when the picture arrives. The placeholder is no longer the current
  // background, so the wallpaper goes into the recorded step and not into the project.
  history.undo();
  fetched.resolve({ ok: true, path: '', assetUrl: 'lumarek-file:///today.png' });
  // Entry 0 is the red start and entry 1 the undone step. The wallpaper has to show up in the
  // latter.
  await expect.poll(() => history.getEntries()[1]?.settings.background.wallpaperUploadUrl).toBeTruthy();
  // Completing the step must neither change the visible background nor discard Redo, as a new edit
  // would.
  expect([project().settings.background.color, editor.getView().canRedo]).toEqual(['#ff0000', true]);
  history.redo();
  expect(project().settings.background.wallpaperUploadUrl).toBe('lumarek-file:///today.png');
  expect([editor.getView().canUndo, editor.getView().canRedo]).toEqual([true, false]);
});

test('five caption styles are kept; a sixth is only put to use', async () => {
  // Seven valid presets with the ids 0 to 6, more than the list keeps, in a font that isn't
  // available. The broken record stored before them is dropped and takes up no place.
  const presets = Array.from({ length: 7 }, (_, at) => ({ ...getDefaultPreset(), id: `${at}`, fontFamily: 'Unknown' }));
  localStorage.setItem(
    'orvelle.savedSubtitlePresets',
    JSON.stringify({ version: 1, presets: [{ id: 'broken' }, ...presets] }),
  );
  const { editor, project } = createSampleEditor();
  const { result, act } = await renderHook(() => useSubtitlePresets(editor));
  await act(() => result.current.save(presets[6]!));
  // The list ends at id 4, also after preset 6 was saved, and the unknown font has been replaced
  // by Inter.
  expect(result.current.presets.map(({ id, fontFamily }) => id + fontFamily).join()).toBe(
    '0Inter,1Inter,2Inter,3Inter,4Inter',
  );
  // Although preset 6 found no place in the list, saving it still makes it the project's active
  // caption style.
  expect(project().activeSubtitlePreset.id).toBe('6');
});
