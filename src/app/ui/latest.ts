import { type RefObject, useLayoutEffect, useRef } from 'react';

/** A ref that holds the value of the last render, so that listeners needn't be added again. */
export function useLatest<Value>(value: Value): RefObject<Value> {
  const latest = useRef(value);
  useLayoutEffect(() => {
    latest.current = value;
  });
  return latest;
}
