import type { Editor } from '../editor/editor';

/** The caption settings lie over the inspector, so selecting something closes them. A click that only seeks does not. */
export const closingCaptionSettings =
  (editor: Editor, select: (id: string | null) => void) =>
  (id: string | null): void => {
    if (id !== null) editor.setView({ captionSettingsOpen: false });
    select(id);
  };
