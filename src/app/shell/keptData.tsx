import { useEffect, useState } from 'react';
import { Button, isFirefox, Notice } from '../ui/index.ts';
import { devicePlatform } from './platform.ts';

/** Whether the browser keeps what is on this phone when its own space gets short. */
type KeptData = 'kept' | 'mayBeDeleted' | 'undecided';

/** Browsers that decide by themselves are asked anew each time: the page may be on the home screen now. */
export async function askToKeepData(): Promise<KeptData> {
  const { storage } = navigator;
  // Without an engine sales go to the store server at once.
  const keepsSales = devicePlatform() === 'mobile' && !globalThis.__orvekOffline?.engineError;
  if (!keepsSales || !storage?.persist || (await storage.persisted())) return 'kept';
  return (await asksItsUser()) ? 'undecided' : keepData();
}

/** Firefox puts the question to its user, who should know the reason first. */
async function asksItsUser(): Promise<boolean> {
  if (!isFirefox()) return false;
  const { state } = await navigator.permissions.query({ name: 'persistent-storage' });
  return state === 'prompt';
}

const keepData = async (): Promise<KeptData> => ((await navigator.storage.persist()) ? 'kept' : 'mayBeDeleted');

/** Says what may become of unsent sales, and lets whoever can decide it do so. */
export function KeptDataNotice({ refusalToo = true, className }: { refusalToo?: boolean; className?: string }) {
  const [state, setState] = useState<KeptData>('kept');
  useEffect(() => {
    void askToKeepData().then(setState);
  }, []);
  if (state === 'undecided') {
    return (
      <Notice tone="Amber" className={className}>
        <div className="space-y-3">
          <p>Allow this, so that the browser keeps sales that were not sent yet.</p>
          <Button onClick={() => void keepData().then(setState)}>Continue</Button>
        </div>
      </Notice>
    );
  }
  if (state === 'kept' || !refusalToo) return null;
  return (
    <Notice tone="Amber" className={className}>
      This browser may delete sales that were not sent yet. Add Orvek to the home screen.
    </Notice>
  );
}
