import { useState } from 'react';
import { Button, ConfirmDialog, FormCard } from '../../ui/index.ts';

declare global {
  interface OrvekDesktop {
    /** Deletes all data of the business in the desktop program and restarts it. */
    unpairDevice?(): Promise<{ ok: boolean; error?: string } | undefined>;
  }
}

/**
 * Signs out and deletes all data of this terminal, for example before it is sold. Shown only in the desktop program.
 */
export function SignOutAndWipe() {
  const [isAsking, setIsAsking] = useState(false);
  const shell = globalThis.orvekDesktop;
  if (!shell?.unpairDevice) return null;

  async function wipe() {
    await signOut();
    const answer = await shell?.unpairDevice?.();
    if (answer?.ok) return;
    throw new Error(
      `Failed to unpair this device. ${answer?.error || 'Unknown error'}. The Orvek Account was signed out on the cloud but local data was not wiped. Close the app fully and try again.`,
    );
  }

  return (
    <FormCard
      name="Sign out of Orvek Account"
      className="border-danger/50! [&_h2]:text-danger"
      help="Unpair this device from its Orvek Account and wipe all local data. Use this when handing the device off to a different business, or when switching this terminal to a different Orvek Account. Your cloud data is preserved — signing back in will re-sync everything."
    >
      <Button kind="danger" onClick={() => setIsAsking(true)}>
        Sign Out &amp; Wipe This Device
      </Button>
      {isAsking && (
        <ConfirmDialog
          title="Sign out of Orvek Account?"
          act="Sign Out & Wipe"
          onConfirm={wipe}
          onClose={() => setIsAsking(false)}
        >
          <p>This unpairs this device and PERMANENTLY DELETES all local data:</p>
          <ul className="my-2 list-disc pl-5">
            <li>Products, categories, suppliers</li>
            <li>Customers and credit ledger</li>
            <li>Orders, remittance, cash funds</li>
            <li>Staff users and settings</li>
          </ul>
          <p>The cloud copy is preserved — next time you sign in with this Orvek Account it will all sync back down.</p>
          <p className="mt-2">The app will restart to the Orvek Account login screen. Continue?</p>
        </ConfirmDialog>
      )}
    </FormCard>
  );
}

/**
 * Signs the account out. Failures are ignored, because the device must also be wiped while the server does not answer.
 */
async function signOut() {
  const goesOn = '— proceeding with local wipe anyway';
  try {
    const { ok, status } = await fetch('/api/orvek/logout', {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
    });
    if (!ok) console.warn(`[unpair] /api/orvek/logout returned ${status} ${goesOn}`);
  } catch (error) {
    console.warn('[unpair] /api/orvek/logout failed:', error, goesOn);
  }
}
