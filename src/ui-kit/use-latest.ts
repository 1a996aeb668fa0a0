import { type RefObject, useLayoutEffect, useRef } from 'react';

/** The value of the last render, for work that ends later than the render that began it. */
export function useLatest<Value>(value: Value): RefObject<Value> {
  const latest = useRef(value);
  useLayoutEffect(() => {
    latest.current = value;
  });
  return latest;
}
