import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import { type EndedSignIn, may, type NobodySignedIn, type Right, type SessionUser } from '../../domain/people.ts';
import { forgetUnfinishedForms, localStoreGet, localStoreSet, storeText } from '../ui/index.ts';
import { ApiError, get, onUnknown, post } from './api.ts';
import { devicePlatform } from './platform.ts';
import { queryClient, refresh } from './queries.ts';

/** Who works here; without anybody, what there is to know about that. */
interface SignIn extends Partial<NobodySignedIn> {
  user: SessionUser | null;
}

export function useAuth() {
  const { data, isPending } = useQuery({ queryKey: ME, queryFn: getMe, retry: false, staleTime: 300_000 });
  const { user = null, isUnbound, ended } = data ?? {};
  return {
    user,
    /** Whether this device belongs to no business; nothing when the server could not say. */
    isUnbound,
    ended,
    /** Nobody has said yet whether someone is signed in. */
    isLoading: isPending,
    may: (right: Right) => may(user?.role, right),
    doLogin,
    doLogout,
  };
}

const ME = ['me'] as const;

/** Set while the server has not confirmed a sign-out: until it does, nobody is signed in here. */
const SIGN_OUT_OWED = 'orvek.signOutOwed';

async function getMe(): Promise<SignIn> {
  try {
    if (await localStoreGet(SIGN_OUT_OWED)) await logoutStaff();
    return { user: await get<SessionUser>('/api/auth/me') };
  } catch (error) {
    if (error instanceof ApiError && error.status === 401) return { ...Object(error.data), user: null };
    // A server that can't be reached has said nothing: whoever works here goes on working.
    return queryClient.getQueryData<SignIn>(ME) ?? { user: null };
  }
}

/** Rejects with the server's refusal. */
async function doLogin(credentials: { username: string; password: string }) {
  // Else the sign-out might arrive last and end the new session.
  await signingOut;
  const user = await post<SessionUser>('/api/auth/login', credentials);
  localStoreSet(SIGN_OUT_OWED, false);
  // Nothing the last person has seen is shown to this one.
  queryClient.removeQueries({ predicate: ({ queryKey }) => queryKey[0] !== ME[0] });
  forgetUnfinishedForms();
  setSignIn({ user });
}

let signingOut: Promise<void> | undefined;

/** The screen is free for the next person at once; the server hears of it as soon as it can be reached. */
function doLogout(why?: EndedSignIn['why']) {
  const name = queryClient.getQueryData<SignIn>(ME)?.user?.fullName ?? undefined;
  localStoreSet(SIGN_OUT_OWED, true);
  signingOut = logoutStaff(why).catch(() => {});
  setSignIn({ user: null, ended: why && { name, why } });
}

function setSignIn(signIn: SignIn) {
  // An answer still under way is about the one before.
  void queryClient.cancelQueries({ queryKey: ME });
  queryClient.setQueryData(ME, signIn);
}

async function logoutStaff(why?: EndedSignIn['why']) {
  await post('/api/auth/logout', { why });
  localStoreSet(SIGN_OUT_OWED, false);
}

/**
 * A sign-in can end elsewhere: in another tab, which shares it, or when the owner dismisses somebody. This page would else go
 * on under the name of the one who has gone.
 */
export function followSignOuts() {
  window.addEventListener('storage', ({ key }) => key === SIGN_OUT_OWED && void refresh(...ME));
  onUnknown(() => void refresh(...ME));
}

const IDLE_LOGOUT_MS = 12 * 3_600_000;
const IDLE_ACTIVITY_EVENTS = ['mousemove', 'keydown', 'mousedown', 'touchstart', 'scroll'];
const LAST_INPUT = 'orvek.lastInput';
const MINUTE = 60_000;

/** A browser that nobody has touched for twelve hours signs out. A till's own device stays signed in. */
export function useIdleLogout() {
  const { user } = useAuth();
  const watched = user !== null && devicePlatform() === 'web';

  useEffect(() => {
    if (!watched) return;
    let noted = 0;
    const note = () => {
      if (Date.now() - noted < MINUTE) return;
      noted = Date.now();
      // For all tabs, since they share one sign-in.
      storeText(LAST_INPUT, String(noted));
    };
    const check = () => {
      const last = Math.max(noted, Number(localStorage.getItem(LAST_INPUT)));
      if (Date.now() - last >= IDLE_LOGOUT_MS) doLogout('unused');
    };
    // A computer that slept is checked before its first input counts.
    const onInput = () => {
      if (Date.now() - noted >= IDLE_LOGOUT_MS) check();
      note();
    };
    note();
    const timer = setInterval(check, MINUTE);
    for (const event of IDLE_ACTIVITY_EVENTS) window.addEventListener(event, onInput, { passive: true });
    return () => {
      clearInterval(timer);
      for (const event of IDLE_ACTIVITY_EVENTS) window.removeEventListener(event, onInput);
    };
  }, [watched]);
}
