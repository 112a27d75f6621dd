import { type EwalletAccount, ewalletAccountLabel } from '../../domain/store/settings.ts';
import { Field, Select } from '../ui/index.ts';
import { chosenAccount } from './ewalletAccounts.ts';

/** The choice of the e-wallet account. Hidden if the shift has only one. */
export function AccountField({
  accounts,
  chosen,
  onChange,
}: {
  accounts: readonly EwalletAccount[];
  chosen: string;
  onChange: (id: string) => void;
}) {
  if (accounts.length < 2) return null;
  return (
    <Field label="Account">
      <Select
        options={accounts.map((account) => ({ value: account.id, label: ewalletAccountLabel(account) }))}
        value={chosenAccount(accounts, chosen)?.id ?? ''}
        onChange={onChange}
      />
    </Field>
  );
}
