import { isPlaceholderBackground } from '#shared/background/background-sources.ts';
import { completeDesktopPicture } from '#shared/background/import-desktop-wallpaper.ts';
import { getActions } from '../actions/editor-actions';
import type { Editor } from '../editor/editor';
import type { EditHistory } from '../session/history/edit-history';
import { followPieces } from '../session/media/follow-pieces';

const completions = new WeakMap<Editor, Promise<void>>();

async function completeBackground(editor: Editor, history: EditHistory): Promise<void> {
  const getBackground = () => editor.getDocument().settings.background;
  const lacking = getBackground();
  // The picture is large, and would hold the first frame up.
  if (editor.getView().isOpeningMedia) return;
  if (!isPlaceholderBackground(lacking) || lacking === editor.getView().savedBackground) return;
  const background = await completeDesktopPicture(lacking);
  if (getBackground() === lacking) getActions(editor).look.replaceUnchosenSettings({ background });
  // The background was undone or changed meanwhile. Undo and Redo then lead back to the wallpaper, not to its
  // placeholder.
  else history.completeBackground(lacking, background);
}

/** Fetches the desktop's wallpaper whenever the project gets a background that stands for it, as from a preset. */
export function followDesktopWallpaper(editor: Editor, history: EditHistory): void {
  followPieces(
    editor,
    ({ document, view }) => [document.settings.background, view.savedBackground, view.isOpeningMedia],
    () => void completions.set(editor, completeBackground(editor, history)),
  );
}

/** To be awaited before the project is written to a file, which would otherwise hold the placeholder's colour. */
export const untilBackgroundIsComplete = async (editor: Editor): Promise<void> => completions.get(editor);
