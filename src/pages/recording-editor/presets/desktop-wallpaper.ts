import { isPlaceholderBackground } from '#shared/background/background-sources.ts';
import { completeDesktopPicture } from '#shared/background/import-desktop-wallpaper.ts';
import { getActions } from '../actions/editor-actions';
import type { Editor } from '../editor/editor';
import type { EditHistory } from '../session/history/edit-history';
import { watchState } from '../session/media/watch-state';

const completions = new WeakMap<Editor, Promise<void>>();

async function completeBackground(editor: Editor, history: EditHistory): Promise<void> {
  const getBackground = () => editor.getDocument().settings.background;
  const lacking = getBackground();
  // Waits until the video is open. The wallpaper is large and would delay the first frame.
  if (editor.getView().isOpeningMedia) return;
  if (!isPlaceholderBackground(lacking) || lacking === editor.getView().savedBackground) return;
  const background = await completeDesktopPicture(lacking);
  if (getBackground() === lacking) getActions(editor).look.replaceUnchosenSettings({ background });
  // If the background has changed since, replaces the placeholder only in the undo steps, so that undo restores the
  // wallpaper.
  else history.completeBackground(lacking, background);
}

/** Imports the desktop's wallpaper whenever the project gets a placeholder for it, for example from a preset. */
export function followDesktopWallpaper(editor: Editor, history: EditHistory): void {
  watchState(
    editor,
    ({ document, view }) => [document.settings.background, view.savedBackground, view.isOpeningMedia],
    () => void completions.set(editor, completeBackground(editor, history)),
  );
}

/**
 * Waits until a placeholder background is replaced. Otherwise a saved project would contain the placeholder's colour
 * instead of the wallpaper.
 */
export const waitForBackground = async (editor: Editor): Promise<void> => completions.get(editor);
