import type { OutputTime } from '#contracts/base/time-axes';
import type { VoiceoverSegment } from '#contracts/project/audio-settings';
import { clamp } from '#render-model/base/numbers';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import type { Span } from '#render-model/timeline/timeline-spans';
import { TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { SHORTEST_VOICEOVER_SECONDS } from '../document/audio-edits';
import { getTimeMaps } from '../document/derived';
import { merge } from '../document/pieces';
import type { RecordingProjectState as Project } from '../document/recording-project';
import { layOutVoiceoverCamera, updateVoiceoverCamera } from '../document/voiceover-camera';
import { getVoiceoverEndLimit } from '../editor/editor-state';

const GAP_AFTER_CLIP_SECONDS = 0.1;
/** Shortest free time on the track in which a voiceover can be recorded. */
export const LEAST_ROOM_SECONDS = 0.01;

/** Returns the given time, or a time shortly after the voiceovers that cover it. */
export function findFreeStart(document: Project, wanted: OutputTime): OutputTime {
  const end = getTimeMaps(document).effectiveDuration;
  return sortByStartTime(document.voiceoverSegments).reduce(
    (time, { startTime, endTime }) =>
      time >= startTime - TIME_TOLERANCE_SECONDS && time < endTime - TIME_TOLERANCE_SECONDS
        ? Math.min(endTime + GAP_AFTER_CLIP_SECONDS, end)
        : time,
    clamp(wanted, 0, end),
  );
}

/** Limits a recorded voiceover to the free time on the track. Returns null if there is no room. */
export function fitTake(document: Project, { startTime, endTime }: Span<OutputTime>): Span<OutputTime> | null {
  const limit = getVoiceoverEndLimit(document, startTime);
  const hasRoom = limit - startTime >= SHORTEST_VOICEOVER_SECONDS;
  const end = Math.min(limit, Math.max(endTime, hasRoom ? startTime + SHORTEST_VOICEOVER_SECONDS : startTime));
  return end - startTime < LEAST_ROOM_SECONDS ? null : { startTime, endTime: end };
}

/**
 * Adds a voiceover with its camera, which may have recorded only the first seconds. `hasRecordedAudio` stays false for a
 * silent recording, since that still has no words to transcribe.
 */
export function addVoiceover(
  document: Project,
  clip: VoiceoverSegment,
  cameraUrl: string | null,
  cameraSeconds = Infinity,
): Project {
  const added = merge(document, {
    audioTrackEnabled: true,
    voiceoverSegments: [...document.voiceoverSegments, clip],
    ...(cameraUrl && {
      cameraSegments: [
        ...document.cameraSegments,
        ...layOutVoiceoverCamera(document, clip, { id: `camera-vo-${Date.now()}`, videoUrl: cameraUrl }),
      ],
    }),
  });
  return updateVoiceoverCamera(added, clip, [{ startTime: cameraSeconds, endTime: Infinity }]);
}
