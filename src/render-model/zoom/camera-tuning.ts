/** The widest gap that the camera crosses straight from one held zoom to the next, and the shortest such travel. */
export const CONNECTED_ZOOM_MAX_GAP_SECONDS = 1.4;
export const CONNECTED_ZOOM_MIN_DURATION_SECONDS = 0.12;

export interface CameraControllerTuning {
  /** After a longer step of recording time, the camera jumps to its target. */
  maxSourceDeltaSeconds: number;
  /** Closer and slower than this, the camera settles on its target. */
  translationDeadzonePx: number;
  translationVelocityDeadzonePxPerSecond: number;
  zoomDeadzone: number;
  zoomVelocityDeadzonePerSecond: number;
  panStiffness: number;
  panDamping: number;
  zoomStiffness: number;
  zoomDamping: number;
}

export const DEFAULT_CAMERA_CONTROLLER_TUNING: Readonly<CameraControllerTuning> = {
  maxSourceDeltaSeconds: 0.1,
  translationDeadzonePx: 0.9,
  translationVelocityDeadzonePxPerSecond: 1.5,
  zoomDeadzone: 0.002,
  zoomVelocityDeadzonePerSecond: 0.015,
  panStiffness: 820,
  panDamping: 42,
  zoomStiffness: 280,
  zoomDamping: 36,
};
