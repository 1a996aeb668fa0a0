import type { StoredImageAnimationSettings, StoredTextAnimationSettings } from '#contracts/project/animation-settings';
import type { OverlayAnimationStyle } from '#contracts/project/overlays';
import type { ImageAnimationSettings, ImageAnimationType } from '#render-model/overlays/image-animation';
import type { TextAnimationSettings, TextAnimationType } from '#render-model/text/text-animation';
import type { FieldOption } from '#ui-kit/menus/option-list.tsx';

export const TEXT_ANIMATION_OPTIONS: readonly FieldOption<TextAnimationType>[] = [
  { value: 'none', label: 'None' },
  { value: 'blur', label: 'Blur' },
  { value: 'fade', label: 'Fade' },
  { value: 'shake', label: 'Shake' },
  { value: 'scale', label: 'Scale' },
  { value: 'stagger', label: 'Stagger' },
];

export const IMAGE_ANIMATION_OPTIONS: readonly FieldOption<ImageAnimationType>[] = [
  { value: 'none', label: 'None' },
  { value: 'fade', label: 'Fade' },
  { value: 'blur', label: 'Blur' },
  { value: 'shake', label: 'Shake' },
  { value: 'scale', label: 'Scale' },
];

export const BLUR_OVERLAY_ANIMATION_OPTIONS: readonly FieldOption<OverlayAnimationStyle>[] = [
  { value: 'fade', label: 'Fade' },
  { value: 'none', label: 'None' },
];

const SLOW_EXPORT = 'This setting can slow down export speed.';

export const getImageAnimationExportWarning = (type: ImageAnimationType): string | undefined =>
  type === 'blur' ? SLOW_EXPORT : undefined;

export const getTextAnimationExportWarning = (type: TextAnimationType): string | undefined =>
  type === 'blur' || type === 'stagger' ? SLOW_EXPORT : undefined;

/** The type is stored beside the settings, not in them. */
export const toStoredImageAnimationSettings = ({
  type: _type,
  ...stored
}: ImageAnimationSettings): Required<StoredImageAnimationSettings> => stored;

export function toStoredTextAnimationSettings(settings: TextAnimationSettings): Required<StoredTextAnimationSettings> {
  const { delay, duration, blur, offsetY, unit, stagger, scaleFrom, shakeIntensity, shakeFrequency } = settings;
  return { delay, duration, blur, offsetY, unit, stagger, scaleFrom, shakeIntensity, shakeFrequency };
}
