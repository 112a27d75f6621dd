/*
 * Adds or edits a customer in a form whose values are kept as text. fieldsOf turns a customer into
 * form values, whatIsWrong checks them, and formOf turns them back into a request. The referrer
 * takes a separate path: a typed code is looked up on the server, and the customer found goes into
 * the draft. Saving does that lookup first if it is still due, then sends the request, refreshes
 * the list and reports the saved customer.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import {
  type Customer,
  type CustomerForm,
  customersWithPhone,
  isDayOfYear,
} from '../../../domain/customers/customers.ts';
import { readNumber } from '../../../domain/numbers.ts';
import { refresh } from '../../shell/queries.ts';
import {
  Button,
  Field,
  FormDialog,
  Input,
  latestOf,
  look,
  MoneyField,
  TextArea,
  unfinishedForms,
  useAct,
  useFormDraft,
} from '../../ui/index.ts';
import { createCustomer, findByReferralCode, updateCustomer, useCustomers } from '../api.ts';
import { KnownPhone } from '../knownPhone.tsx';

/**
 * Lives outside the component, so it outlasts a closed dialog. The customer's id is passed along
 * with it, or undefined for a new customer.
 */
const unfinished = unfinishedForms<ReturnType<typeof fieldsOf>>();

/** The dialog to add or edit a customer. */
export function CustomerFormDialog({
  customer,
  onSaved,
  onClose,
}: {
  /**
   * Without a customer, the dialog creates one.
   */
  customer?: Customer;
  onSaved?: (customer: Customer) => void;
  onClose: () => void;
}) {
  const { data: customers } = useCustomers();
  const draft = useFormDraft(unfinished, customer?.id, fieldsOf(latestOf(customer, customers)));
  // The referrer is an object and the rest are strings; splitting them lets `set` treat the
  // remaining fields alike.
  const { referrer, ...form } = draft.values;
  /** The customers from before the first try to save. Later, the list may include the new customer. */
  const [before, setBefore] = useState<readonly Customer[]>();
  // Saving refreshes the list while the dialog is still open. With the live list, the customer
  // just created would match their own phone number and bring up the notice about a known phone.
  const others = before ?? customers;
  const isNew = !customer;
  // Stays empty when editing, where the customer's own number would match, and until the list is
  // loaded.
  const owners = useMemo(
    () => (isNew && others ? customersWithPhone(others, form.phone) : []),
    [isNew, others, form.phone],
  );
  const [code, setCode] = useState('');
  /**
   * The last typed code. It is cleared when the dialog closes, so that a late answer does not affect the next customer.
   */
  const latestCode = useRef('');
  // With the empty dependency list, the returned function runs on unmount. An answer that arrives
  // later compares its code, say "NENA-2H6P", with '' and leaves the draft alone.
  useEffect(
    () => () => {
      latestCode.current = '';
    },
    [],
  );
  const set = (field: keyof typeof form) => (value: string) => draft.set({ [field]: value });

  // Is called from the field and from `save`. A wrong code ends in an exception, which stops a
  // save before the customer is sent.
  async function findReferrer() {
    const found = await findByReferralCode(code.trim());
    // Compares the code of the customer found and not the typed text. For a new customer the right
    // side is undefined, so the check does not apply.
    if (found.referralCode === customer?.referralCode) throw new Error("That is this customer's own code.");
    // `code` is the text from when the lookup began, and the ref holds the current one. If
    // somebody typed on meanwhile, they differ, and the old answer must not fill the draft.
    if (code === latestCode.current) draft.set({ referrer: found });
    return found;
  }

  async function save(syncId: string) {
    // On a second try, `others` is already the frozen list, so the first snapshot stays. If the
    // list was not loaded, [] is kept, and no phone notice appears later.
    setBefore(others ?? []);
    // Look up the code now if somebody presses Save before leaving the field.
    const found = code.trim() && !referrer ? { referredByCustomerId: (await findReferrer()).id } : {};
    // An update sends the changes, a creation the whole form with the syncId. `found` must come
    // after the form values: draft.values is still from before the lookup and has null as the
    // referrer, which would otherwise win.
    const saved = await (customer
      ? updateCustomer(customer.id, { ...draft.changesOf(formOf), ...found })
      : createCustomer({ ...formOf(draft.values), ...found, syncId }));
    // The list is refreshed before the caller hears of the customer, so that it can already find
    // them there.
    await refresh('customers');
    onSaved?.(saved);
  }

  return (
    <FormDialog
      className="max-w-[44rem]! phone:max-w-none!"
      title={customer ? 'Edit Customer' : 'Add Customer'}
      act="Save"
      size="large"
      stays
      obstacle={whatIsWrong(draft.values)}
      // Enter would be pressed before the notice about the phone number is read.
      byEnter={owners.length === 0}
      draft={draft}
      save={save}
      onClose={onClose}
    >
      <div className="grid grid-cols-2 gap-x-3 gap-y-4 phone:grid-cols-1">
        <Field label="Name" required className="col-span-full">
          <Input value={form.name} onChange={set('name')} />
        </Field>
        <div className="space-y-3">
          <Field label="Phone" required>
            <Input
              type="tel"
              placeholder="+63 xxx xxx xxxx"
              className="money"
              value={form.phone}
              onChange={set('phone')}
            />
          </Field>
          <KnownPhone owners={owners} advice="If it is the same person, press Cancel. If not, press Save." />
        </div>
        <Field label="Email (optional)">
          <Input type="email" value={form.email} onChange={set('email')} />
        </Field>
        <Field label="Credit Limit (optional)">
          <MoneyField placeholder="e.g. 500.00" value={form.creditLimit} onChange={set('creditLimit')} />
        </Field>
        <Field label="Birthday — MM-DD (optional, for loyalty bonus)">
          <Input
            placeholder="e.g. 09-15"
            maxLength={5}
            className="money"
            value={form.birthday}
            onChange={set('birthday')}
          />
        </Field>
        <ReferrerField
          referrer={referrer}
          code={code}
          onType={(typed) => {
            // Both get the same upper-case text, or the comparison in findReferrer would fail. The
            // ref changes at once, the state with the next render. The referrer is dropped because
            // it belonged to the former code.
            latestCode.current = typed.toUpperCase();
            setCode(latestCode.current);
            draft.set({ referrer: null });
          }}
          find={findReferrer}
          ownCode={customer?.referralCode}
        />
        <Field label="Address (optional)" className="col-span-full">
          <Input value={form.address} onChange={set('address')} />
        </Field>
        <Field label="Notes (optional)" className="col-span-full">
          <TextArea rows={2} value={form.notes} onChange={set('notes')} />
        </Field>
      </div>
    </FormDialog>
  );
}

