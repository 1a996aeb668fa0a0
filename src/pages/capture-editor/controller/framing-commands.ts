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

/** Changes of frame, background, global colour and output. */
export function createFramingCommands({ store }: EditorContext) {
  /** Once the user has framed the screenshot by hand, the start-up preset leaves it alone. */
  const hasUserEditedSettingsRef = { current: false };

  return {
    hasUserEditedSettingsRef,

    changeSettings(patch: Partial<ProjectSettings>) {
      const change = () => store.edit(changeLook(patch), 'settings');
      if (patch.background) measureEditorPerformanceOperation('background', change);
      else change();
    },

    /** Applies a preset, or those of its parts that are given. */
    applyPreset(settings: Partial<ProjectSettings>, globalColor?: string) {
      const edit = changeLook(structuredClone(settings), globalColor);
      measureEditorPerformanceOperation('background', () => store.edit(edit));
    },

    /** For what the editor fills in by itself, which is nothing to undo. */
    completeSettings: (patch: Partial<ProjectSettings>, globalColor?: string) =>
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
