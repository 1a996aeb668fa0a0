import type { FillerBlock } from '#contracts/project/filler-block';
import { easeTitleCardMotion } from '../base/easing';
import { clamp, isFiniteNumber } from '../base/numbers';

const SHORTEST_FADE_SECONDS = 0.06;
const LONGEST_FADE_SECONDS = 5;

/** Opacity and position of a title card while it appears or disappears. */
export interface TitleCardTransitionState {
  opacity: number;
  translateX: number;
}

/** Returns the duration of a card's entrance and of its exit. */
export const getFillerFadeSeconds = (duration: number, animationDuration?: number | null): number => {
  if (!isFiniteNumber(duration) || duration <= 0) return SHORTEST_FADE_SECONDS;
  const wanted = isFiniteNumber(animationDuration) ? animationDuration : 1;
  return Math.max(SHORTEST_FADE_SECONDS, Math.min(duration / 2, wanted, LONGEST_FADE_SECONDS));
};

/**
 * Returns a card's state at a time after its start. It slides by `width`. Cards before the first segment have no
 * entrance, and cards after the last one no exit.
 */
export const getTitleCardTransitionState = (
  card: Pick<FillerBlock, 'animationStyle' | 'duration' | 'animationDuration'>,
  seconds: number,
  width: number,
  { isFirst, isLast }: { isFirst: boolean; isLast: boolean },
): TitleCardTransitionState => {
  if (card.animationStyle === 'none') return { opacity: 1, translateX: 0 };
  const duration = Math.max(0.0001, card.duration);
  const elapsed = clamp(seconds, 0, duration);
  const fade = getFillerFadeSeconds(duration, card.animationDuration);
  const entrance = isFirst ? 1 : easeTitleCardMotion(elapsed / fade);
  const exit = isLast ? 1 : easeTitleCardMotion((duration - elapsed) / fade);
  if (card.animationStyle !== 'slide') return { opacity: Math.min(entrance, exit), translateX: 0 };
  return { opacity: 1, translateX: Math.max(1, width) * (elapsed < fade ? entrance - 1 : 1 - exit) };
};
