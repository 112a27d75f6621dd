import { useEffect, useState } from 'react';

const PAUSE_MS = 200;

/** Debounces a value by 200 ms. For server searches and slow filters. */
export function useDebounced<Typed extends string | object | undefined>(typed: Typed): Typed {
  const [settled, setSettled] = useState(typed);
  useEffect(() => {
    const waiting = setTimeout(() => setSettled(typed), PAUSE_MS);
    return () => clearTimeout(waiting);
  }, [typed]);
  return settled;
}
