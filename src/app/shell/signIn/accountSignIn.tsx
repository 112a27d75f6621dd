import { useState } from 'react';
import { Button, Field, Notice } from '../../ui/index.ts';
import { askAccount, DeviceLocked } from '../account.ts';
import { devicePlatform } from '../platform.ts';
import { RoomyInput, RoomyPassword, SendForm, SignInCard } from './parts.tsx';

export const noCredentials = { email: '', password: '' };

/** Binds this device to the business's account. */
export function AccountSignIn({
  credentials,
  onChange,
  onBound,
  onForgot,
  onRegister,
}: {
  credentials: typeof noCredentials;
  onChange: (credentials: typeof noCredentials) => void;
  onBound: () => void;
  onForgot: () => void;
  onRegister: () => void;
}) {
  const { email, password } = credentials;
  const [conflict, setConflict] = useState('');

  async function signIn() {
    setConflict('');
    if (!email || !password) throw new Error('Enter your email and password');
    try {
      await askAccount('login', credentials, 'Login failed.');
      onBound();
    } catch (refusal) {
      if (!(refusal instanceof DeviceLocked)) throw refusal;
      setConflict(refusal.message);
    }
  }

  async function forceDevice() {
    await askAccount('force-device', credentials, 'Login failed.');
    onBound();
  }

  return (
    <SignInCard badge="Orvek Account">
      <SendForm act="Sign In with Orvek" doing="Signing in…" send={signIn}>
        <Field label="Email Address">
          <RoomyInput
            type="email"
            value={email}
            placeholder="you@example.com"
            autoComplete="email"
            autoFocus
            onChange={(email) => onChange({ ...credentials, email })}
          />
        </Field>
        <Field label="Password">
          <RoomyPassword
            value={password}
            placeholder="Your Orvek password"
            autoComplete="current-password"
            onChange={(password) => onChange({ ...credentials, password })}
          />
        </Field>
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
        {/* A phone joins a business that is there: its engine can't open one. */}
        {devicePlatform() !== 'mobile' && (
          <Button kind="link" onClick={onRegister}>
            No account yet? Create one
          </Button>
        )}
      </div>
    </SignInCard>
  );
}
