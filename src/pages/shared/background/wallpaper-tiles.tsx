/*
 * Renders the thumbnails of a wallpaper catalogue and applies the one that is clicked. A press
 * marks the tile's source before the click completes, and leaving the tile takes the mark back. A
 * tile counts as chosen when its source key equals `highlightedSource`, so the keys built here
 * must have the same form as those kept in `selection`.
 */
import { LoaderCircle, Monitor } from 'lucide-react';
import { memo } from 'react';
import { CUSTOM_WALLPAPERS, MAC_WALLPAPERS } from '#render-model/wallpaper/wallpapers';
import { Tooltip } from '#ui-kit/menus/tooltip.tsx';
import styles from './background.module.css';
import { getUploadSourceKey, NO_PICTURE } from './background-sources';
import type { BackgroundSelectionState } from './use-background-selection';
import type { DesktopWallpaper } from './use-desktop-wallpaper';
import type { SettingsWriter } from './use-settings-writer';

function DesktopTile({
  desktop: { state, choose },
  highlightedSource,
}: {
  desktop: DesktopWallpaper;
  highlightedSource: string;
}) {
  // After a failure there is no picture to offer, so the tile disappears. The other phases share
  // one button and differ in its content.
  if (state.phase === 'failed') return null;
  return (
    <Tooltip text="Desktop wallpaper">
      <button
        type="button"
        className={styles.tile}
        aria-label="Desktop wallpaper"
        aria-pressed={state.phase === 'known' && highlightedSource === getUploadSourceKey(state.url)}
        aria-busy={state.phase !== 'known'}
        onClick={choose}
      >
        {state.phase === 'known' && <img src={state.url} alt="" decoding="async" draggable={false} />}
        {state.phase === 'importing' && <LoaderCircle size={18} className={styles.spinner} />}
        {state.phase === 'unknown' && <Monitor size={18} />}
      </button>
    </Tooltip>
  );
}

interface WallpaperTilesProps {
  /**
   * The custom tab has no catalogue. `WallpaperSection` handles it before it renders the tiles.
   */
  category: 'mac' | 'library';
  /**
   * Memoisation works as long as this object and the other props keep their identity between
   * renders.
   */
  selection: BackgroundSelectionState;
  desktop: DesktopWallpaper;
  write: SettingsWriter;
}

/** Thumbnails of one wallpaper catalogue. Memoised, so that dragging a slider doesn't render them again. */
export const WallpaperTiles = memo(function WallpaperTiles({
  category,
  selection,
  desktop,
  write,
}: WallpaperTilesProps) {
  const { highlightedSource, setPressedSource, select } = selection;
  const release = () => setPressedSource(null);
  return (
    <div className={styles.tiles}>
      {category === 'library' && <DesktopTile desktop={desktop} highlightedSource={highlightedSource} />}
      {(category === 'mac' ? MAC_WALLPAPERS : CUSTOM_WALLPAPERS).map(({ id, thumb }, index) => {
        // The prefix keeps equal ids of the two catalogues apart: an id "a" becomes "mac:a" or
        // "library:a".
        const source = `${category}:${id}`;
        return (
          <button
            key={id}
            type="button"
            className={styles.tile}
            aria-label={`Wallpaper ${index + 1}`}
            aria-pressed={source === highlightedSource}
            onPointerDown={({ button }) => button === 0 && setPressedSource(source)}
            onPointerLeave={release}
            onClick={() => {
              // Clears the press explicitly, since the pointer may still rest on the tile after
              // the click and `onPointerLeave` hasn't run.
              release();
              select({ source, category });
              // The spread comes first, so that the id chosen here wins over a field of the same
              // name.
              write.background({ ...NO_PICTURE, wallpaperId: id });
            }}
          >
            <img src={thumb} alt="" decoding="async" draggable={false} />
          </button>
        );
      })}
    </div>
  );
});
