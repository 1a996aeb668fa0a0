import { isPlaceholderBackground } from '#shared/background/background-sources.ts';
import { completeDesktopPicture } from '#shared/background/import-desktop-wallpaper.ts';
import { getActions } from '../actions/editor-actions';
import type { Editor } from '../editor/editor';
import { followPieces } from '../session/media/follow-pieces';

const completions = new WeakMap<Editor, Promise<void>>();

async function completeBackground(editor: Editor): Promise<void> {
  const getBackground = () => editor.getDocument().settings.background;
  const lacking = getBackground();
  // The picture is large, and would hold the first frame up.
  if (editor.getView().isOpeningMedia) return;
  if (!isPlaceholderBackground(lacking) || lacking === editor.getView().savedBackground) return;
  const background = await completeDesktopPicture(lacking);
  if (getBackground() === lacking) getActions(editor).look.replaceUnchosenSettings({ background });
}

/** Fetches the desktop's wallpaper whenever the project gets a background that stands for it, as from a preset. */
export function followDesktopWallpaper(editor: Editor): void {
  followPieces(
    editor,
    ({ document, view }) => [document.settings.background, view.savedBackground, view.isOpeningMedia],
    () => void completions.set(editor, completeBackground(editor)),
  );
}

/** An export that didn't wait for this would show the plain colour that the preview is about to replace. */
export const untilBackgroundIsComplete = async (editor: Editor): Promise<void> => completions.get(editor);
