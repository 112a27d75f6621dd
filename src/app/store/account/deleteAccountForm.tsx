import { useId, useState } from 'react';
import { forgetBound, sendAccountRequest } from '../../shell/account.ts';
import { Button, ConfirmDialog, Field, Input, look, Notice, PasswordInput } from '../../ui/index.ts';

export function DeleteAccountForm({ email }: { email: string }) {
  const emailId = useId();
  const [confirmEmail, setConfirmEmail] = useState('');
  const [currentPassword, setCurrentPassword] = useState('');
  const [asking, setAsking] = useState(false);
  const isMeant = email !== '' && confirmEmail === email && currentPassword !== '';

  async function deleteAccount() {
    await sendAccountRequest('account', { currentPassword, confirmEmail }, 'Failed to delete account.', 'DELETE');
    // Reload the page, because its data belonged to the deleted account.
    forgetBound();
    location.assign('/');
    return false;
  }

  return (
    <div className="space-y-4">
      <Notice tone="Danger">
        <p>
          <b className="font-semibold">Danger zone.</b> Deleting your Orvek account will permanently remove every
          product, order, staff user, supplier, and setting tied to this account. There is no undo.
        </p>
      </Notice>
      <div className="grid grid-cols-2 items-end gap-x-3 gap-y-4 phone:grid-cols-1">
        <div>
          <label htmlFor={emailId} className={look.label}>
            Type your email <b className="font-semibold wrap-anywhere text-ink">{email}</b> to confirm
          </label>
          <Input id={emailId} autoComplete="off" placeholder={email} value={confirmEmail} onChange={setConfirmEmail} />
        </div>
        <Field label="Orvek Account Password">
          <PasswordInput autoComplete="current-password" value={currentPassword} onChange={setCurrentPassword} />
        </Field>
      </div>
      <Button
        kind="danger"
        obstacle={!isMeant && 'Type the email exactly as shown above, and the password.'}
        onClick={() => setAsking(true)}
      >
        Permanently Delete Account
      </Button>
      {asking && (
        <ConfirmDialog
          title={`Delete the account ${email}?`}
          act="Permanently Delete Account"
          doing="Deleting…"
          onConfirm={deleteAccount}
          onClose={() => setAsking(false)}
        >
          This will PERMANENTLY delete your Orvek account and ALL data (products, orders, staff users, settings —
          everything). This cannot be undone. Are you absolutely sure?
        </ConfirmDialog>
      )}
    </div>
  );
}
