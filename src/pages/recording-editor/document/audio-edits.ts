import type { OutputTime, SourceTime } from '#contracts/base/time-axes';
import type { AudioSettings, VoiceoverSegment } from '#contracts/project/audio-settings';
import type { Span } from '#render-model/timeline/timeline-spans';
import { getSegmentAudioSettings, getTimeMaps } from './derived';
import { changeById, changeEach, findById, isSameTime, merge, overlapsAny, removeById, setMember } from './pieces';
import { DEFAULT_AUDIO_SETTINGS } from './project-defaults';
import type { RecordingProjectState as Project } from './recording-project';
import { getFadingRow } from './sound-fades';
import { findDeletedParts, updateVoiceoverCamera } from './voiceover-camera';
import { delayWaitingVoiceovers, getShownMoment, isWaitingForPrevious } from './voiceover-places';

export const SHORTEST_VOICEOVER_SECONDS = 0.05;

export const audioSettingsEqual = (a: AudioSettings, b: AudioSettings): boolean =>
  a.volume === b.volume &&
  a.fadeOutEnabled === b.fadeOutEnabled &&
  a.endVolume === b.endVolume &&
  a.fadeDuration === b.fadeDuration &&
  (a.audioDelay ?? 0) === (b.audioDelay ?? 0);

export const setAudioMuted = (document: Project, id: string, isMuted: boolean): Project =>
  merge(document, { removedVideoAudioSegmentIds: setMember(document.removedVideoAudioSegmentIds, id, isMuted) });

/**
 * Sets the sound of a segment. `undefined` restores the defaults. A changed fade also applies to all segments that share
 * it.
 */
export function setAudioSettings(document: Project, id: string, settings: AudioSettings | undefined): Project {
  const { fadeOutEnabled, endVolume, fadeDuration } = settings ?? DEFAULT_AUDIO_SETTINGS;
  const before = getSegmentAudioSettings(document, id);
  const changeFade = (other: AudioSettings) => merge(other, { fadeOutEnabled, endVolume, fadeDuration });
  const row = changeFade(before) === before ? [] : getFadingRow(document, id);
  const changes = row.map((other) => [other, changeFade(getSegmentAudioSettings(document, other))]);
  return merge(document, {
    videoAudioSegmentSettingsById: merge(document.videoAudioSegmentSettingsById, {
      ...Object.fromEntries(changes),
      [id]: settings,
    }),
  });
}

/** Changes the sound of a segment. A volume above 0 also unmutes it. */
export function updateSegmentAudio(document: Project, id: string, patch: Partial<AudioSettings>): Project {
  const next = setAudioSettings(document, id, merge(getSegmentAudioSettings(document, id), patch));
  return (patch.volume ?? 0) > 0 ? setAudioMuted(next, id, false) : next;
}

export const updateAudioTrack = (document: Project, patch: Partial<AudioSettings>): Project =>
  merge(document, { audioTrackSettings: merge(document.audioTrackSettings, patch) });

export const deleteSegmentAudio = (document: Project, id: string): Project =>
  merge(setAudioMuted(document, id, true), {
    deletedVideoAudioSegmentIds: setMember(document.deletedVideoAudioSegmentIds, id, true),
  });

/**
 * Removes the sound of all segments. The audio row may come back for a voiceover or an imported clip, but without this
 * sound.
 */
export function removeAudioTrack(document: Project): Project {
  const ids = document.videoSegments.map(({ id }) => id);
  return merge(document, { removedVideoAudioSegmentIds: ids, deletedVideoAudioSegmentIds: ids });
}

/**
 * Deletes the sound in projects of earlier versions, which only hid the audio row. Otherwise the next voiceover would
 * bring the sound back.
 */
export const convertHiddenAudioRow = (document: Project): Project =>
  document.hasRecordedAudio && !document.audioTrackEnabled
    ? merge(removeAudioTrack(document), { audioTrackEnabled: true })
    : document;

/**
 * Removes a voiceover with its camera. After the last voiceover, the recording's own sound and that of imported clips is
 * played, with default settings.
 */
export function removeVoiceover(document: Project, id: string, isRecording: boolean): Project {
  const voiceoverSegments = removeById(document.voiceoverSegments, id);
  if (voiceoverSegments === document.voiceoverSegments) return document;
  const isEmpty = voiceoverSegments.length === 0 && !isRecording;
  const cameraSegments = changeEach(document.cameraSegments, (camera) =>
    camera.voiceoverSegmentId === id ? null : camera,
  );
  return merge(document, {
    voiceoverSegments,
    cameraSegments,
    ...(isEmpty && {
      audioTrackSettings: DEFAULT_AUDIO_SETTINGS,
      audioTrackEnabled: document.audioTrackEnabled && document.hasRecordedAudio,
    }),
  });
}

const replaceVoiceover = (document: Project, clip: VoiceoverSegment, changed: VoiceoverSegment): Project =>
  updateVoiceoverCamera(
    merge(document, { voiceoverSegments: changeById(document.voiceoverSegments, clip.id, () => changed) }),
    changed,
    findDeletedParts(document, clip) ?? [],
  );

/**
 * Trims the beginning of a voiceover that can't start before the previous one has ended. Its start time stays, so it
 * ends earlier.
 */
const trimWaitingVoiceover = (document: Project, clip: VoiceoverSegment, sourceOffset: SourceTime): Project =>
  replaceVoiceover(
    document,
    clip,
    merge(clip, {
      endTime: Math.max(
        clip.startTime + SHORTEST_VOICEOVER_SECONDS,
        clip.endTime + (clip.sourceOffset ?? 0) - sourceOffset,
      ),
      sourceOffset: sourceOffset || undefined,
    }),
  );

/** Moves or trims a voiceover with its camera. */
export function moveVoiceover(document: Project, id: string, to: Span<OutputTime>): Project {
  const clip = findById(document.voiceoverSegments, id);
  if (!clip) return document;
  const maps = getTimeMaps(document);
  const offset = clip.sourceOffset ?? 0;
  const isStartTrim = isSameTime(to.endTime, clip.endTime);
  const startTime = Math.max(0, to.startTime, isStartTrim ? clip.startTime - offset : 0);
  const sourceOffset = Math.max(0, offset + (isStartTrim ? startTime - clip.startTime : 0));
  if (isStartTrim && isWaitingForPrevious(document, clip)) return trimWaitingVoiceover(document, clip, sourceOffset);

  const endTime = Math.max(startTime + SHORTEST_VOICEOVER_SECONDS, Math.min(to.endTime, maps.effectiveDuration));
  // Leaves out voiceovers that wait for this one to end. They can move, so they don't limit its new end.
  const others = document.voiceoverSegments.filter(
    (other) => startTime !== clip.startTime || !isWaitingForPrevious(document, other),
  );
  if (overlapsAny({ startTime, endTime }, others, id)) return document;
  const moved = merge(clip, {
    startTime,
    endTime,
    sourceOffset: sourceOffset || undefined,
    ...(startTime !== clip.startTime && { placedAt: getShownMoment(document, startTime) }),
  });
  if (moved === clip) return document;
  return replaceVoiceover(isStartTrim ? delayWaitingVoiceovers(document, clip, startTime) : document, clip, moved);
}
