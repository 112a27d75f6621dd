import { useState } from 'react';
import { sendAccountRequest } from '../../shell/account.ts';
import { refresh } from '../../shell/queries.ts';
import { Field, InlineForm, Input, PasswordInput } from '../../ui/index.ts';

export function ChangeEmailForm({ email }: { email: string }) {
  const [newEmail, setNewEmail] = useState('');
  const [currentPassword, setCurrentPassword] = useState('');

  async function save() {
    await sendAccountRequest('account/email', { newEmail, currentPassword }, 'Failed to change email.', 'PUT');
    await refresh('orvekMe');
    setNewEmail('');
    setCurrentPassword('');
  }

  return (
    <InlineForm act="Update Email" kind="soft" done="Email updated." save={save}>
      <div className="grid grid-cols-2 gap-x-3 gap-y-4 phone:grid-cols-1">
        <Field label="Current Email" className="col-span-full">
          <Input readOnly value={email} />
        </Field>
        <Field label="New Email">
          <Input
            type="email"
            required
            autoComplete="off"
            placeholder="owner@example.com"
            value={newEmail}
            onChange={setNewEmail}
          />
        </Field>
        <Field label="Current Orvek Password">
          <PasswordInput
            required
            autoComplete="current-password"
            value={currentPassword}
            onChange={setCurrentPassword}
          />
        </Field>
      </div>
    </InlineForm>
  );
}
