import { useLayoutEffect, useRef } from 'react';

/** The value, or the last one that wasn't null: what fades out needs its place for a moment longer. */
export function useLastValue<Value>(value: Value | null): Value | null {
  const last = useRef(value);
  useLayoutEffect(() => {
    if (value !== null) last.current = value;
  });
  return value ?? last.current;
}
