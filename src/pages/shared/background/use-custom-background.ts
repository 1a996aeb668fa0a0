import { useState } from 'react';
import type { BackgroundSettings } from '#contracts/project/background-settings';
import type { RetainedWallpaper } from '../color/custom-color-picker';
import { type CustomBackgroundState, getCustomBackgroundState } from './background-sources';

export interface CustomBackground extends CustomBackgroundState {
  background?: BackgroundSettings;
  retainedWallpaper?: RetainedWallpaper;
}

function remember(before: CustomBackground, background: BackgroundSettings): CustomBackground {
  const current = getCustomBackgroundState(background);
  if (!current.snapshot) return before;
  const { wallpaperUploadUrl: url, wallpaperTransform: transform } = current.snapshot;
  return { ...before, ...current, background, ...(url && { retainedWallpaper: { url, transform } }) };
}

/** The user's own background, kept while a wallpaper shows, with the last gradient and the last upload. */
export function useCustomBackground(background: BackgroundSettings): CustomBackground {
  const [state, setState] = useState(() => ({ background, custom: remember({ tab: 'color' }, background) }));
  if (state.background === background) return state.custom;
  const custom = remember(state.custom, background);
  setState({ background, custom });
  return custom;
}
