import { useEffect, useState } from 'react';

/** The time, told anew every so often: `useNow(60_000)` for what is so many minutes ago. With `false` it stands still. */
export function useNow(everyMs: number | false): Date {
  const [now, setNow] = useState(() => new Date());
  useEffect(() => {
    if (!everyMs) return;
    setNow(new Date());
    const timer = setInterval(() => setNow(new Date()), everyMs);
    return () => clearInterval(timer);
  }, [everyMs]);
  return now;
}
