import { useEffect, useState } from 'react';

/** The time, told anew every so often: `useNow(60_000)` for what is so many minutes ago. */
export function useNow(everyMs: number): Date {
  const [now, setNow] = useState(() => new Date());
  useEffect(() => {
    const timer = setInterval(() => setNow(new Date()), everyMs);
    return () => clearInterval(timer);
  }, [everyMs]);
  return now;
}
