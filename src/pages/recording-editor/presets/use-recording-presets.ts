import { useEffect, useEffectEvent, useMemo } from 'react';
import * as v from 'valibot';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { trackEvent } from '#page-services/diagnostics/analytics';
import { loadPresetCache } from '#page-services/presets/preset-cache';
import { type SyncedPresetsOptions, useSyncedPresets } from '#page-services/presets/use-synced-presets';
import { forgetDesktopPicture } from '#render-model/wallpaper/wallpapers';
import { readAsDataUrl } from '#shared/images/import-user-image-file.ts';
import { applyPreset, getCurrentLook, type Look, type LookPart } from '../document/look-edits';
import { changeById, findById, merge } from '../document/pieces';
import { DEFAULT_RECORDING_PRESET, type RecordingPreset } from '../document/project-defaults';
import type { Editor } from '../editor/editor';
import { useView } from '../editor/use-editor-state';
import { fetchExisting } from '../session/media/side-files';
import type { StartupPreset } from './startup-preset';

export interface RecordingPresets {
  /** The built-in preset, followed by the user's own. */
  presets: readonly RecordingPreset[];
  startupPresetId: string;
  setStartup(id: string): void;
  apply(id: string): void;
  saveCurrent(): Promise<void>;
  rename(id: string, name: string): void;
  /** Saves changes. If the preset is active, the parts that the user has changed are applied at once. */
  update(id: string, patch: Partial<Look> & { name?: string }, touched: readonly LookPart[]): void;
  remove(id: string): void;
}

const part = v.looseObject({});
const presetSchema = v.looseObject({
  id: v.pipe(v.string(), v.notValue(DEFAULT_RECORDING_PRESET.id)),
  name: v.string(),
  settings: part,
  cursorSettings: part,
  cameraSettings: part,
  zoomSettings: part,
});

/** Adds missing fields to a preset from another version, because the panels and the preview need them. */
function completePreset(preset: RecordingPreset): RecordingPreset {
  const { settings, cameraSettings, zoomSettings } = DEFAULT_RECORDING_PRESET;
  return {
    ...preset,
    settings: {
      ...preset.settings,
      video: { ...settings.video, ...preset.settings.video },
      background: { ...settings.background, ...preset.settings.background },
    },
    cameraSettings: { ...cameraSettings, ...preset.cameraSettings },
    zoomSettings: { ...zoomSettings, ...preset.zoomSettings },
  };
}

/** Returns the preset without the present desktop wallpaper, which is another one on other days and machines. */
const toStored = (preset: RecordingPreset): RecordingPreset =>
  merge(preset, { settings: forgetDesktopPicture(preset.settings) });

const isPreset = (record: unknown): record is RecordingPreset => v.is(presetSchema, record);
const decodeRecords = (records: unknown[]) =>
  records.filter(isPreset).map((preset) => toStored(completePreset(preset)));

/** Embeds the wallpaper in the preset, which must still work when the project with the picture is gone. */
async function embedWallpaper(settings: ProjectSettings): Promise<ProjectSettings> {
  const { background } = forgetDesktopPicture(settings);
  const url = background.wallpaperUploadUrl;
  if (!url || url.startsWith('data:')) return settings;
  const wallpaperUploadUrl = await fetchExisting(url, 'Project wallpaper')
    .then((response) => response.blob())
    .then(readAsDataUrl)
    .catch(() => undefined);
  return { ...settings, background: merge(background, { wallpaperUploadUrl }) };
}

const STORAGE: SyncedPresetsOptions<RecordingPreset> = {
  kind: 'recording',
  legacy: {
    storageKey: 'orvelle.recorderPresets',
    startupStorageKey: 'orvelle.recorderStartupPresetId',
    decodeRecords: (text) => decodeRecords(JSON.parse(text)),
  },
  decodeRecords,
  toRemote: ({ id, name, isDefault: _, ...payload }) => ({ clientId: id, name, payload }),
  fromRemote: (rows) =>
    decodeRecords(
      rows.map(({ clientId, name, payload }) => ({ ...Object(payload), id: clientId, name, isDefault: false })),
    ),
};

/**
 * Offers the cached start-up preset before the page renders. Otherwise a new recording would first show in the default
 * look.
 */
export function offerCachedStartupPreset(startup: StartupPreset): void {
  loadPresetCache(STORAGE.kind, STORAGE.legacy).then(
    ({ records, startupPresetId }) => startup.offer(decodeRecords(records).find(({ id }) => id === startupPresetId)),
    // Ignores errors, because the presets are loaded again once the page is rendered.
    () => {},
  );
}

/** Returns the user's presets. Call it once, in the root of the page. */
export function useRecordingPresets(editor: Editor, startup: StartupPreset): RecordingPresets {
  const { presets: saved, setPresets, startupPresetId, setStartupPresetId, loadCount } = useSyncedPresets(STORAGE);

  // Offers the start-up preset whenever presets or media were loaded, but not when the user chooses another one, which
  // is for the next recording.
  const isOpeningMedia = useView(editor, (view) => view.isOpeningMedia);
  const offer = useEffectEvent(() => startup.offer(saved.find(({ id }) => id === startupPresetId)));
  // biome-ignore lint/correctness/useExhaustiveDependencies: the preset is offered whenever one of these changes.
  useEffect(() => offer(), [loadCount, isOpeningMedia]);

  return useMemo(() => {
    const presets = [DEFAULT_RECORDING_PRESET, ...saved];
    const isActive = (id: string) => editor.getDocument().activePresetId === id;
    // Marks a preset as active. This changes only the list of presets, so there is nothing to undo.
    const setActive = (activePresetId: string | null) =>
      editor.edit((document) => merge(document, { activePresetId }), { history: 'none' });

    function show(preset: RecordingPreset, parts?: readonly LookPart[]): void {
      const { settings } = editor.getDocument();
      editor.edit((document) => applyPreset(document, preset, parts));
      if (editor.getDocument().settings === settings) return;
      editor.setView({ backgroundStateRevision: editor.getView().backgroundStateRevision + 1 });
    }

    const update: RecordingPresets['update'] = (id, patch, touched) => {
      setPresets((list) => [...changeById(list, id, (preset) => toStored({ ...preset, ...patch }))]);
      const preset = findById(saved, id);
      if (preset && isActive(id)) show({ ...preset, ...patch }, touched);
    };

    return {
      presets,
      startupPresetId,
      setStartup: setStartupPresetId,
      update,
      rename: (id, name) => update(id, { name }, []),
      apply(id) {
        trackEvent('preset_applied', { context: 'recording' });
        const preset = findById(presets, id);
        if (preset) show(preset);
      },
      async saveCurrent() {
        // Created before the wallpaper is embedded. Otherwise two saves could finish in the same millisecond and get
        // the same id.
        const id = `preset-${Date.now()}`;
        const { selectedCameraSegmentId, selectedZoomId } = editor.getSelection();
        const look = getCurrentLook(editor.getDocument(), selectedCameraSegmentId, selectedZoomId);
        const settings = await embedWallpaper(look.settings);
        setPresets((list) => [
          ...list,
          toStored({ id, name: `Custom Preset #${list.length + 1}`, isDefault: false, ...look, settings }),
        ]);
        setActive(id);
        trackEvent('preset_saved', { context: 'recording' });
      },
      remove(id) {
        setPresets((list) => list.filter((preset) => preset.id !== id));
        if (isActive(id)) setActive(null);
      },
    };
  }, [editor, saved, setPresets, startupPresetId, setStartupPresetId]);
}
