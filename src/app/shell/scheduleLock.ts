import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import { formatClockTime, todayLocalDate } from '../../domain/dates.ts';
import { checkScheduleLock } from '../attendance/api.ts';
import { useAuth } from './auth.ts';

/** Signs staff out whose shift is over, on shops that want it; the sign-in screen tells them why. */
export function useScheduleLock() {
  const { user, isAdmin, doLogout } = useAuth();
  const { data } = useQuery({
    queryKey: ['schedule-lock-check'],
    queryFn: () => checkScheduleLock({ localDate: todayLocalDate(), localTime: formatClockTime(Date.now()) }),
    enabled: user !== null && !isAdmin,
    refetchInterval: 60_000,
    refetchOnWindowFocus: 'always',
    // Some roles are never checked, and are refused an answer.
    retry: false,
  });

  useEffect(() => {
    if (!data?.locked) return;
    sessionStorage.setItem(REASON, data.scheduleWindow ?? NOT_SCHEDULED);
    doLogout();
  }, [data, doLogout]);
}

const REASON = 'orvek.schedLockReason';

/** Instead of the hours of a shift. */
export const NOT_SCHEDULED = 'not_scheduled';

/** The hours of the shift that ended the last sign-in of this tab, or `NOT_SCHEDULED`. */
export const lockReason = () => sessionStorage.getItem(REASON);
export const forgetLockReason = () => sessionStorage.removeItem(REASON);
