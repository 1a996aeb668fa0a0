/** Formats a time, such as "12:30". */
export function formatMinutesSeconds(seconds: number): string {
  const whole = Math.floor(Math.max(0, seconds));
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}

/** Formats a duration, such as "7s." or "1:15m." */
export function formatBlockDurationLabel(seconds: number): string {
  const whole = Math.round(seconds);
  return whole >= 60 ? `${formatMinutesSeconds(whole)}m.` : `${whole}s.`;
}

function formatTimelineTick(time: number, step: number, duration: number): string {
  if (duration > 60 || step >= 60) return formatMinutesSeconds(time);
  return `${step < 1 ? Number(time.toFixed(1)) : Math.round(time)}s`;
}

/** Returns evenly spaced labels for the ruler, as many as the zoom allows without repeating a text. */
export function getRulerLabels(duration: number, zoom: number): string[] {
  if (duration <= 0) return [];
  const labelsOf = (count: number) =>
    Array.from({ length: count }, (_, index) =>
      formatTimelineTick((duration * index) / (count - 1), duration / (count - 1), duration),
    );
  for (let count = Math.max(3, Math.round(7 * zoom)); count >= 3; count -= 1) {
    const labels = labelsOf(count);
    if (new Set(labels).size === count) return labels;
  }
  return labelsOf(2);
}
