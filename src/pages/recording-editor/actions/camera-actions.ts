/*
 * Hides, removes, selects and restyles the camera segments of the timeline. Hiding and removing
 * are edits with immediate history. Changes of settings also use a map that lives as long as these
 * actions and hands a segment's earlier corner radius to the edit.
 */
import type { CameraSettings } from '#contracts/capture/camera-bubble';
import { removeCameraSegment, setCameraHidden, updateCameraSettings } from '../document/camera-edits';
import { getCameraSettings } from '../document/derived';
import type { Editor } from '../editor/editor';
import { withCaptionSettingsClosed } from './select-item';

export function createCameraActions(editor: Editor) {
  /** Corner radius that each camera segment had before it filled the screen, by id. */
  const bubbleRadii = new Map<string, number>();
  const isHidden = (id: string) => editor.getDocument().hiddenCameraSegmentIds.includes(id);
  const setHidden = (id: string, hidden: boolean) =>
    editor.edit((document) => setCameraHidden(document, id, hidden), { history: 'immediate' });
  const remove = (id: string) => editor.edit((document) => removeCameraSegment(document, id), { history: 'immediate' });

  return {
    setHidden,
    remove,
    select: withCaptionSettingsClosed(editor, editor.selection.selectCameraSegment),
    toggleHidden: (id: string) => setHidden(id, !isHidden(id)),
    hideOrRemove: (id: string) => (isHidden(id) ? remove(id) : setHidden(id, true)),

    updateSettings(id: string, patch: Partial<CameraSettings>): void {
      const { positionMode, radius } = getCameraSettings(editor.getDocument(), id);
      // Must run before the edit and skip full-screen cameras. A radius of 24 noted here then
      // stays 24 through later edits in screen mode.
      if (positionMode !== 'screen') bubbleRadii.set(id, radius);
      editor.edit((document) => updateCameraSettings(document, id, patch, bubbleRadii.get(id)));
    },
  };
}
