import { useState } from 'react';
import { Button, Field, Input, PasswordInput } from '../../ui/index.ts';
import { askAccount } from '../account.ts';
import { checkNewPassword, SendForm, SignInCard } from './parts.tsx';
import type { PosLogin } from './posLoginCard.tsx';

/** A new business. Its first staff login comes back with the answer, and only there. */
export function Registration({
  onBack,
  onRegistered,
}: {
  onBack: () => void;
  onRegistered: (firstLogin?: PosLogin) => void;
}) {
  const [fullName, setFullName] = useState('');
  const [businessName, setBusinessName] = useState('');
  const [email, setEmail] = useState('');
  const [password, setPassword] = useState('');
  const [repeated, setRepeated] = useState('');

  async function submitRegistration() {
    if (!fullName || !businessName || !email || !password || !repeated) throw new Error('All fields are required.');
    checkNewPassword(password, repeated);
    const form = { email, password, fullName, businessName };
    const { posAdminUsername, posAdminPassword } = await askAccount('register', form, 'Registration failed.');
    const hasLogin = typeof posAdminUsername === 'string' && typeof posAdminPassword === 'string';
    onRegistered(hasLogin ? { username: posAdminUsername, password: posAdminPassword } : undefined);
  }

  return (
    <SignInCard title="Create your Orvek Account">
      <SendForm act="Create Account" doing="Creating account…" send={submitRegistration}>
        <Field label="Full Name">
          <Input value={fullName} placeholder="Your full name" autoComplete="name" autoFocus onChange={setFullName} />
        </Field>
        <Field label="Business Name">
          <Input
            value={businessName}
            placeholder="Your store or business name"
            autoComplete="organization"
            onChange={setBusinessName}
          />
        </Field>
        <Field label="Email Address">
          <Input type="email" value={email} placeholder="you@example.com" autoComplete="email" onChange={setEmail} />
        </Field>
        <Field label="Password">
          <PasswordInput
            value={password}
            placeholder="At least 6 characters"
            autoComplete="new-password"
            onChange={setPassword}
          />
        </Field>
        <Field label="Confirm Password">
          <PasswordInput
            value={repeated}
            placeholder="Repeat password"
            autoComplete="new-password"
            onChange={setRepeated}
          />
        </Field>
      </SendForm>
      <Button kind="link" className="mt-4" onClick={onBack}>
        Already have an account? Sign in
      </Button>
    </SignInCard>
  );
}
