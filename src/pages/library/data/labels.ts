const SHARE_SIZE_UNITS = ['B', 'KB', 'MB', 'GB'];
const DAY_MS = 24 * 60 * 60 * 1000;

const STATE_LABELS: Partial<Record<string, string>> = {
  pending: 'Pending',
  ready: 'Live',
  revoked: 'Disabled',
  expired: 'Expired',
  deleted: 'Deleted',
};

/** Returns the label of a share's state. Unknown states of a newer backend are shown unchanged. */
export const shareStateLabel = (state: string): string => STATE_LABELS[state] ?? state;

/** Created once, because this is much slower than formatting a date. */
const dateFormat = new Intl.DateTimeFormat(undefined, { year: 'numeric', month: 'short', day: 'numeric' });

export function formatShareDate(isoText: string): string {
  const timeMs = Date.parse(isoText);
  return Number.isNaN(timeMs) ? '' : dateFormat.format(timeMs);
}

export function formatShareDurationMs(durationMs: number): string {
  const seconds = Math.max(0, Math.round(durationMs / 1000));
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}

export function formatShareSizeBytes(bytes: number): string {
  let [value, unit] = [Math.max(0, bytes), 0];
  while (value >= 1024 && unit < SHARE_SIZE_UNITS.length - 1) [value, unit] = [value / 1024, unit + 1];
  return `${value.toFixed(unit === 0 ? 0 : 1)} ${SHARE_SIZE_UNITS[unit]}`;
}

const startOfLocalDay = (date: Date) => new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime();

export function formatProjectEditedLabel(isoText: string): string {
  const editedAt = new Date(isoText);
  // Rounds the number of days, because a day with a change of daylight saving time has 23 or 25 hours.
  const days = Math.round((startOfLocalDay(new Date()) - startOfLocalDay(editedAt)) / DAY_MS);
  if (days <= 0) return 'Edited today';
  if (days === 1) return 'Edited yesterday';
  return `Edited ${days < 7 ? `${days} days ago` : editedAt.toLocaleDateString()}`;
}
