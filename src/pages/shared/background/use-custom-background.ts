/*
 * Keeps the user's own background in component state while the document shows something else. Each
 * new background passes through `remember`, which merges it into the memory or ignores it. The
 * memory is also a picture holder, so its image URL can be updated when files move.
 */
import { useState } from 'react';
import type { BackgroundSettings } from '#contracts/project/background-settings';
import type { RetainedWallpaper } from '../color/custom-color-picker';
import { type CustomBackgroundState, getCustomBackgroundState } from './background-sources';
import { type PictureHolder, usePictureHolder } from './picture-holder';

export interface CustomBackground extends CustomBackgroundState {
  background?: BackgroundSettings;
  retainedWallpaper?: RetainedWallpaper;
}

function remember(before: CustomBackground, background: BackgroundSettings): CustomBackground {
  const current = getCustomBackgroundState(background);
  if (!current.snapshot) return before;
  const { wallpaperUploadUrl: url, wallpaperTransform: transform } = current.snapshot;
  // Fields missing from `current` survive from `before`. After a gradient and then a plain colour,
  // the tab is 'color', but the gradient is still there.
  return { ...before, ...current, background, ...(url && { retainedWallpaper: { url, transform } }) };
}

function replaceUrls(before: CustomBackground, getNewUrl: (url: string) => string): CustomBackground {
  const { background, retainedWallpaper } = before;
  if (!retainedWallpaper) return before;
  const custom = { ...before, retainedWallpaper: { ...retainedWallpaper, url: getNewUrl(retainedWallpaper.url) } };
  // The retained upload may be older than the remembered background, which then has no URL to
  // replace.
  if (!background?.wallpaperUploadUrl) return custom;
  // Runs `remember` again, so that the snapshot gets the new URL too.
  return remember(custom, { ...background, wallpaperUploadUrl: getNewUrl(background.wallpaperUploadUrl) });
}

/**
 * Returns the user's own background, with the last gradient and upload, which are remembered while a wallpaper is
 * shown.
 */
export function useCustomBackground(
  background: BackgroundSettings,
  pictureHolders?: Set<PictureHolder>,
): CustomBackground {
  const [state, setState] = useState(() => ({ background, custom: remember({ tab: 'color' }, background) }));
  usePictureHolder(pictureHolders, {
    listUrls: () => (state.custom.retainedWallpaper ? [state.custom.retainedWallpaper.url] : []),
    replaceUrls: (getNewUrl) => setState((before) => ({ ...before, custom: replaceUrls(before.custom, getNewUrl) })),
  });
  // Compares by reference, which also ends the repeated render that `setState` causes below.
  if (state.background === background) return state.custom;
  const custom = remember(state.custom, background);
  setState({ background, custom });
  return custom;
}
