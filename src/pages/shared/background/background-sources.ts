/*
 * Reads and builds background settings for the rest of the panel, without keeping state. One group
 * of functions turns a background into a source key, an open tab and the starting state of the
 * colour picker. Another builds the patches for a chosen colour or a restored background. Both
 * rest on the same test for the placeholder, a background that still waits for the desktop's
 * wallpaper, so a colour that the user picks must never pass that test.
 */
import { applyPatch, type Patch } from '#contracts/base/patch';
import {
  type BackgroundSettings,
  type GradientStop,
  UNTOUCHED_BACKGROUND,
} from '#contracts/project/background-settings';
import type { ProjectSettings } from '#contracts/project/project-settings';
import { nameOfPicture } from '#render-model/base/picture-files';
import {
  CUSTOM_WALLPAPERS,
  isDesktopWallpaperBackground,
  lacksDesktopPicture,
} from '#render-model/wallpaper/wallpapers';
import type { ColorSnapshot } from '../color/custom-color-button';
import type { PickerTab } from '../color/custom-color-picker';
import {
  type GradientState,
  gradientCssOf,
  nearestDirectionIndex,
  sortStops,
  toCssAngle,
} from '../color/gradient-state';

export type BackgroundCategory = 'mac' | 'library' | 'custom';

export interface BackgroundSelection {
  /** Identifies the wallpaper, upload, colour or gradient that the background shows. */
  source: string;
  category: BackgroundCategory;
}

/** Settings that are reset when the user switches the wallpapers off, and restored afterwards. */
interface WallpaperLook {
  padding: number;
  borderRadius: number;
  background: BackgroundSettings;
}

/**
 * Used when the wallpapers are switched on before they have been switched off once, as there is no
 * earlier look to return to.
 */
export const WALLPAPER_RESTORE_DEFAULTS: WallpaperLook = {
  padding: 64,
  borderRadius: 24,
  background: UNTOUCHED_BACKGROUND,
};

/** Patch that removes the image, so that the colour or gradient becomes visible. */
export const NO_PICTURE: Patch<BackgroundSettings> = {
  wallpaperId: undefined,
  wallpaperUploadUrl: undefined,
  wallpaperUploadSource: undefined,
  wallpaperTransform: undefined,
};

const hasPicture = ({ wallpaperId, wallpaperUploadUrl }: BackgroundSettings) =>
  Boolean(wallpaperId || wallpaperUploadUrl);

/**
 * A plain colour with padding 0 and radius 0 doesn't count as a frame, while a padding of 1 is
 * enough to make it one.
 */
export const showsWallpaper = ({ video, background }: ProjectSettings): boolean =>
  hasPicture(background) || lacksDesktopPicture(background) || video.padding !== 0 || video.borderRadius !== 0;

/**
 * Compares just the fields that `UNTOUCHED_BACKGROUND` lists, so a change to another field, such
 * as an added effect, may leave the background a placeholder.
 */
export const isPlaceholderBackground = (background: BackgroundSettings): boolean =>
  lacksDesktopPicture(background) ||
  (!hasPicture(background) &&
    Object.entries(UNTOUCHED_BACKGROUND).every(
      ([field, value]) => background[field as keyof BackgroundSettings] === value,
    ));

/**
 * Returns the patch for a colour that the user has chosen. If the result would look like the placeholder for the
 * desktop's wallpaper, `secondaryColor` is set to tell them apart.
 */
export const withColor = (background: BackgroundSettings, color: string): Patch<BackgroundSettings> => {
  const patch: Patch<BackgroundSettings> = { ...NO_PICTURE, type: 'solid', color };
  // Tries the patch on the whole background first, because the test also depends on fields that
  // the patch leaves alone.
  return isPlaceholderBackground(applyPatch(background, patch)) ? { ...patch, secondaryColor: color } : patch;
};

