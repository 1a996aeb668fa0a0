/*
 * Prepares the camera bubble for one frame. Transition, opacity and zoom blend are fixed when the
 * bubble is created, but its position depends on the canvas and the video rectangle.
 */
import type { VideoTime } from '#contracts/base/time-axes';
import { computeCameraOverlayPlacement } from '../frame/camera-bubble-layout';
import {
  type ActiveCameraSegment,
  type CameraTrack,
  getCameraSegmentOpacity,
  resolveCameraTransition,
} from '../frame/camera-bubble-track';
import type { FrameBubble, FrameMoment } from './frame-scene';

/** Creates the camera bubble of a frame from the active clip. */
export const createFrameBubble = (
  track: CameraTrack,
  { sequenceTime, zoomState }: Pick<FrameMoment, 'zoomState'> & { sequenceTime: VideoTime },
  active: ActiveCameraSegment<unknown>,
  picture: CanvasImageSource,
): FrameBubble => {
  const { settings, segment } = active;
  const transition = resolveCameraTransition(sequenceTime, active, track);
  const opacity = getCameraSegmentOpacity(segment, sequenceTime);
  return {
    picture,
    mirrored: settings.mirrored,
    // Called during composing, because the video rectangle is known only once the frame has been
    // staged.
    place: (canvas, video) =>
      computeCameraOverlayPlacement({
        settings,
        canvas,
        video,
        blend: zoomState.cameraOverlayBlend,
        transition,
        opacity,
      }),
  };
};
