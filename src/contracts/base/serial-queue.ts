/** Runs the task after all earlier ones, and returns its result. */
export type SerialQueue = <Result>(task: () => Promise<Result>) => Promise<Result>;

/** Creates a queue. A failed task doesn't stop later ones. */
export function createSerialQueue(): SerialQueue {
  let last: Promise<unknown> = Promise.resolve();
  return (task) => {
    const outcome = last.then(task);
    last = outcome.catch(() => {});
    return outcome;
  };
}
