/** Lets pending events run. A timer would do the same, but is slowed down in a hidden page. */
export function yieldToMacroTask(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}

/** Whether the work ended in time. Its failure is passed on. */
export async function endsWithin(work: Promise<unknown>, timeoutMs: number): Promise<boolean> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<boolean>((resolve) => {
    timer = setTimeout(resolve, timeoutMs, false);
  });
  try {
    return await Promise.race([work.then(() => true), timeout]);
  } finally {
    clearTimeout(timer);
  }
}

/** Lets one waiter sleep until a callback has something new for it. */
export class Wakeup {
  private resolve: (() => void) | undefined;

  readonly notify = (): void => this.resolve?.();

  /** False when nothing happened in time. */
  wait(timeoutMs: number): Promise<boolean> {
    const notified = new Promise<void>((resolve) => {
      this.resolve = resolve;
    });
    return endsWithin(notified, timeoutMs);
  }
}
