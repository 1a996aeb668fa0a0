import { offeredBridge } from '#page-services/page-bridge';
import { getActions } from '../actions/editor-actions';
import { lacksDesktopPicture } from '../document/look-edits';
import { merge } from '../document/pieces';
import type { Editor } from '../editor/editor';
import { followPieces } from '../session/media/follow-pieces';

/** Fetches the desktop's wallpaper whenever a preset has asked for it. Where it can't be had, the colour under it shows. */
export function followDesktopWallpaper(editor: Editor): void {
  const getBackground = () => editor.getDocument().settings.background;
  followPieces(
    editor,
    ({ document }) => [document.settings.background],
    async () => {
      const background = getBackground();
      if (!lacksDesktopPicture(editor.getDocument())) return;
      const answer = await offeredBridge()
        .importCurrentDesktopWallpaper?.()
        .catch(() => null);
      if (getBackground() !== background) return;
      getActions(editor).look.completeSettings({
        background: merge(
          background,
          answer?.ok ? { wallpaperUploadUrl: answer.assetUrl } : { wallpaperUploadSource: undefined },
        ),
      });
    },
  );
}
