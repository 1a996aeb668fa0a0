/*
 * Turns small edits of the project settings into the sections that `onChange` expects. The writer
 * looks up the settings and the callback through `latest` at the time of a call, so a handler from
 * an older render still builds on newer settings.
 */
import { useMemo } from 'react';
import { applyPatch, type Patch } from '#contracts/base/patch';
import type { BackgroundSettings } from '#contracts/project/background-settings';
import type { FrameSettings, ProjectSettings } from '#contracts/project/project-settings';
import { useLatest } from '#ui-kit/use-latest.ts';

export interface SettingsWriter {
  latest(): ProjectSettings;
  video(fields: Partial<FrameSettings>): void;
  background(patch: Patch<BackgroundSettings>): void;
  replaceBackground(background: BackgroundSettings): void;
}

/** Merges changes into the settings of the last render, so that a late write doesn't revert other edits. */
export function useSettingsWriter(settings: ProjectSettings, onChange: (partial: Partial<ProjectSettings>) => void) {
  const latest = useLatest({ settings, onChange });
  // Depends on `latest` alone, so the writer keeps its identity as long as `latest` does. A new
  // writer per render would defeat memoised children that take it as a prop.
  return useMemo<SettingsWriter>(() => {
    const replaceBackground = (background: BackgroundSettings) => latest.current.onChange({ background });
    return {
      latest: () => latest.current.settings,
      // The present fields come first, since `onChange` gets a whole `video` object and not just
      // the changed fields.
      video: (fields) => latest.current.onChange({ video: { ...latest.current.settings.video, ...fields } }),
      background: (patch) => replaceBackground(applyPatch(latest.current.settings.background, patch)),
      replaceBackground,
    };
  }, [latest]);
}
