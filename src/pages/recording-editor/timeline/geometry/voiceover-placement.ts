import type { VoiceoverSegment } from '#contracts/project/audio-settings';
import type { Span } from '#render-model/timeline/timeline-spans';
import type { Side } from '../timeline-parts';
import { EPSILON } from './timeline-layout';
import { getTrimmedSeconds, type TrimGhostReveal } from './trim-reveal';

export interface VoiceoverClip {
  clip: VoiceoverSegment;
  /** Range of the untrimmed clip. */
  baseline: Span;
}

/**
 * Returns the hidden part of a trimmed voiceover by which the timeline must grow while an edge is dragged. Only needed
 * beyond the timeline's ends.
 */
export function getVoiceoverTrimReveal(
  { clip, baseline }: VoiceoverClip,
  side: Side,
  effectiveDuration: number,
): TrimGhostReveal | null {
  const sticksOut = side === 'start' ? baseline.startTime < -EPSILON : baseline.endTime > effectiveDuration + EPSILON;
  const revealDuration = getTrimmedSeconds(clip, baseline, side);
  if (!sticksOut || revealDuration <= EPSILON) return null;
  return { side, insertionTime: side === 'start' ? clip.startTime : clip.endTime, revealDuration };
}
