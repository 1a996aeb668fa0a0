import { clamp } from '#render-model/base/numbers';
import { toPlainNumber } from '#ui-kit/number-fields/typed-number.ts';
import { SHORTEST_CLIP_SECONDS } from '../../document/segment-edits';
import type { PendingSegmentTrim } from '../../editor/view-state';

export const getFullSeconds = (trim: PendingSegmentTrim) => Math.max(0, trim.baselineEndTime - trim.baselineStartTime);

export const getTrimmedSeconds = (trim: PendingSegmentTrim) => Math.max(0, trim.draftEndTime - trim.draftStartTime);

/** Keeps only the characters of a number with at most one decimal. A comma counts as the decimal point. */
export function keepLengthCharacters(text: string): string {
  const [whole, ...decimals] = toPlainNumber(text, true)
    .replace(/[^\d.]/g, '')
    .split('.');
  return decimals.length > 0 ? `${whole || '0'}.${decimals.join('').slice(0, 1)}` : whole!;
}

/** Moves the dragged edge, so that the clip gets the given length, as far as its footage allows. */
export function withTrimmedSeconds(trim: PendingSegmentTrim, seconds: number): Partial<PendingSegmentTrim> {
  const full = getFullSeconds(trim);
  const length = Number(clamp(seconds, Math.min(SHORTEST_CLIP_SECONDS, full), full).toFixed(2));
  return trim.side === 'start'
    ? { draftStartTime: Math.max(trim.baselineStartTime, trim.draftEndTime - length) }
    : { draftEndTime: Math.min(trim.baselineEndTime, trim.draftStartTime + length) };
}

/** Formats 75.25 seconds as "1:15.3". */
export function formatTenths(seconds: number): string {
  const tenths = Math.round(seconds * 10);
  return `${Math.floor(tenths / 600)}:${((tenths % 600) / 10).toFixed(1).padStart(4, '0')}`;
}
