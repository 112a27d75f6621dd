import { useState } from 'react';
import { Button } from '../../ui/index.ts';
import { SignInCard, SignInPage } from './parts.tsx';

export interface PosLogin {
  username: string;
  password: string;
}

/** Shown this once: the password is kept nowhere. */
export function PosLoginCard({ login, onContinue }: { login: PosLogin; onContinue: () => void }) {
  return (
    <SignInPage>
      <SignInCard title="Your POS login">
        <p className="text-ink-2">
          Use this to sign in on this terminal (and any other terminal at this store) — it's different from your Orvek
          Account email/password above. The default is shown below; change it anytime from Settings → Users.
        </p>
        <div className="my-5 divide-y divide-line rounded-md border border-line font-mono">
          <CopyField label="Username" value={login.username} />
          <CopyField label="Password" value={login.password} />
        </div>
        <Button kind="main" size="large" className="w-full" onClick={onContinue}>
          Got it — Continue
        </Button>
      </SignInCard>
    </SignInPage>
  );
}

const COPIED_MS = 1500;

function CopyField({ label, value }: { label: string; value: string }) {
  const [copied, setCopied] = useState(false);

  async function copy() {
    try {
      await navigator.clipboard.writeText(value);
    } catch {
      // The value can still be selected or written down.
      return;
    }
    setCopied(true);
    setTimeout(() => setCopied(false), COPIED_MS);
  }

  return (
    <div className="flex items-center justify-between gap-3 py-2 pr-2 pl-3">
      <span className="wrap-anywhere">
        {label}: <b className="font-semibold select-all">{value}</b>
      </span>
      <Button size="small" kind={copied ? 'soft' : 'plain'} aria-label={`Copy ${label.toLowerCase()}`} onClick={copy}>
        {copied ? 'Copied' : 'Copy'}
      </Button>
    </div>
  );
}
