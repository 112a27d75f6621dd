import { useState } from 'react';
import { sendAccountRequest } from '../../shell/account.ts';
import { refresh } from '../../shell/queries.ts';
import { ResendButton } from '../../shell/verifyEmail.tsx';
import { InlineForm, Input, toast } from '../../ui/index.ts';

/** Asks for the code from the verification email, until the address is confirmed. */
export function EmailVerification({ email }: { email: string }) {
  const [code, setCode] = useState('');

  async function verify() {
    await sendAccountRequest('verify-email', { code: code.trim() }, "That code didn't work.");
    setCode('');
    await refresh('orvekMe');
    // Use a toast, because this form has disappeared by now.
    toast('Email verified.');
  }

  return (
    <section className="mb-4 rounded-md bg-amber-soft p-4">
      <h3 className="font-semibold">Verify your email</h3>
      <p className="mt-1 mb-3 text-sm text-ink-2 wrap-anywhere">Check {email} for a 6-digit code.</p>
      <InlineForm
        act="Verify"
        doing="Verifying…"
        kind="soft"
        obstacle={!code.trim() && 'Enter the code from the email.'}
        save={verify}
        className="flex-wrap items-center gap-2"
      >
        <Input
          aria-label="6-digit code"
          placeholder="6-digit code"
          inputMode="numeric"
          autoComplete="one-time-code"
          maxLength={6}
          className="w-40! font-mono tracking-widest"
          value={code}
          onChange={setCode}
        />
      </InlineForm>
      <p className="mt-2">
        <ResendButton />
      </p>
    </section>
  );
}
