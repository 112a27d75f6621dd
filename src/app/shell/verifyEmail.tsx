import { Mail } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Button, Dialog, Field, Input, useAct } from '../ui/index.ts';
import { type OrvekAccount, sendAccountRequest } from './account.ts';
import { refresh } from './queries.ts';
import { StatusPill } from './statusPill.tsx';

const AUTO_OPENED = 'orvek_verify_email_auto_opened';
const TOLD_MS = 4000;

/** Asks for the code that confirms the email address of the account. Staff see this too. */
export default function VerifyEmailPill({ me }: { me: OrvekAccount }) {
  const [open, setOpen] = useState(false);
  // Wait for the welcome tour to end.
  const isFree = me.hasSeenWelcome;
  useEffect(() => {
    if (isFree && isFirstTime()) setOpen(true);
  }, [isFree]);
  return (
    <>
      <StatusPill
        tone="Amber"
        icon={Mail}
        iconOnPhone="only"
        label="Verify email"
        title="Verify your email"
        onClick={() => setOpen(true)}
      />
      {open && <VerifyEmailDialog email={me.email} onClose={() => setOpen(false)} />}
    </>
  );
}

function isFirstTime(): boolean {
  try {
    const wasOpened = sessionStorage.getItem(AUTO_OPENED);
    sessionStorage.setItem(AUTO_OPENED, '1');
    return !wasOpened;
  } catch {
    return true;
  }
}

function VerifyEmailDialog({ email, onClose }: { email: string; onClose: () => void }) {
  const [code, setCode] = useState('');
  const { isBusy, error, act, forgetError } = useAct();
  const obstacle = code.trim() ? undefined : 'Enter the code from the email first.';

  const verify = () =>
    act(async () => {
      await sendAccountRequest('verify-email', { code: code.trim() }, "That code didn't work. Please try again.");
      await refresh('orvekMe');
      onClose();
    });

  return (
    <Dialog
      title="Verify your email"
      note={
        <>
          Enter the 6-digit code sent to <b className="font-semibold wrap-anywhere text-ink">{email}</b>.
        </>
      }
      error={error}
      onClose={isBusy ? undefined : onClose}
      onEnter={verify}
      obstacle={obstacle}
      foot={
        <>
          <Button disabled={isBusy} onClick={onClose}>
            Maybe later
          </Button>
          <Button kind="main" obstacle={obstacle} busy={isBusy && 'Verifying…'} onClick={verify}>
            Verify
          </Button>
        </>
      }
    >
      <Field label="Code">
        <Input
          value={code}
          placeholder="6-digit code"
          maxLength={6}
          inputMode="numeric"
          autoComplete="one-time-code"
          className="font-mono"
          onChange={(text) => {
            setCode(text);
            forgetError();
          }}
        />
      </Field>
      <p className="mt-3 text-sm text-ink-2">
        Didn't get it? <ResendButton />
      </p>
    </Dialog>
  );
}

/** The button that sends another code. */
export function ResendButton() {
  const [state, setState] = useState<'idle' | 'sending' | 'sent' | 'failed'>('idle');
  useEffect(() => {
    if (state !== 'sent' && state !== 'failed') return;
    const timer = setTimeout(() => setState('idle'), TOLD_MS);
    return () => clearTimeout(timer);
  }, [state]);

  async function resend() {
    setState('sending');
    const wasSent = await sendAccountRequest('resend-verification', {}).then(
      () => true,
      () => false,
    );
    setState(wasSent ? 'sent' : 'failed');
  }

  return (
    <Button kind="link" busy={state === 'sending' && 'Sending…'} onClick={resend}>
      {state === 'sent' ? 'Sent!' : state === 'failed' ? 'Not sent. Try again in a few minutes.' : 'Resend code'}
    </Button>
  );
}
