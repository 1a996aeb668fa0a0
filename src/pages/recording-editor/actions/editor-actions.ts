import type { CursorSettings } from '#contracts/project/cursor-settings';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { rememberFor } from '#render-model/base/remember';
import { normalizeCursorSettings } from '#render-model/cursor/cursor-settings';
import { changeSettings } from '../document/look-edits';
import { merge } from '../document/pieces';
import type { Editor } from '../editor/editor';
import { createAudioActions } from './audio-actions';
import { createBlockProperties } from './block-properties';
import { createCameraActions } from './camera-actions';
import { createCardActions } from './card-actions';
import { createClipboardActions } from './clipboard-actions';
import { createCropActions } from './crop-actions';
import { createOverlayActions } from './overlay-actions';
import { createSegmentActions } from './segment-actions';
import { createTransport } from './transport';
import { createZoomActions } from './zoom-actions';

export type EditorActions = ReturnType<typeof getActions>;

/**
 * Returns the commands that a user can run in an editor. Each combines an edit with its selection, undo step and
 * analytics. Menus, keys, timeline, preview and inspector call the same functions, which never change.
 */
export const getActions = rememberFor((editor: Editor) => {
  const transport = createTransport(editor);
  const segments = createSegmentActions(editor, transport);
  const audio = createAudioActions(editor);
  /** Changes settings without an undo step, for what the editor fills in by itself, such as the desktop's wallpaper. */
  const changeSettingsWithoutUndo = (patch: Partial<ProjectSettings>) =>
    editor.edit((document) => changeSettings(document, patch), { history: 'none' });
  return {
    transport,
    segments,
    audio,
    zooms: createZoomActions(editor),
    cards: createCardActions(editor, transport, segments),
    camera: createCameraActions(editor),
    crop: createCropActions(editor),
    properties: createBlockProperties(editor),
    clipboard: createClipboardActions(editor, transport, audio),
    overlays: {
      blur: createOverlayActions(editor, transport, 'blur'),
      image: createOverlayActions(editor, transport, 'image'),
      text: createOverlayActions(editor, transport, 'text'),
    },
    look: {
      updateSettings: (patch: Partial<ProjectSettings>) => editor.edit((document) => changeSettings(document, patch)),
      /** Replaces a placeholder background that the user hasn't changed yet. A saved project keeps its background. */
      replaceUnchosenSettings(patch: Partial<ProjectSettings>): void {
        if (editor.getDocument().settings.background !== editor.getView().savedBackground)
          changeSettingsWithoutUndo(patch);
      },
      updateCursorSettings: (patch: Partial<CursorSettings>) =>
        editor.edit((document) =>
          merge(document, { cursorSettings: normalizeCursorSettings({ ...document.cursorSettings, ...patch }) }),
        ),
    },
    /** Closes the inspector's current panel by clearing the selection and ending crop mode. */
    closePanel(): void {
      editor.selection.resetAllSelections();
      editor.setView({ isCropMode: false });
    },
  };
});
