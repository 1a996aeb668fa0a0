/**
 * Reads a value once and follows the events that change it. An event that arrives before the reply is newer, so the
 * reply is dropped. Returns the function that unsubscribes.
 */
export function followEvents<Value>(
  ask: (() => Promise<Value>) | undefined,
  subscribe: ((callback: (value: Value) => void) => () => void) | undefined,
  take: (value: Value) => void,
): () => void {
  let isAnswerWanted = true;
  const unsubscribe = subscribe?.((value) => {
    isAnswerWanted = false;
    take(value);
  });
  ask?.().then(
    (value) => isAnswerWanted && take(value),
    () => {},
  );
  return () => {
    isAnswerWanted = false;
    unsubscribe?.();
  };
}
