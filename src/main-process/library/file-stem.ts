import { refreshTimeZone } from '../time-zone';

export type NamedFileKind = 'Screenshot' | 'Recording';

const twoDigits = (part: number) => String(part).padStart(2, '0');

/**
 * Returns a default file name without extension, such as "Screenshot LK-2026-07-29 at 15.17.53", in local time. "LK"
 * distinguishes it from the system's screenshots.
 */
export function formatLumarekFileStem(kind: NamedFileKind, date = new Date()): string {
  refreshTimeZone();
  const day = [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join('-');
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join('.');
  return `${kind} LK-${day} at ${time}`;
}

const LUMAREK_FILE_STEM_PATTERN = /LK-(\d{4})-(\d{2})-(\d{2}) at (\d{2})\.(\d{2})\.(\d{2})/;

/** Returns the time in a default file name, in milliseconds since the epoch, or null for other names. */
export function parseLumarekFileStem(filePath: string): number | null {
  const parts = LUMAREK_FILE_STEM_PATTERN.exec(filePath)?.slice(1).map(Number);
  if (!parts) return null;
  const [year = 0, month = 1, day, hours, minutes, seconds] = parts;
  return new Date(year, month - 1, day, hours, minutes, seconds).getTime();
}
