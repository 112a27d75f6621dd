import { useState } from 'react';
import { Button, Notice } from '../../ui/index.ts';
import { DeviceLocked, sendAccountRequest } from '../account.ts';
import { useAuth } from '../auth.ts';
import { devicePlatform } from '../platform.ts';
import { AccountFields, type Credentials, requireCredentials } from './accountFields.tsx';
import { SendForm, SignInCard, UnsentNotice, WHY_ENDED } from './parts.tsx';
import { type PosLogin, posLoginIn } from './posLoginCard.tsx';

/**
 * Binds this device to the account of the business. If no staff member has signed in yet, the answer has a new staff
 * login, because the first one may have been lost.
 */
export function AccountSignIn({
  credentials,
  wasBound,
  onChange,
  onBound,
  onForgot,
  onRegister,
}: {
  credentials: Credentials;
  /** Whether this device belonged to a business before. */
  wasBound: boolean;
  onChange: (credentials: Credentials) => void;
  onBound: (login?: PosLogin) => Promise<void>;
  onForgot: () => void;
  onRegister: () => void;
}) {
  const { ended } = useAuth();
  const [conflict, setConflict] = useState('');

  async function signIn() {
    setConflict('');
    requireCredentials(credentials);
    try {
      await onBound(posLoginIn(await sendAccountRequest('login', credentials, 'Login failed.')));
    } catch (refusal) {
      if (!(refusal instanceof DeviceLocked)) throw refusal;
      setConflict(refusal.message);
    }
  }

  async function forceDevice() {
    await onBound(posLoginIn(await sendAccountRequest('force-device', credentials, 'Login failed.')));
  }

  return (
    <SignInCard badge="Orvek Account">
      {wasBound && (
        <Notice tone="Amber" className="mb-4 flex-col">
          <p>
            {ended?.why === 'accountDeleted'
              ? WHY_ENDED.accountDeleted
              : 'This till was signed out of your Orvek Account. Sign in again so staff can continue.'}
          </p>
          {globalThis.__orvekOffline?.getDbRecovered() ? (
            <p>
              The browser lost this phone's data. Sales that were not sent yet are missing: compare the drawer with
              Sales History.
            </p>
          ) : (
            <UnsentNotice />
          )}
        </Notice>
      )}
      <SendForm act="Sign In with Orvek" doing="Signing in…" send={signIn}>
        <AccountFields credentials={credentials} onChange={onChange} />
      </SendForm>
      {conflict && (
        <Notice tone="Amber" role="alert" className="mt-4 flex-col">
          <b className="font-semibold">Device Conflict</b>
          <p>{conflict}</p>
          <SendForm kind="plain" act="Use This Device Instead" doing="Switching…" send={forceDevice} />
        </Notice>
      )}
      <div className="mt-4 flex flex-col items-start gap-2">
        <Button kind="link" onClick={onForgot}>
          Forgot password?
        </Button>
        {/* Phones can only join an existing business, because their engine can't create one. */}
        {devicePlatform() !== 'mobile' && (
          <Button kind="link" onClick={onRegister}>
            No account yet? Create one
          </Button>
        )}
      </div>
    </SignInCard>
  );
}
