import { getOwn } from '#contracts/base/get-own';
import type { OutputTime } from '#contracts/base/time-axes';
import type { ShownMoment, VoiceoverSegment } from '#contracts/project/audio-settings';
import { sortByStartTime } from '#render-model/timeline/segment-sources';
import { getSegmentSpeed, TIME_TOLERANCE_SECONDS } from '#render-model/timeline/timeline-time';
import { getTimeMaps, skipCut } from './derived';
import { changeEach, findById, isSameTime, merge, shiftSpan } from './pieces';
import type { RecordingProjectState as Project } from './recording-project';

/**
 * Returns the footage or title card that is visible at a time of the finished video. At a cut, that is the footage
 * behind it.
 */
export function getShownMoment(document: Project, time: OutputTime): ShownMoment {
  const maps = getTimeMaps(document);
  const card = maps.getFillerAtTimelineTime(time + TIME_TOLERANCE_SECONDS);
  if (card) {
    const { timelineStart } = maps.fillerTimelineRangesById[card.id]!;
    return { cardId: card.id, seconds: Math.max(0, time - timelineStart) };
  }
  const last = maps.sortedSegments.at(-1);
  const secondsPastEnd = last ? time - maps.videoToTimelineTime(last.endTime) : 0;
  // After cuts, a voiceover may lie behind the end of the video. It keeps its distance from the end, so that it returns
  // with the footage.
  return last && secondsPastEnd > 0
    ? { videoTime: last.endTime + secondsPastEnd * getSegmentSpeed(last) }
    : { videoTime: skipCut(document, maps.timelineToSourceTime(time)) };
}

const isSameMoment = (a: ShownMoment, b: ShownMoment) =>
  'cardId' in a
    ? 'cardId' in b && a.cardId === b.cardId && isSameTime(a.seconds, b.seconds)
    : 'videoTime' in b && isSameTime(a.videoTime, b.videoTime);

/** Returns the time at which a moment is visible, or null if its title card was deleted. */
function findMoment(document: Project, moment: ShownMoment): OutputTime | null {
  const maps = getTimeMaps(document);
  if ('videoTime' in moment) return maps.videoToTimelineTime(skipCut(document, moment.videoTime));
  const range = getOwn(maps.fillerTimelineRangesById, moment.cardId);
  return range ? Math.min(range.timelineStart + moment.seconds, range.timelineEnd) : null;
}

export const getVoiceoverPlace = (document: Project, clip: VoiceoverSegment): ShownMoment =>
  clip.placedAt ?? getShownMoment(document, clip.startTime);

const isPlacedBefore = (document: Project, clip: VoiceoverSegment, time: OutputTime): boolean => {
  const placedAt = clip.placedAt ? findMoment(document, clip.placedAt) : null;
  return placedAt !== null && placedAt < time - TIME_TOLERANCE_SECONDS;
};

/** Whether a voiceover begins later than it was placed, because the previous one hasn't ended there. */
export const isWaitingForPrevious = (document: Project, clip: VoiceoverSegment): boolean =>
  isPlacedBefore(document, clip, clip.startTime);

/**
 * Keeps the order of voiceovers when one of them begins later. Those that wait for its end are placed at its new start,
 * or they would overtake it.
 */
export const delayWaitingVoiceovers = (document: Project, behind: VoiceoverSegment, startTime: OutputTime): Project =>
  merge(document, {
    voiceoverSegments: changeEach(document.voiceoverSegments, (clip) =>
      clip.startTime > behind.startTime && isPlacedBefore(document, clip, startTime)
        ? merge(clip, { placedAt: getShownMoment(document, startTime) })
        : clip,
    ),
  });

/** Keeps the times of all voiceovers in an edit that moves the footage under them. */
export const keepVoiceoverTimes = (document: Project): Project =>
  merge(document, {
    voiceoverSegments: changeEach(document.voiceoverSegments, (clip) =>
      merge(clip, { placedAt: getShownMoment(document, clip.startTime) }),
    ),
  });

/** Returns where a voiceover belongs after an edit, regardless of other voiceovers. */
function findPlaceAfterEdit(document: Project, previous: Project, clip: VoiceoverSegment) {
  const before = findById(previous.voiceoverSegments, clip.id);
  if (!before) return { clip, place: getVoiceoverPlace(document, clip), startTime: clip.startTime };
  const place = clip.placedAt ?? getVoiceoverPlace(previous, before);
  const startTime = findMoment(document, place);
  if (startTime !== null) return { clip, place, startTime };
  // Start of the deleted title card that the voiceover was on. The footage behind the card takes its place.
  const cardStart = 'cardId' in place ? findMoment(previous, { ...place, seconds: 0 }) : null;
  const videoTime = skipCut(previous, getTimeMaps(previous).timelineToSourceTime(cardStart ?? before.startTime));
  return { clip, place: { videoTime }, startTime: findMoment(document, { videoTime }) ?? clip.startTime };
}

/**
 * Moves each voiceover with the footage or title card where it begins. A voiceover waits until the previous one has
 * ended. Edits that move a voiceover, or change the times of footage, store its new place in `placedAt`.
 */
export function keepVoiceoversInPlace(document: Project, previous: Project): Project {
  // Keeps the saved times of a project that is just being opened.
  if (previous.voiceoverSegments.length === 0) return document;
  const wanted = sortByStartTime(document.voiceoverSegments).map((clip) =>
    findPlaceAfterEdit(document, previous, clip),
  );
  // Voiceovers that were placed at the same moment keep their order, although rounding errors differ between them.
  wanted.forEach((item, index) => {
    const before = wanted[index - 1];
    if (before && isSameTime(item.startTime, before.startTime)) item.startTime = before.startTime;
  });
  let spokenUntil: OutputTime = 0;
  const placed = new Map<VoiceoverSegment, VoiceoverSegment>();
  for (const { clip, place, startTime } of sortByStartTime(wanted)) {
    const shift = Math.max(startTime, spokenUntil) - clip.startTime;
    const moved = isSameTime(shift, 0) ? clip : shiftSpan(clip, shift);
    const isInPlace = isSameMoment(place, getShownMoment(document, moved.startTime));
    placed.set(clip, merge(moved, { placedAt: isInPlace ? undefined : place }));
    spokenUntil = moved.endTime;
  }
  return merge(document, { voiceoverSegments: changeEach(document.voiceoverSegments, (clip) => placed.get(clip)!) });
}
