import { useEffect, useState } from 'react';

/** Calls the main process once. The result is undefined while loading, and null after a failure. */
export function useAnswer<Answer>(ask: (() => Promise<Answer>) | undefined) {
  const [answer, setAnswer] = useState<Answer | null>();
  useEffect(() => void ask?.().then(setAnswer, () => setAnswer(null)), [ask]);
  return [answer, setAnswer] as const;
}
