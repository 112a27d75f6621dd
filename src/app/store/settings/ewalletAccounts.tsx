/*
 * Edits the list of e-wallet accounts in a draft of its own, apart from the other settings. The
 * list is turned into a record by id, so that an edit or a removal touches one key and can be laid
 * over a newer list. Rows report partial changes, the card merges them into the account and puts
 * it into the draft, and saving reads the current settings again before it writes the merged list.
 * A removed account stays in the draft as an undefined entry until then, because a key that is
 * merely absent couldn't be told from an untouched account.
 */
import { Trash2 } from 'lucide-react';
import { pictures } from '../../../domain/pictures.ts';
import { randomId } from '../../../domain/randomId.ts';
import type { EwalletAccount, PosSettings } from '../../../domain/store/settings.ts';
import {
  Button,
  Checkbox,
  CloseButton,
  cx,
  type Draft,
  ErrorLine,
  FileButton,
  FormCard,
  Input,
  Switch,
  useIsMobileApp,
  usePicture,
  useSave,
} from '../../ui/index.ts';
import { getSettings, saveSettings } from '../api.ts';

/**
 * The e-wallet accounts by id; a removed one is undefined. A save changes only the edited accounts, so that those that
 * other devices have added are kept.
 */
type Accounts = Record<string, EwalletAccount | undefined>;

/**
 * Makes the record that the draft works on, and is used again at saving to bring the freshly read
 * settings into the same shape. The ids must be unique: of two accounts with the same id, the
 * later one would replace the earlier.
 */
export const accountsById = ({ ewalletAccounts }: PosSettings): Accounts =>
  Object.fromEntries(ewalletAccounts.map((account) => [account.id, account]));

/**
 * The way back from record to list. It drops the undefined entries, which is the point where a
 * removal takes effect, both on the screen and in the saved list.
 */
const listOf = (accounts: Accounts) => Object.values(accounts).filter((account) => account !== undefined);

/**
 * The card for e-wallet accounts. It has its own Save button, so that a register can be opened with a new account at
 * once.
 */
export function EwalletAccounts({ form }: { form: Draft<Accounts> }) {
  const accounts = listOf(form.values);
  // `button` carries the state of the save, including a text that replaces "Save E-Wallet
  // Accounts" when it has one.
  const { error, button } = useSave({ form, save });

  // Gets just the changes, so the name check covers edited and new accounts and skips removed
  // ones. It runs before anything is read or written, so a refused save leaves the stored list as
  // it was.
  async function save(changes: Accounts) {
    // Refuse an empty name, because an account without a name is treated as removed.
    if (listOf(changes).some(({ label }) => !label.trim())) throw new Error('Give each account a name, or remove it.');
    // Settings are saved as a whole list, so the changes are laid over the newest one first. If
    // the store holds A, B and C, where C was added on another device, and this draft edits A and
    // removes B, the saved list is the edited A and C. Saving `form.values` directly would lose C.
    await saveSettings({ ewalletAccounts: listOf(form.over(accountsById(await getSettings()))) });
  }

  function add() {
    // The number is just a starting name: with two accounts listed, the new one is called
    // "E-Wallet 3". Removed accounts don't count, so a number can come up again. That does no harm
    // to the draft, which tells accounts apart by id.
    const account = newAccount(accounts.length + 1);
    // Adds the account to the draft alone. It reaches the store with the next save, and removing
    // it before that takes it off the screen again.
    form.set({ [account.id]: account });
  }

  return (
    <FormCard
      name="E-Wallet Accounts"
      className="grid-cols-1!"
      help="Your GCash / Maya / Shopee accounts. A register can hold several at once — pick them when opening (or add more mid-shift from Pay In/Out), and choose which account each e-wallet sale, load or remittance moves through. The dashboard tracks each account separately, and an account can only be open on one register at a time. Leave empty if you don't use e-wallet."
    >
      <ul className="space-y-2 phone:space-y-3">
        {accounts.map((account) => (
          <EwalletAccountRow
            key={account.id}
            account={account}
            onChange={(changes) => form.set({ [account.id]: { ...account, ...changes } })}
            onRemove={() => form.set({ [account.id]: undefined })}
          />
        ))}
      </ul>
      <div className="mt-3 flex flex-wrap gap-2 phone:*:flex-1">
        <Button onClick={add}>+ Add e-wallet account</Button>
        <Button kind="soft" {...button}>
          {button.children ?? 'Save E-Wallet Accounts'}
        </Button>
      </div>
      {error && <ErrorLine className="mt-2">{error}</ErrorLine>}
    </FormCard>
  );
}

