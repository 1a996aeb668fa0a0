/*
 * Holds the choices, export warnings and storage conversions that the animation controls share.
 * The option lists supply the type menus, the warning functions take the chosen type, and the two
 * converters turn resolved settings into the form that is saved with a layer.
 */
import type { StoredImageAnimationSettings, StoredTextAnimationSettings } from '#contracts/project/animation-settings';
import type { OverlayAnimationStyle } from '#contracts/project/overlays';
import type { ImageAnimationSettings, ImageAnimationType } from '#render-model/overlays/image-animation';
import type { TextAnimationSettings, TextAnimationType } from '#render-model/text/text-animation';
import { listOptions } from '#ui-kit/fields/list-options.ts';

export const TEXT_ANIMATION_OPTIONS = listOptions<TextAnimationType>({
  none: 'None',
  blur: 'Blur',
  fade: 'Fade',
  shake: 'Shake',
  scale: 'Scale',
  stagger: 'Stagger',
});

/**
 * Has no 'stagger', which animates by word or character and so applies to text only.
 */
export const IMAGE_ANIMATION_OPTIONS = listOptions<ImageAnimationType>({
  none: 'None',
  fade: 'Fade',
  blur: 'Blur',
  shake: 'Shake',
  scale: 'Scale',
});

export const BLUR_OVERLAY_ANIMATION_OPTIONS = listOptions<OverlayAnimationStyle>({ fade: 'Fade', none: 'None' });

const SLOW_EXPORT = 'This setting can slow down export speed.';

export const getImageAnimationExportWarning = (type: ImageAnimationType): string | undefined =>
  type === 'blur' ? SLOW_EXPORT : undefined;

/**
 * Both types listed here have a blur setting.
 */
export const getTextAnimationExportWarning = (type: TextAnimationType): string | undefined =>
  type === 'blur' || type === 'stagger' ? SLOW_EXPORT : undefined;

/** Removes the type from the settings, because it is stored in a field of its own. */
export const toStoredImageAnimationSettings = ({
  type: _type,
  ...stored
}: ImageAnimationSettings): Required<StoredImageAnimationSettings> => stored;

/**
 * Picks the fields by name, so the type and anything else is left out. A new setting must be added
 * to both lists; the `Required` return type makes the compiler report one that is missing.
 */
export function toStoredTextAnimationSettings(settings: TextAnimationSettings): Required<StoredTextAnimationSettings> {
  const { delay, duration, blur, offsetY, unit, stagger, scaleFrom, shakeIntensity, shakeFrequency } = settings;
  return { delay, duration, blur, offsetY, unit, stagger, scaleFrom, shakeIntensity, shakeFrequency };
}
