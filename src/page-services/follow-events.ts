/**
 * Takes something as it is now and each time that it has changed. News win over an answer that comes after them. Gives
 * the function that ends this.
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