/**
 * Returns the first problem as the text that blocks saving, or undefined if there is none. The
 * email check wants characters without spaces around an @: "ana@shop" passes, "ana@" does not. The
 * credit limit is not checked here.
 */
function whatIsWrong({ name, phone, email, birthday }: ReturnType<typeof fieldsOf>): string | undefined {
  if (!name.trim() || !phone.trim()) return 'Name and phone are required.';
  if (email.trim() && !/^\S+@\S+$/.test(email.trim())) return 'Enter a complete email address, or leave it blank.';
  if (birthday.trim() && !isDayOfYear(birthday.trim())) return 'Birthday must be in MM-DD format (e.g. 09-15).';
}

/**
 * Missing values become '' because the inputs need strings; a credit limit of 0 still becomes "0".
 * For a referrer already on record just the id is known, so a fixed name stands in. Being set, it
 * also keeps the field from starting a lookup.
 */
function fieldsOf(customer?: Customer) {
  const known = customer?.referredByCustomerId;
  const referrer: Referrer | null = known ? { id: known, name: '(existing referrer)' } : null;
  return {
    name: customer?.name ?? '',
    phone: customer?.phone ?? '',
    email: customer?.email ?? '',
    creditLimit: customer?.creditLimit?.toString() ?? '',
    birthday: customer?.birthday ?? '',
    address: customer?.address ?? '',
    notes: customer?.notes ?? '',
    referrer,
  } satisfies Record<TypedField, string> & { referrer: Referrer | null };
}

/**
 * The fields of the request that people type in this dialog. The compiler reports a new one that is missing here.
 */
type TypedField = Exclude<keyof CustomerForm, 'syncId' | 'active' | 'referralCode' | 'referredByCustomerId'>;

/**
 * The way back from fieldsOf: a blank birthday becomes null, and `??` keeps a credit limit of 0,
 * which `||` would turn into null. Without a referrer the id is null, so typing a code and erasing
 * it again removes the former referrer.
 */
const formOf = ({ referrer, ...form }: ReturnType<typeof fieldsOf>) => ({
  ...form,
  birthday: form.birthday.trim() || null,
  creditLimit: readNumber(form.creditLimit) ?? null,
  referredByCustomerId: referrer?.id ?? null,
});

type Referrer = Pick<Customer, 'id' | 'name'>;

/** The field for the code of the referring customer. The code is looked up at the latest when the field is left. */
function ReferrerField({
  referrer,
  code,
  onType,
  find,
  ownCode,
}: {
  referrer: Referrer | null;
  code: string;
  /**
   * The caller must clear the referrer here, since a referrer that is still set blocks the lookup
   * on blur and on Enter.
   */
  onType: (code: string) => void;
  /**
   * Must reject if the code is no good, because the message shown comes from that error; the
   * result is ignored.
   */
  find: () => Promise<unknown>;
  ownCode: string | null | undefined;
}) {
  // Separate from the saving of the form, so a failed lookup shows its message beside this field.
  const { isBusy, error, act, forgetError } = useAct('Look up');
  const lookUp = () => act(find);

  return (
    <div className="col-span-full">
      <div className="flex items-end gap-2">
        <Field label="Referred by (optional referral code)" className="flex-1">
          <Input
            placeholder="e.g. NENA-2H6P"
            className="font-mono"
            value={code}
            onChange={(code) => {
              // Leaving the field starts no lookup while an error stands. Without this line, a
              // corrected code would not be looked up on blur.
              forgetError();
              onType(code);
            }}
            onBlur={() => code.trim() && !referrer && !isBusy && !error && lookUp()}
            onKeyDown={(event) => {
              // After the referrer is found, Enter saves the form.
              if (event.key !== 'Enter' || !code.trim() || referrer) return;
              // Keeps Enter from submitting the form while the code still has to be looked up.
              event.preventDefault();
              void lookUp();
            }}
          />
        </Field>
        <Button obstacle={!code.trim() && 'Enter the referral code first.'} busy={isBusy && '…'} onClick={lookUp}>
          Look up
        </Button>
      </div>
      <div className="mt-1.5 flex flex-wrap justify-between gap-x-4 gap-y-1 text-sm">
        <span role="status" className={error ? look.error : look.confirmed}>
          {error || (referrer && `✓ Referred by ${referrer.name}`)}
        </span>
        {ownCode && (
          <span className="text-ink-2">
            This customer's own code: <b className="font-mono font-medium text-ink">{ownCode}</b>
          </span>
        )}
      </div>
    </div>
  );
}
