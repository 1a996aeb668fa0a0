import type { OutputTime } from '#contracts/base/time-axes';
import type { CameraSegment, CameraSettings } from '#contracts/capture/camera-bubble';
import type { AudioSettings, VoiceoverSegment } from '#contracts/project/audio-settings';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { ZoomPoint } from '#contracts/project/zoom-point';
import { clamp } from '#render-model/base/numbers';
import type { Span } from '#render-model/timeline/timeline-spans';
import { setAudioMuted, setAudioSettings } from './audio-edits';
import { setCameraHidden, setCameraSettings } from './camera-edits';
import { getCameraSettings, getTimeMaps, skipCut } from './derived';
import { findById, merge, overlapsAny, setMember } from './pieces';
import type { RecordingProjectState as Project } from './recording-project';
import { followVoiceover } from './voiceover-camera';
import { addZoom } from './zoom-edits';

export interface CopiedTitleCard {
  card: FillerBlock;
  /** The layer that was selected, and is selected in the copy. */
  preferredLayer: string;
}

interface CopiedCamera {
  camera: CameraSegment;
  settings: CameraSettings;
  hidden: boolean;
}

/** What Cut has taken from one of the tracks. */
export type CopiedTimelineItem =
  /** The card itself is on the title-card clipboard. */
  | { kind: 'filler' }
  | { kind: 'zoom'; zoom: ZoomPoint }
  /** With the pieces of the camera that was recorded with it, and the parts of its file that the user had deleted. */
  | {
      kind: 'voiceover';
      clip: VoiceoverSegment;
      cameras: readonly CopiedCamera[];
      deletedParts: readonly Span[];
    }
  | { kind: 'video-audio'; segmentId: string; settings: AudioSettings; muted: boolean }
  | ({ kind: 'camera' } & CopiedCamera);

export function copyCamera(document: Project, camera: CameraSegment): CopiedCamera {
  const hidden = document.hiddenCameraSegmentIds.includes(camera.id);
  return { camera, settings: getCameraSettings(document, camera.id), hidden };
}

function addCamera(document: Project, { camera, settings, hidden }: CopiedCamera): Project {
  const added = merge(document, { cameraSegments: [...document.cameraSegments, camera] });
  return setCameraHidden(setCameraSettings(added, camera.id, settings), camera.id, hidden);
}

/** An item of the same length from the playhead on, moved back where it would pass the end of its track. */
function place({ startTime, endTime }: Span, playhead: number, trackEnd: number): Span {
  const length = endTime - startTime;
  const start = clamp(playhead, 0, trackEnd - length);
  return { startTime: start, endTime: Math.min(trackEnd, start + length) };
}

/** Puts the item at the playhead under the given id, unless another one is there. Sound returns to its own segment. */
export function pasteItem(
  document: Project,
  item: Exclude<CopiedTimelineItem, { kind: 'filler' }>,
  id: string,
  playhead: OutputTime,
): Project {
  const maps = getTimeMaps(document);
  const lastSegment = maps.sortedSegments.at(-1);
  if (!lastSegment) return document;
  const videoTime = skipCut(document, maps.timelineToSourceTime(playhead));

  switch (item.kind) {
    case 'zoom':
      return addZoom(document, {
        ...item.zoom,
        id,
        ...place(item.zoom, maps.videoToRecordingTime(videoTime), maps.zoomDuration),
      });
    case 'voiceover': {
      const { placedAt: _placedAt, ...media } = item.clip;
      const clip = { ...media, id, ...place(item.clip, playhead, maps.effectiveDuration) };
      if (overlapsAny(clip, document.voiceoverSegments)) return document;
      const voiceoverSegments = [...document.voiceoverSegments, clip];
      const added = merge(document, { voiceoverSegments, audioTrackEnabled: true });
      const cameras = item.cameras.map((copied) => ({
        ...copied,
        camera: { ...copied.camera, id: crypto.randomUUID(), voiceoverSegmentId: id },
      }));
      return followVoiceover(cameras.reduce(addCamera, added), clip, item.deletedParts);
    }
    case 'camera': {
      const range = place(item.camera, videoTime, lastSegment.endTime);
      if (overlapsAny(range, document.cameraSegments)) return document;
      // Whoever puts a voiceover's camera elsewhere wants it there: the next edit would lay it under the voice again.
      const {
        splitBoundaryLeft: _left,
        splitBoundaryRight: _right,
        voiceoverSegmentId: _voice,
        ...media
      } = item.camera;
      const camera = { ...media, id, ...range, originalStartTime: range.startTime, originalEndTime: range.endTime };
      return addCamera(document, { ...item, camera });
    }
    case 'video-audio': {
      const { segmentId, settings, muted } = item;
      if (!findById(document.videoSegments, segmentId)) return document;
      return merge(setAudioMuted(setAudioSettings(document, segmentId, settings), segmentId, muted), {
        deletedVideoAudioSegmentIds: setMember(document.deletedVideoAudioSegmentIds, segmentId, false),
      });
    }
  }
}