/** A new account. Registers and sales refer to its id, which never changes. */
const newAccount = (number: number): EwalletAccount => ({
  id: randomId(),
  label: `E-Wallet ${number}`,
  provider: '',
  last4: '',
  phoneNumber: '',
  active: true,
  qrCodeBase64: '',
});

/**
 * Draws one account and keeps no copy of its fields, so what is typed goes up through `onChange`
 * and comes back as `account`. The last four digits are cleaned on the way: "12-3456" loses its
 * dash and is cut to "1234".
 */
function EwalletAccountRow({
  account,
  onChange,
  onRemove,
}: {
  account: EwalletAccount;
  /**
   * Takes just the changed fields. The card spreads them over the whole account, so fields that a
   * layout doesn't show keep their values.
   */
  onChange: (changes: Partial<EwalletAccount>) => void;
  onRemove: () => void;
}) {
  // The phone layout leaves out the provider and the last four digits, and dims an account that
  // isn't active.
  const isPhone = useIsMobileApp();
  const { label, phoneNumber, provider, last4, active, qrCodeBase64: qrCode } = account;
  const { chooser, error, removePicture } = usePicture({
    label: `QR code of ${label}`,
    rule: pictures.qrCode,
    // The account stores "no picture" as an empty string, so a missing picture is converted. The
    // preview, the button text and the remove button all test for that empty string.
    onChange: (picture) => onChange({ qrCodeBase64: picture ?? '' }),
  });
  return (
    <li>
      <div
        className={cx(
          'flex flex-wrap items-center gap-2 phone:rounded-md phone:border phone:border-line phone:p-3',
          isPhone && !active && 'opacity-60',
        )}
      >
        <Input
          aria-label="Name"
          placeholder={isPhone ? 'Name (e.g. GCash Main)' : 'Label (e.g. E-Wallet 1)'}
          maxLength={60}
          className="min-w-0 flex-1 max-three:basis-full phone:basis-full"
          value={label}
          onChange={(label) => onChange({ label })}
        />
        <Input
          aria-label="Account number"
          placeholder={isPhone ? 'Account number (09XXXXXXXXX)' : 'Account # (09XXXXXXXXX)'}
          inputMode="tel"
          maxLength={20}
          className="money w-44! phone:w-full!"
          value={phoneNumber}
          onChange={(phoneNumber) => onChange({ phoneNumber })}
        />
        {!isPhone && (
          <>
            <Input
              aria-label="Provider"
              placeholder="Provider (GCash)"
              maxLength={40}
              className="w-32!"
              value={provider}
              onChange={(provider) => onChange({ provider })}
            />
            <Input
              aria-label="Last 4"
              placeholder="Last 4"
              inputMode="numeric"
              className="money w-18!"
              value={last4}
              onChange={(last4) => onChange({ last4: last4.replace(/\D/g, '').slice(0, 4) })}
            />
          </>
        )}
        <span
          title={qrCode ? 'QR code set' : 'No QR code'}
          className="flex size-10 shrink-0 items-center justify-center overflow-hidden rounded-sm border border-line text-center text-xs leading-3 text-ink-3 phone:size-12"
        >
          {qrCode ? <img src={qrCode} alt="QR preview" className="size-full object-contain" /> : 'No QR'}
        </span>
        <span className="flex gap-1 wide:w-38">
          <FileButton size="small" title="Upload QR code" {...chooser}>
            {qrCode ? 'Change QR' : 'Upload QR'}
          </FileButton>
          {qrCode && (
            <Button
              kind="quiet"
              size="small"
              title="Remove QR code"
              aria-label="Remove QR code"
              onClick={removePicture}
            >
              {isPhone ? '✕' : '✕ QR'}
            </Button>
          )}
        </span>
        {isPhone ? (
          <span className="ml-auto flex items-center gap-1">
            <Switch
              checked={active}
              label="Active"
              title={active ? 'Deactivate' : 'Activate'}
              onChange={(active) => onChange({ active })}
            />
            <Button kind="quiet" size="icon" title="Remove account" aria-label={`Remove ${label}`} onClick={onRemove}>
              <Trash2 className="size-4.5" aria-hidden="true" />
            </Button>
          </span>
        ) : (
          <>
            <Checkbox checked={active} onChange={(active) => onChange({ active })} className="text-sm">
              Active
            </Checkbox>
            <CloseButton label="Remove this account" onClick={onRemove} />
          </>
        )}
      </div>
      {error && <ErrorLine className="mt-1">{error}</ErrorLine>}
    </li>
  );
}
