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
