import { useMemo, useState } from 'react';
import type { BackgroundSettings } from '#contracts/project/background-settings';
import { isDesktopWallpaperBackground } from '#render-model/wallpaper/wallpapers';
import { type BackgroundSelection, getBackgroundSelection, WALLPAPER_RESTORE_DEFAULTS } from './background-sources';

const PLACEHOLDER = getBackgroundSelection(WALLPAPER_RESTORE_DEFAULTS.background);

/** The tab that shows and the tile that is ringed. They follow the document, but may run ahead of it. */
export function useBackgroundSelection(background: BackgroundSettings) {
  const inDocument = useMemo(() => getBackgroundSelection(background), [background]);
  const [state, setState] = useState({ followed: inDocument, selection: inDocument });
  const [pressedSource, setPressedSource] = useState<string | null>(null);

  const { followed, selection } = state;
  if (followed.source !== inDocument.source || followed.category !== inDocument.category) {
    // The tab stays when the document has only caught up with what was picked in it.
    const hasCaughtUp = selection.source === inDocument.source;
    // It also stays when the desktop's wallpaper arrives late, which would close a picker under the user's hands.
    const hasImportArrived = followed.source === PLACEHOLDER.source && isDesktopWallpaperBackground(background);
    const { category } = hasCaughtUp || hasImportArrived ? selection : inDocument;
    setState({ followed: inDocument, selection: { source: inDocument.source, category } });
  }

  // A tile is ringed as soon as it is pressed, before its click has changed the document.
  const ringedSource = pressedSource ?? selection.source;
  return useMemo(
    () => ({
      category: selection.category,
      ringedSource,
      setPressedSource,
      select: (change: Partial<BackgroundSelection>) =>
        setState((before) => ({ ...before, selection: { ...before.selection, ...change } })),
    }),
    [selection.category, ringedSource],
  );
}

export type BackgroundSelectionState = ReturnType<typeof useBackgroundSelection>;
