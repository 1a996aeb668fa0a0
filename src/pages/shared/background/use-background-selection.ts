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
    // The tab stays open if the document has only caught up with the user's choice.
    const hasCaughtUp = selection.source === inDocument.source;
    // The tab doesn't change when the desktop's wallpaper arrives late, because that would close a picker in use.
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
