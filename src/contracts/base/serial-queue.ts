/** Runs the given task once all earlier ones have ended, and gives its outcome. */
export type SerialQueue = <Result>(task: () => Promise<Result>) => Promise<Result>;

/** A task that fails holds up none of those after it. */
export function createSerialQueue(): SerialQueue {
  let last: Promise<unknown> = Promise.resolve();
  return (task) => {
    const outcome = last.then(task);
    last = outcome.catch(() => {});
    return outcome;
  };
}
