import type { Protocol } from 'devtools-protocol';
import type { DevToolsSession } from './devtools-pipe';

/** Ends a trace and returns its entries. The protocol sends them as events, which a remote caller doesn't receive. */
export async function endTracing(session: DevToolsSession): Promise<unknown[]> {
  const batches: unknown[][] = [];
  const collect = ({ value }: Protocol.Tracing.DataCollectedEvent) => void batches.push(value);
  let complete = () => {};
  const completed = new Promise<void>((resolve) => {
    complete = resolve;
  });
  session.on('Tracing.dataCollected', collect);
  session.on('Tracing.tracingComplete', complete);
  try {
    await session.send('Tracing.end');
    await completed;
    return batches.flat();
  } finally {
    session.off('Tracing.dataCollected', collect);
    session.off('Tracing.tracingComplete', complete);
  }
}
