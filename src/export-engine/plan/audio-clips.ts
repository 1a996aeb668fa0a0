import { getOwn } from '#contracts/base/get-own';
import type { OutputTime, SourceTime } from '#contracts/base/time-axes';
import type { ExportScene } from '#contracts/export/export-scene';
import type { AudioSettings } from '#contracts/project/audio-settings';
import { clamp } from '#render-model/base/numbers';
import { getSegmentSourceIndex } from '#render-model/timeline/segment-sources';
import { countTitleCardFrames } from '#render-model/title-cards/title-card-drawing';
import type { RenderPlan } from './render-plan';

type AudioScene = Pick<
  ExportScene,
  | 'videoSources'
  | 'audioTrackMode'
  | 'audioTrackSettings'
  | 'videoAudioSegmentSettingsById'
  | 'mutedVideoAudioSegmentIds'
  | 'voiceoverSegments'
>;

/** A part of a file's sound and its place in the finished video. The part may end after the file or after the video. */
export interface AudioClip {
  role: 'source-video' | 'voiceover';
  segmentId: string;
  source: string;
  sourceStart: SourceTime;
  speed: number;
  start: OutputTime;
  /** Length in seconds of the finished video. */
  length: number;
  /** Volume at the start of the clip. During the last `fadeSeconds`, it changes linearly to `endGain`. */
  gain: number;
  endGain: number;
  fadeSeconds: number;
}

const delayOf = ({ audioDelay }: AudioSettings): number => clamp(audioDelay ?? 0, 0, 1);

function describeGain({ volume, endVolume, fadeOutEnabled, fadeDuration }: AudioSettings, length: number) {
  const gain = clamp(volume / 100, 0, 1);
  const fadeSeconds = fadeOutEnabled ? clamp(fadeDuration, 0, length) : 0;
  return { gain, endGain: fadeSeconds > 0 ? clamp(endVolume / 100, 0, 1) : gain, fadeSeconds };
}

function planSourceClips(scene: AudioScene, { projection, fillersBySlot, fps }: RenderPlan): AudioClip[] {
  // Time by which title cards are longer than planned, since they last a whole number of frames. Sound after them is
  // delayed by it.
  let cardRounding = 0;
  return projection.flatMap(({ segment, sourceStartTime, outputStartTime, outputEndTime, speed }, slot) => {
    for (const card of fillersBySlot[slot]!) cardRounding += countTitleCardFrames(card, fps) / fps - card.duration;
    const source = scene.videoSources[getSegmentSourceIndex(segment)];
    if (!source || scene.mutedVideoAudioSegmentIds.includes(segment.id)) return [];
    const settings = getOwn(scene.videoAudioSegmentSettingsById, segment.id) ?? scene.audioTrackSettings;
    const start = outputStartTime + cardRounding + delayOf(settings);
    const length = outputEndTime - outputStartTime;
    const place = { source, sourceStart: sourceStartTime, speed, start, length };
    return { role: 'source-video', segmentId: segment.id, ...place, ...describeGain(settings, length) };
  });
}

/** Plans the voiceovers, whose times already include title cards. */
const planVoiceoverClips = ({ voiceoverSegments, audioTrackSettings }: AudioScene, end: OutputTime): AudioClip[] =>
  voiceoverSegments.map(({ id, audioUrl, startTime, endTime, sourceOffset = 0 }) => {
    const start = Math.max(0, startTime + delayOf(audioTrackSettings));
    const length = Math.min(endTime - startTime, end - start);
    const place = { source: audioUrl, sourceStart: sourceOffset, speed: 1, start, length };
    return { role: 'voiceover', segmentId: id, ...place, ...describeGain(audioTrackSettings, length) };
  });

/** Plans all sound of an export, sorted by start time. */
export const planAudioClips = (scene: AudioScene, plan: RenderPlan): AudioClip[] =>
  [
    ...(scene.audioTrackMode === 'video' ? planSourceClips(scene, plan) : []),
    ...planVoiceoverClips(scene, plan.outputDuration),
  ]
    .filter(({ start, length }) => length > 0 && start < plan.outputDuration)
    .sort((a, b) => a.start - b.start);
