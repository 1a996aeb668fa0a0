import type { HorizontalAlignment, VerticalAlignment } from '../base/geometry';
import type { SourceTime, VideoTime } from '../base/time-axes';

export type CameraPositionMode = 'canvas' | 'video' | 'screen';
export type CameraTransitionStyle = 'ease' | 'slide';

/** How the camera bubble looks and moves. */
export interface CameraSettings {
  showCamera: boolean;
  /** Percent. */
  scale: number;
  shape: string;
  verticalAlignment: VerticalAlignment;
  horizontalAlignment: HorizontalAlignment;
  positionMode?: CameraPositionMode;
  positionTransitionStyle?: CameraTransitionStyle;
  /** Pixels of the reference canvas, like `radius`. */
  padding: number;
  radius: number;
  /** Seconds. */
  animationDuration: number;
  mirrored?: boolean;
}

/** Where the camera bubble shows which part of which camera file. */
export interface CameraSegment {
  id: string;
  startTime: VideoTime;
  endTime: VideoTime;
  videoUrl: string;
  /** Seconds into the camera's media at which the segment starts. */
  recordingStartTime: SourceTime;
  /** The segment's extent when it was made, moved along with it. */
  originalStartTime: VideoTime;
  originalEndTime: VideoTime;
  voiceoverSegmentId?: string;
  /** Shared with the video segments that were split at the same time. */
  splitBoundaryLeft?: string;
  splitBoundaryRight?: string;
}

export const DEFAULT_CAMERA_SETTINGS: Readonly<CameraSettings> = {
  showCamera: true,
  scale: 100,
  shape: '1:1',
  verticalAlignment: 'bottom',
  horizontalAlignment: 'right',
  positionMode: 'canvas',
  positionTransitionStyle: 'ease',
  padding: 32,
  radius: 16,
  animationDuration: 0.4,
};
