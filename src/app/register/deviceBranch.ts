import { useSyncExternalStore } from 'react';

const KEY = 'orvek_device_branch_id';
const CHANGED = 'orvek-device-branch-changed';

/** The branch that was set for this device, if any. */
export function getDeviceBranchId(): number | null {
  try {
    const id = Number.parseInt(localStorage.getItem(KEY) ?? '', 10);
    return id > 0 ? id : null;
  } catch {
    return null;
  }
}

export function setDeviceBranchId(id: number | null): void {
  try {
    if (id === null) localStorage.removeItem(KEY);
    else localStorage.setItem(KEY, String(id));
    window.dispatchEvent(new Event(CHANGED));
  } catch {
    // The branch is only a default, so the device works without it.
  }
}

export function useDeviceBranchId(): number | null {
  return useSyncExternalStore(watch, getDeviceBranchId);
}

function watch(onChange: () => void) {
  // "storage" is sent for changes in other windows.
  const events = [CHANGED, 'storage'];
  for (const event of events) window.addEventListener(event, onChange);
  return () => {
    for (const event of events) window.removeEventListener(event, onChange);
  };
}
