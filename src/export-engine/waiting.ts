/** Lets pending events run. Unlike a timer, this isn't slowed down in a hidden page. */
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

/** Returns whether the work finished in time. Rejects if the work does. */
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

/** Lets one function wait until a callback reports something new. */
export class Wakeup {
  private resolve: (() => void) | undefined;

  readonly notify = (): void => this.resolve?.();

  /** Waits until something new is reported. Returns false after the time limit. */
  wait(timeoutMs: number): Promise<boolean> {
    const notified = new Promise<void>((resolve) => {
      this.resolve = resolve;
    });
    return endsWithin(notified, timeoutMs);
  }
}
