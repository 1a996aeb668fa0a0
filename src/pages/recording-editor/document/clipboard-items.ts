import type { OutputTime } from '#contracts/base/time-axes';
import type { CameraSegment, CameraSettings } from '#contracts/capture/camera-bubble';
import type { AudioSettings, VoiceoverSegment } from '#contracts/project/audio-settings';
import type { FillerBlock } from '#contracts/project/filler-block';
import type { ZoomPoint } from '#contracts/project/zoom-point';
import { clamp } from '#render-model/base/numbers';
import type { Span } from '#render-model/timeline/timeline-spans';
import { TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { setAudioMuted, setAudioSettings } from './audio-edits';
import { setCameraHidden, setCameraSettings } from './camera-edits';
import { getCameraSettings, getTimeMaps, skipCut } from './derived';
import { findById, merge, overlapsAny, setMember } from './pieces';
import type { RecordingProjectState as Project } from './recording-project';
import { updateVoiceoverCamera } from './voiceover-camera';
import { addZoom, getZoomFootage } from './zoom-edits';

export interface CopiedTitleCard {
  card: FillerBlock;
  /**
   * Id of the title card's layer that was selected when the card was copied. The pasted card selects the same layer.
   */
  preferredLayer: string;
}

interface CopiedCamera {
  camera: CameraSegment;
  settings: CameraSettings;
  hidden: boolean;
}

/** An item that Cut has removed from the timeline. */
export type CopiedTimelineItem =
  /** A title card, whose content is in `copiedTitleCard`. */
  | { kind: 'filler' }
  /** A zoom, and how many seconds of footage it covered. */
  | { kind: 'zoom'; zoom: ZoomPoint; seconds: number }
  /**
   * A voiceover with the settings of all voiceovers, its camera segments, and the parts of its camera file that the user
   * had deleted.
   */
  | {
      kind: 'voiceover';
      clip: VoiceoverSegment;
      settings: AudioSettings;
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

/** Returns a span of the same length at the playhead, or earlier if it would pass the end of the track. */
function place({ startTime, endTime }: Span, playhead: number, trackEnd: number, trackStart = 0): Span {
  const length = endTime - startTime;
  const start = clamp(playhead, trackStart, trackEnd - length);
  return { startTime: start, endTime: Math.min(trackEnd, start + length) };
}

/**
 * Inserts a cut item at the playhead, unless another item is in the way. The sound of a video segment returns to that
 * segment.
 */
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
    case 'zoom': {
      const { stretches, toFootage, toTime } = getZoomFootage(document);
      const start = toFootage(maps.videoToRecordingTime(videoTime));
      const stretch = stretches.find(({ endTime }) => start < endTime - TIME_TOLERANCE_SECONDS) ?? stretches.at(-1)!;
      const range = place({ startTime: 0, endTime: item.seconds }, start, stretch.endTime, stretch.startTime);
      return addZoom(document, { ...item.zoom, id, ...toTime(range) });
    }
    case 'voiceover': {
      const { placedAt: _placedAt, ...media } = item.clip;
      const clip = { ...media, id, ...place(item.clip, playhead, maps.effectiveDuration) };
      if (overlapsAny(clip, document.voiceoverSegments)) return document;
      const voiceoverSegments = [...document.voiceoverSegments, clip];
      // Removing the last voiceover has reset the settings.
      const audioTrackSettings = voiceoverSegments.length === 1 ? item.settings : document.audioTrackSettings;
      const added = merge(document, { voiceoverSegments, audioTrackEnabled: true, audioTrackSettings });
      const cameras = item.cameras.map((copied) => ({
        ...copied,
        camera: { ...copied.camera, id: crypto.randomUUID(), voiceoverSegmentId: id },
      }));
      return updateVoiceoverCamera(cameras.reduce(addCamera, added), clip, item.deletedParts);
    }
    case 'camera': {
      const range = place(item.camera, videoTime, lastSegment.endTime);
      if (overlapsAny(range, document.cameraSegments)) return document;
      // Separates the camera from its voiceover. Otherwise the next edit would move the camera back to the voiceover.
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
