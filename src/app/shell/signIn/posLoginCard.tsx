import { Button, CopyButton, Notice } from '../../ui/index.ts';
import { SignInCard, SignInPage } from './parts.tsx';

export interface PosLogin {
  username: string;
  password: string;
}

/** Reads the staff login from an answer about the account, if it has one. */
export function posLoginIn({ posAdminUsername, posAdminPassword }: Record<string, unknown>): PosLogin | undefined {
  return typeof posAdminUsername === 'string' && typeof posAdminPassword === 'string'
    ? { username: posAdminUsername, password: posAdminPassword }
    : undefined;
}

/** Shows a new staff login. It can be shown only once, because the password is not stored in clear text. */
export function PosLoginCard({
  login,
  isFirst,
  onContinue,
}: {
  login: PosLogin;
  /**
   * Whether this is the first login of a new business. Otherwise it replaces an old one that somebody may have written
   * down.
   */
  isFirst: boolean;
  onContinue: () => void;
}) {
  return (
    <SignInPage>
      <SignInCard title="Your POS login">
        {!isFirst && (
          <Notice tone="Amber" className="mb-4">
            This is a new password. The one shown before no longer works.
          </Notice>
        )}
        <p className="text-ink-2">
          Use this to sign in on this terminal (and any other terminal at this store) — it's different from your Orvek
          Account email/password above. The default is shown below; change it anytime from Settings → Users.
        </p>
        <div className="my-5 divide-y divide-line rounded-md border border-line font-mono">
          <CopyField label="Username" value={login.username} />
          <CopyField label="Password" value={login.password} />
        </div>
        <p className="mb-5 font-medium">This password is shown only once. Write it down now.</p>
        <Button kind="main" size="large" className="w-full" onClick={onContinue}>
          Got it — Continue
        </Button>
      </SignInCard>
    </SignInPage>
  );
}

function CopyField({ label, value }: { label: string; value: string }) {
  return (
    <div className="flex items-center justify-between gap-3 py-2 pr-2 pl-3">
      <span className="wrap-anywhere">
        {label}: <b className="font-semibold select-all">{value}</b>
      </span>
      <CopyButton text={value} what={label.toLowerCase()} />
    </div>
  );
}
