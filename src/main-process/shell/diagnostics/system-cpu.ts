import { cpus } from 'node:os';

let lastTimes: { idle: number; total: number } | null = null;

/** Returns the machine's processor load since the previous call, from 0 to 100, or null if it is unknown. */
export function sampleSystemCpuPercent(): number | null {
  const times = cpus().map((cpu) => cpu.times);
  if (times.length === 0) return null;
  const idle = times.reduce((sum, time) => sum + time.idle, 0);
  const total = times.flatMap((time) => Object.values(time)).reduce((sum, time) => sum + time, 0);
  const previous = lastTimes;
  lastTimes = { idle, total };
  if (!previous || total <= previous.total) return null;
  const elapsed = total - previous.total;
  return Math.min(Math.max((100 * (elapsed - (idle - previous.idle))) / elapsed, 0), 100);
}
