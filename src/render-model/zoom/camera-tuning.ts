/** Longest gap between two zooms across which the view moves directly from one to the other. */
export const CONNECTED_ZOOM_MAX_GAP_SECONDS = 1.4;
export const CONNECTED_ZOOM_MIN_DURATION_SECONDS = 0.12;

export interface CameraControllerTuning {
  /** Longest step of recording time. After a longer one, the zoomed view jumps to its target. */
  maxSourceDeltaSeconds: number;
  /** Distance below which the zoomed view stops at its target, if it is slow enough. */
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
