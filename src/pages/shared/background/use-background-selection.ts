import { useMemo, useState } from 'react';
import type { BackgroundSettings } from '#contracts/project/background-settings';
import { isDesktopWallpaperBackground } from '#render-model/wallpaper/wallpapers';
import { type BackgroundSelection, getBackgroundSelection, WALLPAPER_RESTORE_DEFAULTS } from './background-sources';

const PLACEHOLDER = getBackgroundSelection(WALLPAPER_RESTORE_DEFAULTS.background);

/** Returns the open tab and the highlighted tile. Both follow the document, but react to the user immediately. */
export function useBackgroundSelection(background: BackgroundSettings) {
  const inDocument = useMemo(() => getBackgroundSelection(background), [background]);
  const [state, setState] = useState({ followed: inDocument, selection: inDocument });
  const [pressedSource, setPressedSource] = useState<string | null>(null);

  const { followed, selection } = state;
  if (followed.source !== inDocument.source || followed.category !== inDocument.category) {
    // Whether the document has only caught up with the user's choice. The open tab then stays the same.
    const hasCaughtUp = selection.source === inDocument.source;
    // Whether the desktop's wallpaper has arrived late. The open tab then stays the same, too, because changing it
    // would close a picker in use.
    const hasImportArrived = followed.source === PLACEHOLDER.source && isDesktopWallpaperBackground(background);
    const { category } = hasCaughtUp || hasImportArrived ? selection : inDocument;
    setState({ followed: inDocument, selection: { source: inDocument.source, category } });
  }

  // Highlights a tile as soon as it is pressed, before the click changes the document.
  const highlightedSource = pressedSource ?? selection.source;
  return useMemo(
    () => ({
      category: selection.category,
      highlightedSource,
      setPressedSource,
      select: (change: Partial<BackgroundSelection>) =>
        setState((before) => ({ ...before, selection: { ...before.selection, ...change } })),
    }),
    [selection.category, highlightedSource],
  );
}

export type BackgroundSelectionState = ReturnType<typeof useBackgroundSelection>;
