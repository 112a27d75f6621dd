import { type RefObject, useLayoutEffect, useRef } from 'react';

/** A ref that always holds the value of the last render. For listeners that are added only once. */
export function useLatest<Value>(value: Value): RefObject<Value> {
  const latest = useRef(value);
  useLayoutEffect(() => {
    latest.current = value;
  });
  return latest;
}
