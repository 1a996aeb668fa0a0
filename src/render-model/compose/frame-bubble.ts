import type { VideoTime } from '#contracts/base/time-axes';
import type { ExportScene } from '#contracts/export/export-scene';
import { computeCameraOverlayPlacement } from '../frame/camera-bubble-layout';
import {
  type ActiveCameraSegment,
  getCameraSegmentOpacity,
  resolveCameraTransition,
} from '../frame/camera-bubble-track';
import type { FrameBubble, FrameMoment } from './frame-scene';

/** Creates the camera bubble of a frame from the active clip. The clips must be sorted. */
export const createFrameBubble = (
  { cameraSegments, cameraSettingsById }: Pick<ExportScene, 'cameraSegments' | 'cameraSettingsById'>,
  { sequenceTime, zoomState }: Pick<FrameMoment, 'zoomState'> & { sequenceTime: VideoTime },
  active: ActiveCameraSegment<unknown>,
  picture: CanvasImageSource,
): FrameBubble => {
  const { settings, segment } = active;
  const transition = resolveCameraTransition(sequenceTime, active, cameraSegments, cameraSettingsById);
  const opacity = getCameraSegmentOpacity(segment, sequenceTime);
  return {
    picture,
    mirrored: settings.mirrored,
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
