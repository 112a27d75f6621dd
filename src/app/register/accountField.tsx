import { type EwalletAccount, ewalletAccountLabel } from '../../domain/store/settings.ts';
import { Field, Select } from '../ui/index.ts';

/** Which account of the shift pays, where it holds several; `payingAccount` says which one is chosen. */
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
        value={payingAccount(accounts, chosen) ?? ''}
        onChange={onChange}
      />
    </Field>
  );
}

export const payingAccount = (accounts: readonly EwalletAccount[], chosen: string): string | undefined =>
  (accounts.find(({ id }) => id === chosen) ?? accounts[0])?.id;
