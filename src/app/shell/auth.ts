import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import { type EndedSignIn, may, type NobodySignedIn, type Right, type SessionUser } from '../../domain/people.ts';
import { forgetUnfinishedForms, localStoreGet, localStoreSet, storeText } from '../ui/index.ts';
import { ApiError, get, onNotSignedIn, post } from './api.ts';
import { devicePlatform } from './platform.ts';
import { queryClient, refresh } from './queries.ts';

/** The staff member who is signed in. If nobody is, the other fields may give a reason. */
interface SignIn extends Partial<NobodySignedIn> {
  user: SessionUser | null;
}

export function useAuth() {
  const { data, isPending } = useQuery({ queryKey: ME, queryFn: getMe, retry: false, staleTime: 300_000 });
  const { user = null, isUnbound, ended } = data ?? {};
  return {
    user,
    /** Whether this device belongs to no business. Undefined if the server could not be reached. */
    isUnbound,
    ended,
    /** Whether it is still unknown if somebody is signed in. */
    isLoading: isPending,
    may: (right: Right) => may(user?.role, right),
    doLogin,
    doLogout,
  };
}

const ME = ['me'] as const;

/**
 * The key that keeps a person signed out after a reload, even if the server has not confirmed the sign-out. Its value
 * is the reason, or true if there is none.
 */
const SIGN_OUT_OWED = 'orvek.signOutOwed';

async function getMe(): Promise<SignIn> {
  const before = queryClient.getQueryData<SignIn>(ME);
  try {
    const owed = await localStoreGet(SIGN_OUT_OWED);
    if (owed) await logoutStaff(owed);
    const user = await get<SessionUser>('/api/auth/me');
    // Somebody may have signed in in another tab.
    if (before && before.user?.id !== user.id) forgetLastPerson();
    return { user };
  } catch (error) {
    if (error instanceof ApiError && error.status === 401) return { ...Object(error.data), user: null };
    // If the server can't be reached, the staff member stays signed in.
    return queryClient.getQueryData<SignIn>(ME) ?? { user: null };
  }
}

/** Clears what the next person must not see: cached answers and unfinished forms. */
function forgetLastPerson() {
  void queryClient.resetQueries({ predicate: ({ queryKey }) => queryKey[0] !== ME[0] });
  forgetUnfinishedForms();
}

/** Signs a staff member in. Rejects with the refusal of the server. */
async function doLogin(credentials: { username: string; password: string }) {
  // Wait for the last sign-out, because requests can overtake each other.
  await signingOut;
  const user = await post<SessionUser>('/api/auth/login', credentials);
  localStoreSet(SIGN_OUT_OWED, false);
  forgetLastPerson();
  setSignIn({ user });
}

let signingOut: Promise<void> | undefined;

/** Signs out at once. The server is told as soon as it can be reached. */
function doLogout(why?: EndedSignIn['why']) {
  const name = queryClient.getQueryData<SignIn>(ME)?.user?.fullName ?? undefined;
  localStoreSet(SIGN_OUT_OWED, why ?? true);
  signingOut = logoutStaff(why).catch(() => {});
  setSignIn({ user: null, ended: why && { name, why } });
}

function setSignIn(signIn: SignIn) {
  // Cancel a request in flight, because its answer may be outdated.
  void queryClient.cancelQueries({ queryKey: ME });
  queryClient.setQueryData(ME, signIn);
}

async function logoutStaff(why: unknown) {
  await post('/api/auth/logout', { why });
  localStoreSet(SIGN_OUT_OWED, false);
}

/**
 * Follows sign-outs that happen elsewhere: in another tab, which shares the session, or because an admin disables a
 * login. Otherwise this page would go on under the name of that person.
 */
export function followSignOuts() {
  window.addEventListener('storage', ({ key }) => key === SIGN_OUT_OWED && void refresh(...ME));
  onNotSignedIn(() => void refresh(...ME));
}

const IDLE_LOGOUT_MS = 12 * 3_600_000;
const IDLE_ACTIVITY_EVENTS = ['mousemove', 'keydown', 'mousedown', 'touchstart', 'scroll'];
const LAST_INPUT = 'orvek.lastInput';
const MINUTE = 60_000;

/**
 * Signs somebody out if the page is open and nobody has used it in any tab for twelve hours. Opening it counts as use.
 * Phones and desktop terminals stay signed in.
 */
export function useIdleLogout() {
  const { user } = useAuth();
  const watched = user !== null && devicePlatform() === 'web';

  useEffect(() => {
    if (!watched) return;
    let noted = 0;
    const note = () => {
      if (Date.now() - noted < MINUTE) return;
      noted = Date.now();
      // Store the time for all tabs, because they share the session.
      storeText(LAST_INPUT, String(noted));
    };
    const check = () => {
      const last = Math.max(noted, Number(localStorage.getItem(LAST_INPUT)));
      if (Date.now() - last >= IDLE_LOGOUT_MS) doLogout('unused');
    };
    // After the computer was asleep, check the time before this input resets it.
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
