import { useEffect, useState } from 'react';

/** Asks the main process once. The answer is undefined until it is there, and null when the request has failed. */
export function useAnswer<Answer>(ask: (() => Promise<Answer>) | undefined) {
  const [answer, setAnswer] = useState<Answer | null>();
  useEffect(() => void ask?.().then(setAnswer, () => setAnswer(null)), [ask]);
  return [answer, setAnswer] as const;
}
