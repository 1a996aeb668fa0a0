import { type RefObject, useLayoutEffect, useRef } from 'react';

/** Returns a ref to the value of the last render, for asynchronous code that finishes after later renders. */
export function useLatest<Value>(value: Value): RefObject<Value> {
  const latest = useRef(value);
  useLayoutEffect(() => {
    latest.current = value;
  });
  return latest;
}
