export interface GradientStop {
  color: string;
  /** Position of the colour in the gradient, from 0 to 100. */
  position: number;
}

/** Crop of an uploaded wallpaper: a zoom from 1 to 2, and the position of the visible part from 0 to 1. */
export interface WallpaperCropTransform {
  scale: number;
  focalX: number;
  focalY: number;
}

export type WallpaperEffectName = 'blur' | 'noise' | 'dither' | 'ascii' | 'pixelate' | 'monochrome';

export interface WallpaperEffectSetting {
  enabled: boolean;
  /** Strength from 0 to 100. */
  amount: number;
  /** Opacity in percent, for ASCII art only. */
  opacity?: number;
  /** Random seed for noise, an unsigned 32-bit integer. */
  seed?: number;
}

export type WallpaperEffectsSettings = { [Name in WallpaperEffectName]?: WallpaperEffectSetting };

/** The background of a video or screenshot. A picture, if there is one, is drawn whatever `type` says. */
export interface BackgroundSettings {
  type: 'solid' | 'gradient';
  color: string;
  secondaryColor: string;
  /** Angle in degrees: 0 runs from left to right, 90 from top to bottom. */
  gradientAngle: number;
  /** Colour stops of the gradient. Two or more replace its two colours. */
  gradientStops?: readonly GradientStop[];
  /** Pattern of the background in older projects. It is stored and compared, but never drawn. */
  pattern: string;
  patternOpacity: number;
  /** Id of a built-in wallpaper. */
  wallpaperId?: string;
  /** The user's own picture or the imported desktop wallpaper. It has priority over `wallpaperId`. */
  wallpaperUploadUrl?: string;
  wallpaperUploadSource?: 'custom' | 'desktop';
  wallpaperTransform?: WallpaperCropTransform;
  effects?: WallpaperEffectsSettings;
}

/** Background of a new project. The background panel replaces these exact values with the desktop's wallpaper. */
export const UNTOUCHED_BACKGROUND: Readonly<BackgroundSettings> = {
  type: 'solid',
  color: '#222222',
  secondaryColor: '#16213e',
  gradientAngle: 135,
  pattern: 'none',
  patternOpacity: 0.1,
};
