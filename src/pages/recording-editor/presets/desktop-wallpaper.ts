import { lacksDesktopPicture } from '#render-model/wallpaper/wallpapers';
import { completeDesktopPicture } from '#shared/background/import-desktop-wallpaper.ts';
import { getActions } from '../actions/editor-actions';
import type { Editor } from '../editor/editor';
import { followPieces } from '../session/media/follow-pieces';

/** Fetches the desktop's wallpaper whenever a preset has asked for it. */
export function followDesktopWallpaper(editor: Editor): void {
  const getBackground = () => editor.getDocument().settings.background;
  followPieces(
    editor,
    () => [getBackground()],
    async () => {
      const lacking = getBackground();
      if (!lacksDesktopPicture(lacking)) return;
      const background = await completeDesktopPicture(lacking);
      if (getBackground() === lacking) getActions(editor).look.completeSettings({ background });
    },
  );
}
