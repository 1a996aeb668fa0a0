import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import type { Lumarek } from './machine';

export const NEXT_FRAMES = 'new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))';

/**
 * Starts measuring a page. The returned function tells the processor time of the page's thread in milliseconds, up to
 * its next frame. It doesn't depend on the machine's load and excludes the measurement itself.
 */
export async function followPageWork({ desktop }: Lumarek, window: RemoteWindow): Promise<() => Promise<number>> {
  const inspect = (command: string, params?: object) => desktop.call('inspectWindow', window.id, command, params);
  await inspect('Performance.enable', { timeDomain: 'threadTicks' });
  return async () => {
    await window.evaluate(NEXT_FRAMES);
    const { metrics } = (await inspect('Performance.getMetrics')) as { metrics: { name: string; value: number }[] };
    const secondsOf = (wanted: string) => metrics.find(({ name }) => name === wanted)!.value;
    return (secondsOf('TaskDuration') - secondsOf('DevToolsCommandDuration')) * 1000;
  };
}

interface TraceEntry {
  name: string;
  pid: number;
  tid: number;
  /** Start of the task, and the processor time of its thread in microseconds. */
  ts: number;
  tdur?: number;
  args?: { data?: { message?: string } };
}

/** Returns the processor time of the longest task that the page runs during `act` and until the next frame. */
export async function timeLongestTask({ desktop }: Lumarek, window: RemoteWindow, act: () => Promise<void>) {
  const inspect = (command: string, params?: object) => desktop.call('inspectWindow', window.id, command, params);
  const includedCategories = ['devtools.timeline', 'disabled-by-default-devtools.timeline'];
  await inspect('Tracing.start', { traceConfig: { includedCategories, excludedCategories: ['*'] } });
  // Marks the page's thread in the trace, which contains all threads of the browser.
  await window.evaluate(`console.timeStamp('measured')`);
  await act();
  await window.evaluate(NEXT_FRAMES);
  const entries = (await inspect('Tracing.end')) as TraceEntry[];
  const mark = entries.find(({ args }) => args?.data?.message === 'measured');
  const times = entries
    .filter(({ name, pid, tid, ts }) => name === 'RunTask' && pid === mark?.pid && tid === mark.tid && ts > mark.ts)
    .flatMap(({ tdur }) => tdur ?? []);
  if (times.length === 0) throw new Error('The trace holds no task of the page.');
  return Math.max(...times) / 1000;
}
