import type { ProjectSettings } from '#contracts/project/project-settings';
import type { EditorContext } from './editor-context';

/** Changes of frame, background and global colour. */
export function createFramingCommands({ store }: EditorContext) {
  /** Once the user has framed the screenshot by hand, the start-up preset leaves it alone. */
  const hasUserEditedSettingsRef = { current: false };

  return {
    hasUserEditedSettingsRef,

    changeSettings: (partial: Partial<ProjectSettings>) => store.updateSettings(partial),

    applyPreset: (settings: ProjectSettings, globalColor: string) =>
      store.applyPreset(structuredClone(settings), globalColor),

    changeGlobalColor(color: string) {
      hasUserEditedSettingsRef.current = true;
      store.setGlobalColor(color);
    },
  };
}
