import { useEffect, useState } from 'react';
import type { CaptureSource } from '../source/capture-bitmap';

/** Returns the result of analysing the screenshot. Null until the result for this revision of the file is available. */
export function useScreenshotAnalysis<Result>(
  source: CaptureSource,
  analyze: (source: CaptureSource) => Promise<Result>,
  isWanted = true,
): Result | null {
  const [known, setKnown] = useState<{ source: CaptureSource; result: Result } | null>(null);
  useEffect(() => {
    if (!isWanted) return;
    let isCurrent = true;
    void analyze(source).then((result) => isCurrent && setKnown({ source, result }));
    return () => {
      isCurrent = false;
    };
  }, [source, analyze, isWanted]);
  return isWanted && known?.source === source ? known.result : null;
}
