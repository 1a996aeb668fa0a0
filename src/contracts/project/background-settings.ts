export interface GradientStop {
  color: string;
  /** 0 to 100. */
  position: number;
}

/** The crop of an uploaded picture: a zoom of 1 to 2 and where the window sits in what the fit leaves over, 0 to 1. */
export interface WallpaperCropTransform {
  scale: number;
  focalX: number;
  focalY: number;
}

export type WallpaperEffectName = 'blur' | 'noise' | 'dither' | 'ascii' | 'pixelate' | 'monochrome';

export interface WallpaperEffectSetting {
  enabled: boolean;
  /** 0 to 100. */
  amount: number;
  /** Percent; ASCII art only. */
  opacity?: number;
  /** An unsigned 32-bit integer; noise only. */
  seed?: number;
}

export type WallpaperEffectsSettings = { [Name in WallpaperEffectName]?: WallpaperEffectSetting };

/** What fills the canvas behind a video or screenshot. A picture, when there is one, is drawn whatever `type` says. */
export interface BackgroundSettings {
  type: 'solid' | 'gradient';
  color: string;
  secondaryColor: string;
  /** Degrees: 0 runs left to right, 90 top to bottom. */
  gradientAngle: number;
  /** Used instead of the two colours when there are two or more. */
  gradientStops?: readonly GradientStop[];
  /** Stored and compared, never drawn. */
  pattern: string;
  patternOpacity: number;
  /** A picture of the built-in catalogue. */
  wallpaperId?: string;
  /** The user's picture, or the imported desktop wallpaper; it wins over `wallpaperId`. */
  wallpaperUploadUrl?: string;
  wallpaperUploadSource?: 'custom' | 'desktop';
  wallpaperTransform?: WallpaperCropTransform;
  effects?: WallpaperEffectsSettings;
}

/** Stands for "nothing chosen yet": the background panel puts the desktop's wallpaper in the place of these values. */
export const UNTOUCHED_BACKGROUND: Readonly<BackgroundSettings> = {
  type: 'solid',
  color: '#222222',
  secondaryColor: '#16213e',
  gradientAngle: 135,
  pattern: 'none',
  patternOpacity: 0.1,
};
