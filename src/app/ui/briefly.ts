import { useEffect, useState } from 'react';

const BRIEFLY_MS = 2000;

/**
 * For short messages such as "Saved": in `const [isSaved, tellSaved] = useBriefly()`, `isSaved` is true for two seconds
 * after each call.
 */
export function useBriefly(): [isOn: boolean, tell: () => void] {
  const [toldAt, setToldAt] = useState(0);
  useEffect(() => {
    if (!toldAt) return;
    const timer = setTimeout(() => setToldAt(0), BRIEFLY_MS);
    return () => clearTimeout(timer);
  }, [toldAt]);
  return [toldAt > 0, () => setToldAt(Date.now())];
}
