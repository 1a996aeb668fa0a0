const twoDigits = (value: number) => String(value).padStart(2, '0');

/** Returns a name with the local time, such as "Recording LK-2024-03-05 at 07.08.09". */
export function formatDefaultProjectName(label: string): string {
  const date = new Date();
  const day = [date.getFullYear(), ...[date.getMonth() + 1, date.getDate()].map(twoDigits)].join('-');
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join('.');
  return `${label} LK-${day} at ${time}`;
}
