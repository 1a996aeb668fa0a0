import type { RemoteWindow } from '../../stand-ins/desktop/remote/remote-window';
import type { Lumarek } from './machine';

export const NEXT_FRAMES = 'new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))';

/**
 * Gives a function that tells the processor time which a page's thread has used, in milliseconds, once its next frame is
 * drawn. How busy the machine is doesn't count, nor does the time that the page takes to answer the inspector.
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
  /** Its start, and the processor time that its thread has used for it, in microseconds. */
  ts: number;
  tdur?: number;
  args?: { data?: { message?: string } };
}

/** The processor time of the longest task that a page's thread runs from the start of `act` to the frame after its end. */
export async function timeLongestTask({ desktop }: Lumarek, window: RemoteWindow, act: () => Promise<void>) {
  const inspect = (command: string, params?: object) => desktop.call('inspectWindow', window.id, command, params);
  const includedCategories = ['devtools.timeline', 'disabled-by-default-devtools.timeline'];
  await inspect('Tracing.start', { traceConfig: { includedCategories, excludedCategories: ['*'] } });
  // A trace holds every thread of the browser. The mark tells which is the page's.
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
