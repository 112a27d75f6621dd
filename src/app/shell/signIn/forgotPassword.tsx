import { useState } from 'react';
import { Button, Field } from '../../ui/index.ts';
import { askAccount } from '../account.ts';
import { RoomyInput, SendForm, SignInCard } from './parts.tsx';

export function ForgotPasswordForm({ onBack }: { onBack: () => void }) {
  const [email, setEmail] = useState('');
  const [sent, setSent] = useState(false);

  async function requestLink() {
    await askAccount('forgot-password', { email }, 'Could not send reset email.');
    setSent(true);
  }

  if (sent) {
    return (
      <SignInCard title="Check your email">
        <p className="mb-5 text-ink-2">
          If an account exists for <b className="font-semibold text-ink">{email}</b>, a password reset link has been
          sent. The link expires in 1 hour. Check your spam folder if you don't see it.
        </p>
        <Button size="large" className="w-full" onClick={onBack}>
          Back to Sign In
        </Button>
      </SignInCard>
    );
  }
  return (
    <SignInCard title="Reset your password">
      <p className="mb-4 text-ink-2">
        Enter the email you used to register. We'll send you a link to set a new password.
      </p>
      <SendForm act="Send Reset Link" doing="Sending…" send={requestLink}>
        <Field label="Email Address">
          <RoomyInput
            type="email"
            value={email}
            placeholder="you@example.com"
            autoComplete="email"
            required
            autoFocus
            onChange={setEmail}
          />
        </Field>
      </SendForm>
      <Button kind="link" className="mt-4" onClick={onBack}>
        Back to Sign In
      </Button>
    </SignInCard>
  );
}
