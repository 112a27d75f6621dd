import { useState } from 'react';
import { Button } from '../../ui/index.ts';
import { sendAccountRequest } from '../account.ts';
import { AccountFields, noCredentials, requireCredentials } from './accountFields.tsx';
import { SendForm, SignInCard } from './parts.tsx';
import { type PosLogin, posLoginIn } from './posLoginCard.tsx';

/** Gives the Main Admin a new password for the till, for an owner who has lost it. */
export default function NewAdminLogin({
  onBack,
  onRenewed,
}: {
  onBack: () => void;
  onRenewed: (login?: PosLogin) => Promise<void>;
}) {
  const [credentials, setCredentials] = useState(noCredentials);

  async function renew() {
    requireCredentials(credentials);
    await onRenewed(
      posLoginIn(await sendAccountRequest('new-admin-login', credentials, 'Could not create a new login.')),
    );
  }

  return (
    <SignInCard title="Get a new admin login">
      <p className="mb-4 text-ink-2">
        Enter the email and password of your Orvek Account. The Main Admin then gets a new password for the till, and
        the old one stops working.
      </p>
      <SendForm act="Get New Login" doing="Creating…" send={renew}>
        <AccountFields credentials={credentials} onChange={setCredentials} />
      </SendForm>
      <Button kind="link" className="mt-4" onClick={onBack}>
        Back to Staff Login
      </Button>
    </SignInCard>
  );
}
