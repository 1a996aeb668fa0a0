import type { StoredImageAnimationSettings } from '#contracts/project/animation-settings';
import { clamp, isFiniteNumber, lerp } from '../base/numbers';

/** The look of an animated text or picture at one moment. Lengths are in pixels of the target. */
export interface AnimationRenderState {
  opacity: number;
  translateX: number;
  translateY: number;
  scale: number;
  blur: number;
}

const staticState: Readonly<AnimationRenderState> = { opacity: 1, translateX: 0, translateY: 0, scale: 1, blur: 0 };

export type EntranceSettings = Required<{ [Field in keyof StoredImageAnimationSettings]: number }>;

const SHORTEST_DURATION_SECONDS = 0.1;
/** Vertical strength of a shake relative to the horizontal one. */
const VERTICAL_SHAKE = 0.2;

const bounds: Readonly<Record<keyof EntranceSettings, readonly [lowest: number, highest: number]>> = {
  delay: [0, 5],
  duration: [SHORTEST_DURATION_SECONDS, 5],
  blur: [0, 40],
  offsetY: [-200, 200],
  scaleFrom: [0.4, 1.2],
  shakeIntensity: [0, 40],
  shakeFrequency: [1, 12],
};

/** Completes the stored settings from the animation's preset and limits their range. */
export const resolveEntranceSettings = (
  preset: EntranceSettings,
  stored: StoredImageAnimationSettings | null | undefined,
  legacyDuration: number | null | undefined,
): EntranceSettings => {
  const fallback = isFiniteNumber(legacyDuration) ? { ...preset, duration: legacyDuration } : preset;
  const resolve = (field: keyof EntranceSettings): number => {
    const value = stored?.[field];
    return clamp(isFiniteNumber(value) ? value : fallback[field], ...bounds[field]);
  };
  return {
    delay: resolve('delay'),
    duration: resolve('duration'),
    blur: resolve('blur'),
    offsetY: resolve('offsetY'),
    scaleFrom: resolve('scaleFrom'),
    shakeIntensity: resolve('shakeIntensity'),
    shakeFrequency: resolve('shakeFrequency'),
  };
};

export type EntranceType = 'none' | 'fade' | 'blur' | 'shake' | 'scale' | 'stagger';

/**
 * Returns the look of an animated text or picture some seconds after its start. An exit is the reversed entrance
 * without its delay.
 */
export const getEntranceState = (
  settings: EntranceSettings & { type: EntranceType },
  elapsed: number,
): AnimationRenderState => {
  const { type, delay, duration, offsetY, blur, scaleFrom, shakeIntensity, shakeFrequency } = settings;
  if (type === 'none') return { ...staticState };
  const progress = clamp((elapsed - delay) / Math.max(SHORTEST_DURATION_SECONDS, duration), 0, 1);
  const left = (1 - progress) ** 3;
  const opacity = elapsed < delay ? 0 : 1 - left;
  if (type === 'shake') {
    const wave = Math.sin(progress * 2 * Math.PI * shakeFrequency) * shakeIntensity * (elapsed < delay ? 0 : left);
    return { ...staticState, opacity, translateX: wave, translateY: VERTICAL_SHAKE * wave };
  }
  return {
    opacity,
    translateX: 0,
    translateY: left * offsetY,
    scale: type === 'scale' ? lerp(scaleFrom, 1, 1 - left) : 1,
    blur: type === 'blur' || type === 'stagger' ? left * blur : 0,
  };
};

/** Returns the more transparent of two animation states, for an entrance and an exit that overlap. */
export const chooseMoreTransparent = (
  entrance: AnimationRenderState,
  exit: AnimationRenderState,
): AnimationRenderState => (exit.opacity < entrance.opacity ? exit : entrance);
