import { useState } from 'react';

const KEY = 'pur-top-section-visible';

/** Whether the actions and figures above the lists are shown; the device remembers it. */
export function useTopSection(): [isShown: boolean, toggle: () => void] {
  const [isShown, setShown] = useState(() => {
    try {
      return localStorage.getItem(KEY) !== 'false';
    } catch {
      return true;
    }
  });
  function toggle() {
    setShown(!isShown);
    try {
      localStorage.setItem(KEY, String(!isShown));
    } catch {
      // Without storage, the choice lasts until the page is closed.
    }
  }
  return [isShown, toggle];
}
