import { useEffect, useState } from 'react';

const PAUSE_MS = 200;

/** What was typed, or follows from it, once nobody types any more: for what the server answers, or takes long. */
export function useSettled<Typed extends string | object | undefined>(typed: Typed): Typed {
  const [settled, setSettled] = useState(typed);
  useEffect(() => {
    const waiting = setTimeout(() => setSettled(typed), PAUSE_MS);
    return () => clearTimeout(waiting);
  }, [typed]);
  return settled;
}
