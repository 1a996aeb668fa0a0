import { useEffect, useState } from 'react';

const COPIED_MS = 1600;

/**
 * Returns a function that awaits copying, and `isCopied`, which is true for a moment afterwards. A result with `ok:
 * false` counts as a failure.
 */
export function useCopied() {
  const [copiedAtMs, setCopiedAtMs] = useState<number | null>(null);
  useEffect(() => {
    if (copiedAtMs === null) return;
    const timer = setTimeout(setCopiedAtMs, COPIED_MS, null);
    return () => clearTimeout(timer);
  }, [copiedAtMs]);

  const copy = (copying: Promise<unknown>) =>
    void copying.then(
      (answer) => setCopiedAtMs(Object(answer).ok === false ? null : performance.now()),
      () => setCopiedAtMs(null),
    );
  return { isCopied: copiedAtMs !== null, copy };
}
