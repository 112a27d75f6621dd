import { useQuery } from '@tanstack/react-query';
import { useEffect, useRef } from 'react';
import { useLocation } from 'wouter';
import { formatClockTime, todayLocalDate } from '../../domain/dates.ts';
import { checkScheduleLock } from '../attendance/timeClock/api.ts';
import { whenServed } from '../sales/terminal/terminal.ts';
import { useAuth } from './auth.ts';

/**
 * Signs staff out outside their working hours, if the shop has switched that on. The sign-in page shows the reason. A
 * sale in progress is finished first.
 */
export function useScheduleLock() {
  const { user, doLogout, may } = useAuth();
  const isAtTill = useLocation()[0] === '/';
  const wasOpen = useRef(false);
  const { data } = useQuery({
    queryKey: ['schedule-lock-check'],
    queryFn: () => checkScheduleLock({ localDate: todayLocalDate(), localTime: formatClockTime(Date.now()) }),
    enabled: user !== null && !may('runPayroll'),
    refetchInterval: 60_000,
    refetchOnWindowFocus: 'always',
    // Do not retry, because the server refuses this request for some roles.
    retry: false,
  });

  // Somebody has signed in, maybe in another tab, so the reason for the last sign-out is outdated.
  useEffect(() => sessionStorage.removeItem(REASON), []);
  const { locked, scheduleWindow } = data ?? {};
  useEffect(() => {
    if (locked === false) wasOpen.current = true;
    if (!locked) return;
    function lock() {
      sessionStorage.setItem(REASON, scheduleWindow ?? NOT_SCHEDULED);
      doLogout();
    }
    // Wait for an open sale only if the lock began after the sign-in. Otherwise the cart may be somebody else's.
    return wasOpen.current ? whenServed(lock, { isAtTill }) : lock();
  }, [locked, scheduleWindow, isAtTill, doLogout]);
}

const REASON = 'orvek.schedLockReason';

/** Stored in place of the hours if the person has no shift today. */
export const NOT_SCHEDULED = 'not_scheduled';

/** The working hours of the person whom the schedule lock has signed out, or `NOT_SCHEDULED`. */
export const lockReason = () => sessionStorage.getItem(REASON);
