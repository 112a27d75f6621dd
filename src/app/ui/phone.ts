import { useSyncExternalStore } from 'react';

/** Up to this window width the phone layout is used. */
const MOBILE_BREAKPOINT_PX = 768;

/** True in the phone app at any width, and in a narrow window. */
export function useIsMobileApp(): boolean {
  return useSyncExternalStore(watchWidth, isPhoneLayout);
}

/** A phone held sideways, whatever layout it has: the classes that begin with `low:` are for it. */
export function useIsSideways(): boolean {
  const window = matchMedia('(max-height: 480px) and (max-width: 1200px)');
  return useSyncExternalStore(
    (onChange) => {
      window.addEventListener('change', onChange);
      return () => window.removeEventListener('change', onChange);
    },
    () => window.matches,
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
