/*
 * Joins the account's presets with a built-in one and applies them to the open screenshot.
 * Selecting a preset, a start-up preset that comes due and an edit of the active preset all pass
 * through `applyLook`, which may first have to wait for the desktop's wallpaper. Refs hold the
 * latest requested look and the start-up phase, so that late results can be recognized without a
 * render. Changes to the list go through `setPresets`, whereas the built-in preset is local state.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { trackEvent } from '#page-services/diagnostics/analytics';
import { DEFAULT_STARTUP_PRESET_ID } from '#page-services/presets/legacy-presets';
import { useSyncedPresets } from '#page-services/presets/use-synced-presets';
import { lacksDesktopPicture } from '#render-model/wallpaper/wallpapers';
import { isPlaceholderBackground } from '#shared/background/background-sources.ts';
import { completeDesktopPicture } from '#shared/background/import-desktop-wallpaper.ts';
import type { CaptureEditorHandle } from '../controller/capture-editor-handle';
import {
  CAPTURE_PRESET_STORAGE,
  type CaptureLook,
  type CaptureLookPart,
  type CapturePreset,
  toStoredPreset,
} from './capture-presets';
import { advanceStartupPhase, type StartupPhase } from './startup-preset';

/**
 * A part that is absent is left as it is in the screenshot.
 */
interface PartialLook {
  settings: Partial<ProjectSettings>;
  globalColor?: string;
}

const lookOf = ({ settings, globalColor }: CaptureLook): CaptureLook => ({ settings, globalColor });

