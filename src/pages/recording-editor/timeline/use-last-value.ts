import { useLayoutEffect, useRef } from 'react';

/** Returns the value, or the last one that wasn't null. An element that fades out still needs its position. */
export function useLastValue<Value>(value: Value | null): Value | null {
  const last = useRef(value);
  useLayoutEffect(() => {
    if (value !== null) last.current = value;
  });
  return value ?? last.current;
}
