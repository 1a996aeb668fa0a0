import type { VoiceoverSegment } from '#contracts/project/audio-settings';
import type { Span } from '#render-model/timeline/timeline-spans';
import type { Side } from '../timeline-parts';
import { EPSILON } from './timeline-layout';
import { getTrimmedSeconds, type TrimGhostReveal } from './trim-reveal';

export interface VoiceoverClip {
  clip: VoiceoverSegment;
  /** The range that the clip would cover untrimmed. */
  baseline: Span;
}

/** The voiceover row stretches only when the trimmed-away part of the dragged edge would stick out of the timeline. */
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
