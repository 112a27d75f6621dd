import { useEffect, useState } from 'react';
import { todayLocalDate } from '../../domain/dates.ts';

/**
 * The current time, updated at this interval, such as `useNow(60_000)` for "5 minutes ago". With `false` it is not
 * updated.
 */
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

/** The current day, "2026-12-23". It changes at midnight, also on an open page. */
export function useToday(): string {
  const [today, setToday] = useState(todayLocalDate);
  useEffect(() => {
    const timer = setInterval(() => setToday(todayLocalDate()), 10_000);
    return () => clearInterval(timer);
  }, []);
  return today;
}
