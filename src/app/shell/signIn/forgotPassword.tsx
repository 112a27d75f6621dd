import { useState } from 'react';
import { Button, Field } from '../../ui/index.ts';
import { sendAccountRequest } from '../account.ts';
import { RoomyInput, SendForm, SignInCard } from './parts.tsx';

export default function ForgotPasswordForm({ onBack }: { onBack: () => void }) {
  const [email, setEmail] = useState('');
  const [sent, setSent] = useState<{ isMailed: boolean }>();

  async function requestLink() {
    const answer = await sendAccountRequest('forgot-password', { email }, 'Could not send reset email.');
    setSent({ isMailed: answer.isMailed !== false });
  }

  if (sent && !sent.isMailed) {
    return (
      <SignInCard title="Find the link on the shop's computer">
        <p className="mb-3 text-ink-2">No email was sent, because this shop has no mail server.</p>
        <p className="mb-5 text-ink-2">
          If an account exists for <b className="font-semibold text-ink">{email}</b>, the password reset link is in the
          newest file of the folder <b className="font-semibold text-ink">mail</b> in the shop's data folder. Open it on
          the computer that runs Orvek. The link expires in 1 hour.
        </p>
        <Button size="large" className="w-full" onClick={onBack}>
          Back to Sign In
        </Button>
      </SignInCard>
    );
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
