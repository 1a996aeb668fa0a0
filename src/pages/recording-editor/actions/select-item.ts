import type { Editor } from '../editor/editor';

/** The caption settings lie over the inspector, so selecting something closes them. */
export const closingCaptionSettings =
  (editor: Editor, select: (id: string | null) => void) =>
  (id: string | null): void => {
    editor.setView({ captionSettingsOpen: false });
    select(id);
  };
