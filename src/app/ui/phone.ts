import { useSyncExternalStore } from 'react';

/** Up to this window width the phone layout is used. */
const MOBILE_BREAKPOINT_PX = 768;

/** True in the phone app at any width, and in a narrow window. */
export function useIsMobileApp(): boolean {
  return useSyncExternalStore(watchWidth, isPhoneLayout);
}

/** A phone held sideways, whatever layout it has: the classes that begin with `low:` are for it. */
export const useIsSideways = () => useMatches('(max-height: 480px) and (max-width: 1200px)');

/** A tablet, also one that has a mouse at times: the classes that begin with `finger:` are for it. */
export const useIsPressedByFinger = () => useMatches('(pointer: coarse)');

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

/** The phone app's page brings its own engine. */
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
