import { useState } from 'react';
import { formatTime } from '../../../domain/dates.ts';
import type { EndedSignIn } from '../../../domain/people.ts';
import { Button, ConfirmDialog, Field, look, Notice } from '../../ui/index.ts';
import { NETWORK_ERROR } from '../account.ts';
import { ApiError } from '../api.ts';
import { useAuth } from '../auth.ts';
import { KeptDataNotice } from '../keptData.tsx';
import { devicePlatform } from '../platform.ts';
import { lockReason, NOT_SCHEDULED } from '../scheduleLock.ts';
import { RoomyInput, RoomyPassword, SendForm, SignInCard, UnsentNotice, WHY_ENDED } from './parts.tsx';

export function StaffLogin({
  isJustBound,
  onSwitchAccount,
  onLostLogin,
  onUnbound,
}: {
  isJustBound: boolean;
  onSwitchAccount: () => void;
  onLostLogin: () => void;
  /** Called if the device no longer belongs to a business, because the account has a new password. */
  onUnbound: () => void;
}) {
  const { doLogin, ended } = useAuth();
  const [username, setUsername] = useState('');
  const [password, setPassword] = useState('');

  async function submitStaffLogin() {
    if (!username || !password) throw new Error('Enter username and password');
    try {
      await doLogin({ username, password });
    } catch (reason) {
      setPassword('');
      if (reason instanceof ApiError && Object(reason.data).isUnbound) return onUnbound();
      throw new Error(refusalOf(reason));
    }
  }

  return (
    <SignInCard badge="Staff Login">
      <LockNotice />
      {ended && <EndedNotice {...ended} />}
      <SendForm act="Sign In" doing="Signing in…" send={submitStaffLogin}>
        <Field label="Username">
          <RoomyInput
            value={username}
            placeholder="Enter username"
            autoComplete="username"
            autoCapitalize="none"
            autoFocus
            onChange={setUsername}
          />
        </Field>
        <Field label="Password">
          <RoomyPassword
            value={password}
            placeholder="Enter password"
            autoComplete="current-password"
            onChange={setPassword}
          />
        </Field>
      </SendForm>
      <Notice className="mt-4">For cashiers & managers — use your assigned username and password.</Notice>
      <KeptDataNotice refusalToo={isJustBound} className="mt-4" />
      <div className="mt-4 space-y-2 text-sm text-ink-2">
        <p>
          Forgot it?{' '}
          <a href="/help/pos-login" target="_blank" rel="noopener" className={look.link}>
            Find out where to look
          </a>
          .
        </p>
        {/* Not on phones, because only the store server has the route for this. */}
        {devicePlatform() !== 'mobile' && (
          <Button kind="link" className="block" onClick={onLostLogin}>
            Owner: get a new admin login
          </Button>
        )}
        <SwitchAccount onSwitch={onSwitchAccount} />
      </div>
    </SignInCard>
  );
}

/** The link to another account. It asks first, because cashiers take it for the way to change cashiers. */
function SwitchAccount({ onSwitch }: { onSwitch: () => void }) {
  const [isAsking, setAsking] = useState(false);
  return (
    <>
      <Button kind="link" onClick={() => setAsking(true)}>
        Sign in with a different account
      </Button>
      {isAsking && (
        <ConfirmDialog
          title="Sign in with a different account?"
          act="Continue"
          onConfirm={onSwitch}
          onClose={() => setAsking(false)}
        >
          <p>
            This till will then need the email and password of an Orvek Account. To change cashiers only, press Cancel
            and use the staff login.
          </p>
          <UnsentNotice />
        </ConfirmDialog>
      )}
    </>
  );
}

/** Shows why the last person was signed out, until somebody signs in. */
function EndedNotice({ name, why }: EndedSignIn) {
  return (
    <Notice tone="Amber" className="mb-4 flex-col">
      <b className="font-semibold">{name ?? 'The last person'} was signed out</b>
      <p>{WHY_ENDED[why]}</p>
    </Notice>
  );
}

/** Shows that the schedule lock has signed the last person out. */
function LockNotice() {
  const [hours] = useState(lockReason);
  if (!hours) return null;
  return (
    <Notice tone="Amber" className="mb-4 flex-col">
      <b className="font-semibold">Schedule locked</b>
      {hours === NOT_SCHEDULED ? (
        <p>You are not scheduled to work today. Contact your admin if this is incorrect.</p>
      ) : (
        <p>
          Your schedule today is <b className="font-semibold">{hours}</b>. Access opens 1 hour before your shift starts.
        </p>
      )}
      <p>
        If your register is still open, ask an admin to add and approve an attendance request for you for today. Then
        you can sign in.
      </p>
    </Notice>
  );
}

interface Refusal {
  error?: string;
  /** An open register that must be closed first. */
  conflictingFund?: { openTime?: string; userName?: string };
}

function refusalOf(reason: unknown): string {
  if (!(reason instanceof ApiError)) return NETWORK_ERROR;
  const { error, conflictingFund }: Refusal = reason.data instanceof Object ? reason.data : {};
  if (!error) return reason.status < 500 ? 'Invalid username or password' : NETWORK_ERROR;
  const { openTime, userName } = conflictingFund ?? {};
  if (!openTime) return error;
  return `${error} (Register opened at ${formatTime(openTime)}${userName ? ` by ${userName}` : ''})`;
}
