import type { CameraSegment } from '#contracts/capture/camera-bubble';
import type { VoiceoverSegment } from '#contracts/project/audio-settings';
import { getSegmentSpeed, TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { replaceCameraSegments } from './camera-edits';
import { getTimeMaps } from './derived';
import { isSameTime } from './pieces';
import type { RecordingProjectState as Project } from './recording-project';

/** Title cards take no video time, and a clip may lie wholly on one. Its camera waits there for the clip to be moved. */
const WAITING_CAMERA_SECONDS = 0.05;

/**
 * The camera that was recorded with a voiceover, on the camera track. The voice runs on through cuts and title cards
 * while video time jumps or stands, so a new piece begins behind each of them, at the frame that fits the voice.
 */
export function layOutVoiceoverCamera(
  document: Project,
  clip: VoiceoverSegment,
  { id, videoUrl }: Pick<CameraSegment, 'id' | 'videoUrl'>,
): CameraSegment[] {
  const maps = getTimeMaps(document);
  const offset = clip.sourceOffset ?? 0;
  const pieces: Pick<CameraSegment, 'startTime' | 'endTime' | 'recordingStartTime'>[] = [];
  for (const segment of maps.sortedSegments) {
    const shown = maps.mapSourceRangeToTimelineRange(segment.startTime, segment.endTime);
    const [from, to] = [Math.max(shown.timelineStart, clip.startTime), Math.min(shown.timelineEnd, clip.endTime)];
    if (to - from <= TIME_TOLERANCE_SECONDS) continue;
    const toVideoTime = (time: number) => segment.startTime + (time - shown.timelineStart) * getSegmentSpeed(segment);
    const piece = {
      startTime: toVideoTime(from),
      endTime: toVideoTime(to),
      recordingStartTime: offset + from - clip.startTime,
    };
    const last = pieces.at(-1);
    const runsOn =
      last &&
      isSameTime(last.endTime, piece.startTime) &&
      isSameTime(last.recordingStartTime + last.endTime - last.startTime, piece.recordingStartTime);
    if (runsOn) last.endTime = piece.endTime;
    else pieces.push(piece);
  }
  if (pieces.length === 0) {
    const startTime = maps.timelineToSourceTime(clip.startTime);
    pieces.push({ startTime, endTime: startTime + WAITING_CAMERA_SECONDS, recordingStartTime: offset });
  }
  return pieces.map((piece, index) => ({
    ...piece,
    id: index === 0 ? id : crypto.randomUUID(),
    videoUrl,
    originalStartTime: piece.startTime,
    originalEndTime: piece.endTime,
    voiceoverSegmentId: clip.id,
  }));
}

/** Lays a clip's camera out afresh, in the look of its first piece. */
export function followVoiceover(document: Project, clip: VoiceoverSegment): Project {
  const first = document.cameraSegments.find(({ voiceoverSegmentId }) => voiceoverSegmentId === clip.id);
  if (!first) return document;
  return replaceCameraSegments(document, (camera) => {
    if (camera.voiceoverSegmentId !== clip.id) return null;
    return camera === first ? layOutVoiceoverCamera(document, clip, first) : [];
  });
}

/** A voiceover keeps its time in the finished video when something before it is cut, and its camera has to stay with it. */
export function keepCamerasWithVoiceovers(document: Project): Project {
  const { videoToTimelineTime } = getTimeMaps(document);
  const hasDrifted = (clip: VoiceoverSegment) =>
    document.cameraSegments.some(
      ({ voiceoverSegmentId, startTime, recordingStartTime }) =>
        voiceoverSegmentId === clip.id &&
        !isSameTime(videoToTimelineTime(startTime) - recordingStartTime, clip.startTime - (clip.sourceOffset ?? 0)),
    );
  return document.voiceoverSegments.filter(hasDrifted).reduce(followVoiceover, document);
}
