/*
 * Reads CPU and memory figures from Linux's /proc and returns them in the shape that Electron
 * uses. appMetrics walks the tree of browser processes and describes each one, leaving out those
 * that can't be read, for example because they have just ended. CPU usage is measured between two
 * calls, for which usageByProcess keeps the last reading of each process. The memory functions
 * keep no state.
 */
import { readFileSync } from 'node:fs';
import os from 'node:os';
import type { ProcessMetric } from 'electron';
import { runtime } from '../runtime';

/** Index of a field in `/proc/<pid>/stat`, counted after the program's name. */
const USER_TIME = 11;
const SYSTEM_TIME = 12;
const START_TIME = 19;
/**
 * The kernel counts these times in ticks, so 250 ticks are 2.5 seconds.
 */
const TICKS_PER_SECOND = 100;

const TYPES: Record<string, ProcessMetric['type']> = {
  renderer: 'Tab',
  'gpu-process': 'GPU',
  utility: 'Utility',
  zygote: 'Zygote',
};

interface Usage {
  cpuSeconds: number;
  atMs: number;
}

const usageByProcess = new Map<number, Usage>();

const read = (file: string) => readFileSync(`/proc/${file}`, 'utf8');

function children(processId: number): number[] {
  // Without children the file is empty, and splitting it gives one empty string, which the filter
  // removes before it would become process 0.
  const direct = read(`${processId}/task/${processId}/children`).trim().split(' ').filter(Boolean).map(Number);
  return direct.flatMap((child) => [child, ...attempt(() => children(child), [])]);
}

function attempt<Result>(action: () => Result, fallback: Result): Result {
  try {
    return action();
  } catch {
    return fallback;
  }
}

/** Reads a figure in kB from a process's status file. */
function statusFigures(text: string, name: string): number {
  // The anchor at the start of a line keeps 'Cached' from matching 'SwapCached'. A missing figure
  // counts as 0.
  return Number(text.match(new RegExp(`^${name}:\\s+(\\d+)`, 'm'))?.[1] ?? 0);
}

function describe(processId: number, type: ProcessMetric['type']): ProcessMetric {
  // The program's name stands in parentheses and may contain spaces, so counting starts after the
  // last closing one. Field 0 is then the process state.
  const fields = read(`${processId}/stat`).split(') ').at(-1)!.split(' ');
  const cpuSeconds = (Number(fields[USER_TIME]) + Number(fields[SYSTEM_TIME])) / TICKS_PER_SECOND;
  const nowMs = Date.now();
  const before = usageByProcess.get(processId);
  usageByProcess.set(processId, { cpuSeconds, atMs: nowMs });
  // The first reading has nothing to compare with and reports 0 percent. Later, a rise from 1.0 to
  // 1.5 CPU seconds within 2 seconds gives 25 percent.
  const elapsedSeconds = before ? (nowMs - before.atMs) / 1000 : 0;
  const status = read(`${processId}/status`);
  // Arguments in this file are separated by zero bytes, so the match ends there.
  const service = read(`${processId}/cmdline`).match(/--utility-sub-type=([^\0\s]+)/)?.[1];
  return {
    pid: processId,
    type,
    ...(service && { name: service.split('.').at(-1)!, serviceName: service }),
    creationTime: nowMs - os.uptime() * 1000 + (Number(fields[START_TIME]) / TICKS_PER_SECOND) * 1000,
    cpu: {
      percentCPUUsage: before && elapsedSeconds > 0 ? ((cpuSeconds - before.cpuSeconds) / elapsedSeconds) * 100 : 0,
      cumulativeCPUUsage: cpuSeconds,
      idleWakeupsPerSecond: 0,
    },
    memory: { workingSetSize: statusFigures(status, 'VmRSS'), peakWorkingSetSize: statusFigures(status, 'VmHWM') },
  };
}

/** Figures of this process and of all browser processes. */
export function appMetrics(): ProcessMetric[] {
  const browserId = runtime().browser.process.pid;
  const others = browserId === undefined ? [] : attempt(() => [browserId, ...children(browserId)], []);
  const metrics = others.flatMap((processId) =>
    attempt(() => {
      // A process without a type argument, or with one that TYPES lacks, is reported as 'Unknown'.
      const type = read(`${processId}/cmdline`).match(/--type=([\w-]+)/)?.[1];
      return [describe(processId, TYPES[type ?? ''] ?? 'Unknown')];
    }, []),
  );
  return [describe(process.pid, 'Browser'), ...metrics];
}

export function processMemoryInfo() {
  const status = read('self/status');
  const shared = statusFigures(status, 'RssFile') + statusFigures(status, 'RssShmem');
  return { residentSet: statusFigures(status, 'VmRSS'), private: statusFigures(status, 'RssAnon'), shared };
}

export function systemMemoryInfo() {
  const text = read('meminfo');
  return {
    total: statusFigures(text, 'MemTotal'),
    free: statusFigures(text, 'MemAvailable'),
    fileBacked: statusFigures(text, 'Cached'),
    purgeable: 0,
    swapTotal: statusFigures(text, 'SwapTotal'),
    swapFree: statusFigures(text, 'SwapFree'),
  };
}
