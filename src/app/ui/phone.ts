import { useSyncExternalStore } from 'react';

/** The widest window that uses the phone layout. */
const MOBILE_BREAKPOINT_PX = 768;

/** Whether the phone layout is used: always in the phone app, and in a narrow window. */
export function useIsMobileApp(): boolean {
  return useSyncExternalStore(watchWidth, isPhoneLayout);
}

/** Whether a phone is held sideways. Classes that begin with `low:` are for this case. */
export const useIsSideways = () => useMatches('(max-height: 480px) and (max-width: 1200px)');

/** Whether the screen is mainly used by touch. Classes that begin with `finger:` are for this case. */
export const useIsTouchScreen = () => useMatches('(pointer: coarse)');

function useMatches(query: string): boolean {
  const media = matchMedia(query);
  return useSyncExternalStore(
    (onChange) => {
      media.addEventListener('change', onChange);
      return () => media.removeEventListener('change', onChange);
    },
    () => media.matches,
  );
}

/** Whether this page is the phone app, which has its own engine in the page. */
export function isMobileAppRuntime(): boolean {
  return '__orvekOffline' in globalThis;
}

export function isPhoneLayout(): boolean {
  return isMobileAppRuntime() || narrow().matches;
}

function watchWidth(onChange: () => void) {
  const window = narrow();
  window.addEventListener('change', onChange);
  return () => window.removeEventListener('change', onChange);
}

function narrow(): MediaQueryList {
  return matchMedia(`(max-width: ${MOBILE_BREAKPOINT_PX}px)`);
}
