import { useEffect, useState } from 'react';
import { Button, isFirefox, Notice } from '../ui/index.ts';
import { storesItsData } from './platform.ts';

/** Whether the browser keeps the data of this phone when storage runs low. */
type KeptData = 'kept' | 'mayBeDeleted' | 'undecided';

/**
 * Asks the browser to keep this phone's data, unless it would ask the person. Call this at each visit, because the
 * answer can change when the page is added to the home screen.
 */
export async function askToKeepData(): Promise<KeptData> {
  const { storage } = navigator;
  if (!storesItsData() || !storage?.persist || (await storage.persisted())) return 'kept';
  return (await asksItsUser()) ? 'undecided' : keepData();
}

/** Whether the browser would ask the person, as Firefox does. They should read the reason first. */
async function asksItsUser(): Promise<boolean> {
  if (!isFirefox()) return false;
  const { state } = await navigator.permissions.query({ name: 'persistent-storage' });
  return state === 'prompt';
}

const keepData = async (): Promise<KeptData> => ((await navigator.storage.persist()) ? 'kept' : 'mayBeDeleted');

/** Warns that the browser may delete unsent sales, and offers to prevent it where the person can decide that. */
export function KeptDataNotice({ refusalToo = true, className }: { refusalToo?: boolean; className?: string }) {
  const [state, setState] = useState<KeptData>('kept');
  useEffect(() => {
    void askToKeepData().then(setState);
  }, []);
  if (state === 'undecided') {
    return (
      <Notice tone="Amber" className={className}>
        <div className="space-y-3">
          <p>Press Continue. If the browser asks, allow it to keep data, so that unsent sales are not lost.</p>
          <Button onClick={() => void keepData().then(setState)}>Continue</Button>
        </div>
      </Notice>
    );
  }
  if (state === 'kept' || !refusalToo) return null;
  return (
    <Notice tone="Amber" className={className}>
      This browser may delete sales that are not sent yet. To prevent this, add Orvek to the home screen and sell only
      there. On an iPhone, close the register here first, and sign in again there.
    </Notice>
  );
}
