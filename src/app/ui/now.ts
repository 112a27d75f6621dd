import { useEffect, useState } from 'react';
import { todayLocalDate } from '../../domain/dates.ts';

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

/** Today, "2026-12-23", also on a page that stays open over midnight. */
export function useToday(): string {
  const [today, setToday] = useState(todayLocalDate);
  useEffect(() => {
    const timer = setInterval(() => setToday(todayLocalDate()), 10_000);
    return () => clearInterval(timer);
  }, []);
  return today;
}
