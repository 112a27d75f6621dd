import { useEffect, useState } from 'react';
import { localStoreGet, localStoreSet } from '../../ui/index.ts';

/** A list to search, or tiles to tap. */
export type SellViewMode = 'list' | 'grid';

const KEY = 'orvek.sellViewMode';

/** How this device lays the terminal out. The mode is undefined until it is read. */
export function useSellViewMode() {
  const [mode, setMode] = useState<SellViewMode>();
  useEffect(() => {
    let isShown = true;
    void localStoreGet(KEY).then((stored) => {
      if (isShown) setMode(stored === 'grid' ? 'grid' : 'list');
    });
    return () => {
      isShown = false;
    };
  }, []);
  return {
    mode,
    setMode(mode: SellViewMode) {
      localStoreSet(KEY, mode);
      setMode(mode);
    },
  };
}