/** Restores a background that the user chose earlier, but keeps the current effects. */
export function restoreBackground(
  now: BackgroundSettings,
  { effects: _, ...earlier }: BackgroundSettings,
): BackgroundSettings {
  // `NO_PICTURE` comes first, so that a picture in `now` is cleared even where `earlier` has no
  // such fields.
  const restored = applyPatch(now, { ...NO_PICTURE, ...earlier });
  // Without this, a restored placeholder would be replaced with the desktop's wallpaper.
  return isPlaceholderBackground(restored) ? applyPatch(restored, withColor(restored, restored.color)) : restored;
}

/**
 * Ids that aren't in `CUSTOM_WALLPAPERS` count as 'mac', including unknown ones.
 */
const catalogueOf = (wallpaperId: string) =>
  CUSTOM_WALLPAPERS.some(({ id }) => id === wallpaperId) ? 'library' : 'mac';

export const getUploadSourceKey = (url: string): string => `upload:${nameOfPicture(url)}`;

/**
 * An upload takes precedence over a wallpaper id, and both over colours. Two stops give a key such
 * as `gradient:#ff0000:0|#0000ff:100`, which leaves out the angle.
 */
export function getBackgroundSourceKey(background: BackgroundSettings): string {
  const { wallpaperUploadUrl, wallpaperId, color, secondaryColor, gradientAngle, gradientStops } = background;
  if (wallpaperUploadUrl) return getUploadSourceKey(wallpaperUploadUrl);
  if (wallpaperId) return `${catalogueOf(wallpaperId)}:${wallpaperId}`;
  if (background.type !== 'gradient') return `color:${color}`;
  if (!gradientStops) return `gradient:${color}:${secondaryColor}:${gradientAngle}`;
  return `gradient:${gradientStops.map((stop) => `${stop.color}:${stop.position}`).join('|')}`;
}

export function getBackgroundSelection(background: BackgroundSettings): BackgroundSelection {
  const source = getBackgroundSourceKey(background);
  if (isDesktopWallpaperBackground(background) || isPlaceholderBackground(background))
    return { source, category: 'library' };
  const { wallpaperId, wallpaperUploadUrl } = background;
  return { source, category: wallpaperId && !wallpaperUploadUrl ? catalogueOf(wallpaperId) : 'custom' };
}

/**
 * With fewer than two stops, the two plain colours become the ends of the gradient at 0 and 100.
 */
function getSortedGradientStops({ gradientStops = [], color, secondaryColor }: BackgroundSettings): GradientStop[] {
  if (gradientStops.length >= 2) return sortStops(gradientStops);
  return [
    { color, position: 0 },
    { color: secondaryColor, position: 100 },
  ];
}

/** Content of the "Custom" tab and the initial state of its colour picker. */
export interface CustomBackgroundState {
  snapshot?: ColorSnapshot;
  tab: PickerTab;
  gradient?: GradientState;
}

export function getCustomBackgroundState(background: BackgroundSettings): CustomBackgroundState {
  const { color, wallpaperUploadUrl, wallpaperTransform } = background;
  if (wallpaperUploadUrl && !isDesktopWallpaperBackground(background)) {
    return { snapshot: { color, wallpaperUploadUrl, wallpaperTransform }, tab: 'image' };
  }
  // What remains here is a catalogue wallpaper or the desktop's. Neither is the user's own, so the
  // missing snapshot tells `remember` to keep what it has.
  if (hasPicture(background)) return { tab: 'color' };
  if (background.type !== 'gradient') return { snapshot: { color }, tab: 'color' };
  const stops = getSortedGradientStops(background);
  const cssAngle = toCssAngle(background.gradientAngle);
  return {
    snapshot: { color, gradientCss: gradientCssOf(`${cssAngle}deg`, stops) },
    tab: 'gradient',
    gradient: {
      stops: stops.map((stop, index) => ({ ...stop, id: `stop-${index}` })),
      directionIndex: nearestDirectionIndex(cssAngle),
    },
  };
}
