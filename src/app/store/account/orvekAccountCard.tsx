import { useState } from 'react';
import { useAccount } from '../../shell/account.ts';
import { FormCard, Tabs } from '../../ui/index.ts';
import { OnlyInBrowser } from '../onlyInBrowser.tsx';
import { ChangeEmailForm } from './changeEmailForm.tsx';
import { DeleteAccountForm } from './deleteAccountForm.tsx';
import { EmailVerification } from './emailVerification.tsx';
import { ChangePasswordForm, SetPasswordForm } from './passwordForms.tsx';

/** The card for the owner's account, which devices are bound to. Staff have their own logins. */
export function OrvekAccountCard() {
  const account = useAccount();
  const email = account?.email ?? '';
  const [tab, setTab] = useState<'email' | 'password' | 'delete'>('email');
  const hasPassword = account?.passwordSet !== false;
  return (
    <FormCard
      name="Orvek Account"
      help={
        <>
          Manage the owner account that signs in to Orvek. <b className="font-semibold wrap-anywhere">{email}</b>
        </>
      }
      className="settings-account-card"
    >
      <OnlyInBrowser what="Account management">
        {account?.emailVerified === false && <EmailVerification email={email} />}
        <Tabs
          label="Orvek Account"
          tabs={[
            { value: 'email', label: 'Change Email' },
            { value: 'password', label: hasPassword ? 'Change Password' : 'Set Password' },
            { value: 'delete', label: 'Delete Account', className: 'text-danger! aria-selected:border-danger!' },
          ]}
          chosen={tab}
          onChange={setTab}
          // Phones have little room for tabs.
          className="phone:[&_[role=tab]]:text-xs phone:[&>[role=tablist]]:gap-3 phone:[&>[role=tablist]]:justify-between"
        >
          <div className="pt-4">
            {tab === 'email' && <ChangeEmailForm email={email} />}
            {tab === 'password' && (hasPassword ? <ChangePasswordForm /> : <SetPasswordForm />)}
            {tab === 'delete' && <DeleteAccountForm email={email} />}
          </div>
        </Tabs>
      </OnlyInBrowser>
    </FormCard>
  );
}
