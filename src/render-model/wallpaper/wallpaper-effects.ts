import type {
  WallpaperEffectName,
  WallpaperEffectSetting,
  WallpaperEffectsSettings,
} from '#contracts/project/background-settings';
import type { DrawingContext } from '../base/canvas';
import { applyBlur, applyMonochrome, applyNoise, applyPixelate } from './wallpaper-effects-layers';
import { applyAscii, applyDither } from './wallpaper-effects-pixels';

type EffectPass = (context: DrawingContext, width: number, height: number, setting: WallpaperEffectSetting) => void;

/** Wallpaper effects in the order in which they are applied, whatever the order of the settings. */
const passes: readonly (readonly [WallpaperEffectName, EffectPass])[] = [
  ['blur', applyBlur],
  ['noise', applyNoise],
  ['dither', applyDither],
  ['ascii', applyAscii],
  ['pixelate', applyPixelate],
  ['monochrome', applyMonochrome],
];

/** Values that the editors show before an effect is first switched on. */
export const DEFAULT_WALLPAPER_EFFECTS: Readonly<Required<WallpaperEffectsSettings>> = {
  blur: { enabled: false, amount: 50 },
  noise: { enabled: false, amount: 50 },
  dither: { enabled: false, amount: 50 },
  ascii: { enabled: false, amount: 25, opacity: 50 },
  pixelate: { enabled: false, amount: 50 },
  monochrome: { enabled: false, amount: 100 },
};

type StoredEffects = WallpaperEffectsSettings | null | undefined;

export const hasActiveWallpaperEffects = (effects: StoredEffects): boolean =>
  passes.some(([name]) => effects?.[name]?.enabled);

/** Returns a text that changes with every setting that affects the picture. Empty without effects. */
export const wallpaperEffectsCacheKey = (effects: StoredEffects): string =>
  passes
    .flatMap(([name]) => {
      const setting = effects?.[name];
      return setting?.enabled ? [`${name}:${setting.amount}:${setting.opacity ?? ''}:${setting.seed ?? 0}`] : [];
    })
    .join(',');

/** Returns a new random seed for the noise effect. */
export const createWallpaperEffectSeed = (): number => {
  if (typeof crypto === 'undefined') return (Date.now() ^ (Math.random() * 2 ** 32)) >>> 0;
  return crypto.getRandomValues(new Uint32Array(1))[0]!;
};

/** Applies the effects to a canvas with a drawn background. The size must be the canvas's. */
export const applyWallpaperEffects = (
  context: DrawingContext,
  width: number,
  height: number,
  effects: StoredEffects,
): void => {
  for (const [name, apply] of passes) {
    const setting = effects?.[name];
    if (setting?.enabled) apply(context, width, height, setting);
  }
};
