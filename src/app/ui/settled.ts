import { useEffect, useState } from 'react';

const PAUSE_MS = 200;

/** What was typed, once nobody types any more: for searches that the server answers. */
export function useSettled(typed: string): string {
  const [settled, setSettled] = useState(typed);
  useEffect(() => {
    const waiting = setTimeout(() => setSettled(typed), PAUSE_MS);
    return () => clearTimeout(waiting);
  }, [typed]);
  return settled;
}
