import type { HorizontalAlignment, VerticalAlignment } from '../base/geometry';
import type { SourceTime, VideoTime } from '../base/time-axes';

export type CameraPositionMode = 'canvas' | 'video' | 'screen';
export type CameraTransitionStyle = 'ease' | 'slide';

/** Look and animation of the camera bubble. */
export interface CameraSettings {
  showCamera: boolean;
  /** Size in percent. */
  scale: number;
  shape: string;
  verticalAlignment: VerticalAlignment;
  horizontalAlignment: HorizontalAlignment;
  positionMode?: CameraPositionMode;
  positionTransitionStyle?: CameraTransitionStyle;
  /** Distance from the frame's edge in pixels of the reference canvas, which fits into 1920 × 1080. */
  padding: number;
  radius: number;
  /** Duration in seconds. */
  animationDuration: number;
  mirrored?: boolean;
}

/** A part of a camera video, and where it is shown. */
export interface CameraSegment {
  id: string;
  startTime: VideoTime;
  endTime: VideoTime;
  videoUrl: string;
  /** Position in the camera's file at which the segment starts. */
  recordingStartTime: SourceTime;
  /** Start of the segment before it was trimmed. Changes when the segment is moved. */
  originalStartTime: VideoTime;
  originalEndTime: VideoTime;
  voiceoverSegmentId?: string;
  /** Id of the split at the segment's start. Video segments that were split there have the same id. */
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
