import type { CaptureExportSettings } from '#contracts/project/capture-manifest';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { measureEditorPerformanceOperation } from '#page-services/diagnostics/editor-performance';
import { changeSettings } from '../document/framing';
import type { CaptureEdit } from '../document/layers';
import type { EditorContext } from './editor-context';

const changeLook =
  (settings: Partial<ProjectSettings>, globalColor?: string): CaptureEdit =>
  (document) =>
    changeSettings({ ...document, globalColor: globalColor ?? document.globalColor }, settings);

/** Creates the commands for frame, background, global colour and export settings. */
export function createFramingCommands({ store }: EditorContext) {
  /** True once the user has changed the look by hand. The start-up preset is no longer applied then. */
  const hasUserEditedSettingsRef = { current: false };

  return {
    hasUserEditedSettingsRef,

    changeSettings(patch: Partial<ProjectSettings>) {
      const change = () => store.edit(changeLook(patch), 'settings');
      if (patch.background) measureEditorPerformanceOperation('background', change);
      else change();
    },

    /** Applies a preset, or only some of its parts. */
    applyPreset(settings: Partial<ProjectSettings>, globalColor?: string) {
      const edit = changeLook(structuredClone(settings), globalColor);
      measureEditorPerformanceOperation('background', () => store.edit(edit));
    },

    /** Applies changes that the editor makes automatically. They get no undo step. */
    applyAutomaticSettings: (patch: Partial<ProjectSettings>, globalColor?: string) =>
      store.edit(changeLook(patch, globalColor), null),

    changeExportSettings: (patch: Partial<CaptureExportSettings>) =>
      store.edit(
        (document) => ({ ...document, exportSettings: { ...document.exportSettings, ...patch } }),
        'exportSettings',
      ),

    changeGlobalColor(globalColor: string) {
      hasUserEditedSettingsRef.current = true;
      store.edit((document) => ({ ...document, globalColor }), 'globalColor');
    },
  };
}
