import { type RefObject, useLayoutEffect, useRef } from 'react';

/** For listeners that stay while what they need changes: the value of the last drawing. */
export function useLatest<Value>(value: Value): RefObject<Value> {
  const latest = useRef(value);
  useLayoutEffect(() => {
    latest.current = value;
  });
  return latest;
}
