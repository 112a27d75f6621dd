import { type ReactNode, useState } from 'react';
import { sendAccountRequest } from '../../shell/account.ts';
import { refresh } from '../../shell/queries.ts';
import { cx, Field, InlineForm, look, PasswordInput, toast } from '../../ui/index.ts';

/** Sets the first password of an account that has none. */
export function SetPasswordForm() {
  return (
    <NewPasswordForm
      act="Set Password"
      repeatLabel="Confirm Password"
      differ="Passwords do not match."
      short="Password must be at least 6 characters."
      save={async (newPassword) => {
        await sendAccountRequest('account/set-password', { newPassword }, 'Failed to set password.');
        await refresh('orvekMe');
        // Use a toast, because this form has been replaced by the one for changing the password.
        toast('Password set. You can now sign in with email + password.');
      }}
    >
      <p className="col-span-full text-sm text-ink-2">
        You signed up with Google, so your account doesn't have a password yet. Set one below to enable email + password
        sign-in.
      </p>
    </NewPasswordForm>
  );
}

export function ChangePasswordForm() {
  const [currentPassword, setCurrentPassword] = useState('');
  return (
    <NewPasswordForm
      act="Update Password"
      done="Password updated."
      repeatLabel="Confirm New Password"
      differ="New passwords do not match."
      short="New password must be at least 6 characters."
      save={async (newPassword) => {
        await sendAccountRequest(
          'account/password',
          { currentPassword, newPassword },
          'Failed to change password.',
          'PUT',
        );
        setCurrentPassword('');
      }}
    >
      <Field label="Current Password" className="col-span-full">
        <PasswordInput required autoComplete="current-password" value={currentPassword} onChange={setCurrentPassword} />
      </Field>
    </NewPasswordForm>
  );
}

/** A form for a new password, which is typed twice. `children` are shown above it. */
function NewPasswordForm({
  act,
  done,
  repeatLabel,
  differ,
  short,
  save,
  children,
}: {
  act: string;
  done?: string;
  repeatLabel: string;
  /** The messages if the two passwords differ, and if they are too short. */
  differ: string;
  short: string;
  save: (password: string) => Promise<void>;
  children: ReactNode;
}) {
  const [password, setPassword] = useState('');
  const [repeated, setRepeated] = useState('');

  async function send() {
    if (password !== repeated) throw new Error(differ);
    if (password.length < 6) throw new Error(short);
    await save(password);
    setPassword('');
    setRepeated('');
  }

  return (
    <InlineForm act={act} kind="soft" done={done} save={send}>
      <div className="grid grid-cols-2 gap-x-3 gap-y-4 phone:grid-cols-1">
        {children}
        <Field label="New Password">
          <PasswordInput
            required
            autoComplete="new-password"
            placeholder="At least 6 characters"
            value={password}
            onChange={setPassword}
          />
        </Field>
        <Field label={repeatLabel}>
          <PasswordInput required autoComplete="new-password" value={repeated} onChange={setRepeated} />
        </Field>
        <p className={cx('col-span-full', look.hint)}>
          Every other till then asks for the new password once. Phones stay signed in. If you lost a phone, remove it
          under Settings → Devices.
        </p>
      </div>
    </InlineForm>
  );
}
