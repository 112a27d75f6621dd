import { useQuery } from '@tanstack/react-query';
import { useEffect, useRef } from 'react';
import { formatClockTime, todayLocalDate } from '../../domain/dates.ts';
import { checkScheduleLock } from '../attendance/api.ts';
import { useIsSelling } from '../sales/terminal/terminal.ts';
import { useAuth } from './auth.ts';

/**
 * Signs staff out whose shift is over, on shops that want it; the sign-in screen tells them why. The customer at the
 * counter is served first.
 */
export function useScheduleLock() {
  const { user, doLogout, may } = useAuth();
  const isSelling = useIsSelling();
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

  useEffect(() => {
    if (!data) return;
    if (!data.locked) wasOpen.current = true;
    // A cart that others have left behind keeps nobody here.
    if (!data.locked || (wasOpen.current && isSelling)) return;
    sessionStorage.setItem(REASON, data.scheduleWindow ?? NOT_SCHEDULED);
    doLogout();
  }, [data, isSelling, doLogout]);
}

const REASON = 'orvek.schedLockReason';

/** Instead of the hours of a shift. */
export const NOT_SCHEDULED = 'not_scheduled';

/** The hours of the shift that ended the last sign-in of this tab, or `NOT_SCHEDULED`. */
export const lockReason = () => sessionStorage.getItem(REASON);
export const forgetLockReason = () => sessionStorage.removeItem(REASON);
