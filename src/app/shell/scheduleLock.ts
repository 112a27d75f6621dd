import { useQuery } from '@tanstack/react-query';
import { useEffect, useRef } from 'react';
import { useLocation } from 'wouter';
import { formatClockTime, todayLocalDate } from '../../domain/dates.ts';
import { checkScheduleLock } from '../attendance/api.ts';
import { whenServed } from '../sales/terminal/terminal.ts';
import { useAuth } from './auth.ts';

/**
 * Signs staff out whose shift is over, on shops that want it; the sign-in screen tells them why. The customer at the
 * counter is served first.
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
    // Some roles are never checked, and are refused an answer.
    retry: false,
  });

  const { locked, scheduleWindow } = data ?? {};
  useEffect(() => {
    if (locked === false) wasOpen.current = true;
    if (!locked) return;
    function lock() {
      sessionStorage.setItem(REASON, scheduleWindow ?? NOT_SCHEDULED);
      doLogout();
    }
    // A cart that others have left behind keeps nobody here.
    return wasOpen.current ? whenServed(lock, { isAtTill }) : lock();
  }, [locked, scheduleWindow, isAtTill, doLogout]);
}

const REASON = 'orvek.schedLockReason';

/** Instead of the hours of a shift. */
export const NOT_SCHEDULED = 'not_scheduled';

/** The hours of the shift that ended the last sign-in of this tab, or `NOT_SCHEDULED`. */
export const lockReason = () => sessionStorage.getItem(REASON);
export const forgetLockReason = () => sessionStorage.removeItem(REASON);
