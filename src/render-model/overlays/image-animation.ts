/*
 * Turns a picture's stored animation name and settings into its look at one moment. The name
 * selects a preset, which goes with the stored settings to resolveEntranceSettings. The result is
 * evaluated by elapsed time for the entrance and by remaining time for the exit, so the exit is
 * the entrance run backwards. Where both apply, the more transparent state is taken.
 */
import type { StoredImageAnimationSettings } from '#contracts/project/animation-settings';
import type { ImageOverlay } from '#contracts/project/overlays';
import { isFiniteNumber } from '../base/numbers';
import {
  type AnimationRenderState,
  chooseMoreTransparent,
  type EntranceSettings,
  type EntranceType,
  getEntranceState,
  resolveEntranceSettings,
} from './entrance-animation';

export type ImageAnimationType = Exclude<EntranceType, 'stagger'>;

export interface ImageAnimationSettings extends EntranceSettings {
  type: ImageAnimationType;
}

const still: EntranceSettings = {
  delay: 0,
  duration: 0.4,
  blur: 0,
  offsetY: 0,
  scaleFrom: 1,
  shakeIntensity: 10,
  shakeFrequency: 4,
};

const presets: Readonly<Record<ImageAnimationType, EntranceSettings>> = {
  none: still,
  fade: { ...still, offsetY: 12 },
  blur: { ...still, duration: 0.45, blur: 12, offsetY: 24 },
  shake: { ...still, duration: 0.5 },
  scale: { ...still, offsetY: 12, scaleFrom: 0.92 },
};

/**
 * Checks own properties, so that inherited names such as "toString" don't count as presets.
 * Unknown, empty and missing names become "none".
 */
export const normalizeImageAnimationType = (name: string | null | undefined): ImageAnimationType =>
  name && Object.hasOwn(presets, name) ? (name as ImageAnimationType) : 'none';

type AnimatedImage = Pick<ImageOverlay, 'animation' | 'animationSettings' | 'animationDuration'>;
type StoredSettings = StoredImageAnimationSettings | null | undefined;

export const resolveImageAnimationSettings = (
  name: string | null | undefined,
  settings?: StoredSettings,
  legacyDuration?: number | null,
): ImageAnimationSettings => {
  const type = normalizeImageAnimationType(name);
  return { type, ...resolveEntranceSettings(presets[type], settings, legacyDuration) };
};

/** Returns a picture's state at a time after its start and before its end. Pictures without an end have no exit. */
export const getBidirectionalImageAnimationRenderState = (
  { animation, animationSettings, animationDuration }: AnimatedImage,
  elapsed: number,
  remaining: number,
  skipEntrance = false,
): AnimationRenderState => {
  const settings = resolveImageAnimationSettings(animation, animationSettings, animationDuration);
  // Skipping replaces the type for the entrance alone. The exit below still uses the picture's
  // real type.
  const entrance = getEntranceState(skipEntrance ? { ...settings, type: 'none' } : settings, elapsed);
  if (!isFiniteNumber(remaining) || remaining >= settings.duration) return entrance;
  const length = elapsed + remaining;
  // Stretches the exit animation of a picture that is shorter than it and has no entrance, so that the picture starts
  // fully visible.
  const isStretched = skipEntrance && length > 0 && length < settings.duration;
  // With a duration of 0.4 s and a picture of 0.2 s, 0.1 s before the end gives 0.1 / 0.2 * 0.4 =
  // 0.2, half of the exit. At the start the result is the whole duration.
  const exitTime = isStretched ? (remaining / length) * settings.duration : remaining;
  // Drops the delay, which belongs to the entrance, since the exit is timed from the picture's
  // end.
  return chooseMoreTransparent(entrance, getEntranceState({ ...settings, delay: 0 }, exitTime));
};