/** Returns the account's presets after a built-in one, which has the look that the screenshot was opened with. */
export function useCapturePresets(editor: CaptureEditorHandle) {
  const { store, hasUserEditedSettingsRef } = editor;
  const { presets, setPresets, startupPresetId, setStartupPresetId, loadCount } =
    useSyncedPresets(CAPTURE_PRESET_STORAGE);
  // The initializer runs once, on the first render, so later edits of the document don't leak into
  // this preset.
  const [builtIn, setBuiltIn] = useState<CapturePreset>(() => ({
    id: DEFAULT_STARTUP_PRESET_ID,
    name: 'Default',
    isDefault: true,
    ...lookOf(store.getDocument()),
  }));
  const [activePresetId, setActivePresetId] = useState<string | null>(builtIn.id);
  const listed = [builtIn, ...presets];

  // Serves as a token: a look that has waited compares itself with this one by identity to learn
  // whether a newer one has replaced it.
  const latestLook = useRef<PartialLook>(null);
  // Writes at once unless the background lacks the desktop's picture. The `write` parameter lets
  // the start-up preset go through the editor's automatic changes instead of `applyPreset`.
  async function applyLook(look: PartialLook, write = editor.applyPreset): Promise<void> {
    const { settings, globalColor } = look;
    latestLook.current = look;
    if (!settings.background || !lacksDesktopPicture(settings.background)) {
      write(settings, globalColor);
      return;
    }
    // Adds the desktop's wallpaper before the preset is applied, so that one undo reverts the whole preset.
    const wasEdited = hasUserEditedSettingsRef.current;
    const background = await completeDesktopPicture(settings.background);
    // The wait leaves time for other actions. If preset A waits and the user selects B, the ref
    // holds B and A is dropped. The same happens if the edit flag has changed meanwhile. A flag
    // that was already set before the wait doesn't block the preset.
    const isWanted = latestLook.current === look && hasUserEditedSettingsRef.current === wasEdited;
    if (isWanted) write({ ...settings, background }, globalColor);
  }

  // Marks the preset as active immediately, even if its look is written only after the wallpaper
  // has arrived.
  function activatePreset(preset: CapturePreset, write?: typeof editor.applyPreset): void {
    setActivePresetId(preset.id);
    trackEvent('preset_applied', { context: 'capture' });
    void applyLook(preset, write);
  }

  const startup = useRef<StartupPhase>({ name: editor.applyStartupPreset ? 'waiting' : 'over' });
  // An effect event sees the presets, the start-up id and the flags of the latest render, so the
  // effect below can depend on the load count alone.
  const applyStartupPresetIfDue = useEffectEvent(() => {
    // A screenshot that is being saved or already has a source revision counts like one framed by
    // the user: the start-up phase ends without applying anything.
    const isSaved = editor.view.getState().isSaving || Boolean(store.getDocument().sourceRevision);
    const preset = presets.find(({ id }) => id === startupPresetId);
    const step = advanceStartupPhase(startup.current, preset, hasUserEditedSettingsRef.current || isSaved);
    startup.current = step.phase;
    if (step.apply) activatePreset(step.apply, editor.applyAutomaticSettings);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs after each load of the presets, but not after the user's own changes.
  useEffect(() => applyStartupPresetIfDue(), [loadCount]);

  // Searches only the account's presets, so the id of the built-in one changes nothing. The
  // patched preset is stripped of the desktop's picture again before it is stored.
  const patchPreset = (id: string, patch: Partial<CapturePreset>) =>
    setPresets((all) => all.map((preset) => (preset.id === id ? toStoredPreset({ ...preset, ...patch }) : preset)));

  return {
    presets: listed,
    activePresetId,
    startupPresetId,

    setStartupPreset(id: string) {
      // Ends the start-up phase, because the chosen preset is meant for the next screenshots only.
      startup.current = { name: 'over' };
      setStartupPresetId(id);
    },

    selectPreset(id: string) {
      const preset = listed.find((each) => each.id === id);
      if (!preset) return;
      // Ends the start-up phase first, so that a later load can't replace the user's choice.
      startup.current = { name: 'over' };
      activatePreset(preset);
    },

    registerCurrentPreset() {
      const id = `capture-preset-${Date.now()}`;
      // The number counts the account's presets without the built-in one: with two of them, the
      // new one is called "Custom Preset #3".
      setPresets((all) => [
        ...all,
        toStoredPreset({
          id,
          name: `Custom Preset #${all.length + 1}`,
          isDefault: false,
          ...lookOf(store.getDocument()),
        }),
      ]);
      setActivePresetId(id);
      trackEvent('preset_saved', { context: 'capture' });
    },

    renamePreset: (id: string, name: string) => patchPreset(id, { name }),

    /** Saves a preset. If it is active, the parts that the user has changed are applied at once. */
    updatePreset(id: string, patch: CaptureLook & { name: string }, touched: readonly CaptureLookPart[]) {
      patchPreset(id, patch);
      // Without a touched part, a mere change of name leaves the screenshot alone.
      if (id !== activePresetId || touched.length === 0) return;
      const { video, background } = patch.settings;
      // Only touched parts are passed on, so edits made to the others in the screenshot survive.
      // If just the color was touched, `settings` is empty, there is no background to complete,
      // and the color is written at once.
      void applyLook({
        settings: {
          ...(touched.includes('video') && { video }),
          ...(touched.includes('background') && { background }),
        },
        ...(touched.includes('globalColor') && { globalColor: patch.globalColor }),
      });
    },

    // The screenshot keeps the look of a deleted preset. Only the mark of the active one is
    // removed.
    deletePreset(id: string) {
      setPresets((all) => all.filter((preset) => preset.id !== id));
      if (id === activePresetId) setActivePresetId(null);
    },

    /**
     * Adds the desktop's wallpaper to the built-in preset. The wallpaper arrives late, but belongs to the initial look.
     */
    addWallpaperToBuiltIn({ background }: Partial<ProjectSettings>) {
      // Applies only while the built-in background is still a placeholder. Once a real one has
      // taken its place, later wallpapers are ignored.
      if (background && isPlaceholderBackground(builtIn.settings.background)) {
        setBuiltIn({ ...builtIn, settings: { ...builtIn.settings, background } });
      }
    },
  };
}
