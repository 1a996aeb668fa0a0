import type { Editor } from '../editor/editor';

/**
 * Wraps a function that selects an item, so that it closes the caption settings, which cover the inspector. They stay
 * open if nothing is selected, as after a click that only moves the playhead.
 */
export const withCaptionSettingsClosed =
  (editor: Editor, select: (id: string | null) => void) =>
  (id: string | null): void => {
    if (id !== null) editor.setView({ captionSettingsOpen: false });
    select(id);
  };
