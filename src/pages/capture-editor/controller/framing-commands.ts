import type { CaptureManifest } from '#contracts/project/capture-manifest';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { resolveFrameTransform, resolveVisibleSource } from '../geometry/frame-layout';
import type { EditorContext } from './editor-context';

/** Changes of frame, background and global colour. The layers move with the screenshot. */
export function createFramingCommands({ store, view }: EditorContext) {
  /** Once the user has framed the screenshot by hand, the start-up preset leaves it alone. */
  const hasUserEditedSettingsRef = { current: false };

  /** The stage may lag behind the document, and in crop mode it shows the whole PNG: only its balance crop is taken. */
  function getVisibleSource(document: CaptureManifest) {
    const { metrics, cropMode } = view.getState();
    const showsBalance = document.settings.video.balance?.enabled && cropMode !== 'screenshot';
    return resolveVisibleSource(document, showsBalance ? metrics?.sourceCrop : null);
  }

  function getTransformTo(settings: ProjectSettings) {
    const document = store.getDocument();
    return resolveFrameTransform(document.settings, settings, getVisibleSource(document));
  }

  return {
    hasUserEditedSettingsRef,

    changeSettings: (partial: Partial<ProjectSettings>) =>
      store.updateSettings(partial, getTransformTo({ ...store.getDocument().settings, ...partial })),

    applyPreset: (settings: ProjectSettings, globalColor: string) =>
      store.applyPreset(structuredClone(settings), globalColor, getTransformTo(settings)),

    changeGlobalColor(color: string) {
      hasUserEditedSettingsRef.current = true;
      store.setGlobalColor(color);
    },
  };
}
