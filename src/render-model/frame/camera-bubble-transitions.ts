import type { CameraPositionMode, CameraSettings, CameraTransitionStyle } from '#contracts/capture/camera-bubble';
import { isFiniteNumber } from '../base/numbers';

const EASE_SECONDS = 0.4;
const SLIDE_SECONDS = 1.4;
/** Duration of animations to and from a full-screen camera, which moves further. */
const SCREEN_EASE_SECONDS = 0.65;

export const normalizeCameraTransitionStyle = (style: unknown): CameraTransitionStyle =>
  style === 'slide' ? 'slide' : 'ease';

export const getCameraTransitionDefaultDuration = ({
  previousPositionMode,
  nextPositionMode,
  transitionStyle,
}: {
  previousPositionMode?: CameraPositionMode | undefined;
  nextPositionMode?: CameraPositionMode | undefined;
  transitionStyle?: CameraTransitionStyle | undefined;
}): number => {
  if (normalizeCameraTransitionStyle(transitionStyle) === 'slide') return SLIDE_SECONDS;
  return previousPositionMode === 'screen' || nextPositionMode === 'screen' ? SCREEN_EASE_SECONDS : EASE_SECONDS;
};

/**
 * Returns the duration of the camera bubble's animation to store when settings change. Undefined keeps the stored one:
 * it was set explicitly, or it must survive a change of mode or style.
 */
export const resolveCameraAnimationDurationUpdate = ({
  currentSettings,
  updates,
  previousPositionMode,
}: {
  currentSettings: Partial<CameraSettings>;
  updates: Partial<CameraSettings>;
  previousPositionMode?: CameraPositionMode | undefined;
}): number | undefined => {
  if (updates.animationDuration !== undefined) return updates.animationDuration;
  if (updates.positionMode === undefined && updates.positionTransitionStyle === undefined) return undefined;
  const defaultFor = ({ positionMode, positionTransitionStyle }: Partial<CameraSettings>) =>
    getCameraTransitionDefaultDuration({
      previousPositionMode,
      nextPositionMode: positionMode,
      transitionStyle: positionTransitionStyle,
    });
  const stored = currentSettings.animationDuration;
  const isDefault = !isFiniteNumber(stored) || Math.abs(stored - defaultFor(currentSettings)) <= 0.0001;
  return isDefault ? defaultFor({ ...currentSettings, ...updates }) : undefined;
};
