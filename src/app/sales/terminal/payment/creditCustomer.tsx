import { useEffect, useRef, useState } from 'react';
import { balanceText, type Customer, customersWithPhone, debtAfter } from '../../../../domain/customers/customers.ts';
import { todayLocalDate } from '../../../../domain/dates.ts';
import { formatMoney } from '../../../../domain/money.ts';
import { createCustomer, useCustomers } from '../../../customers/api.ts';
import { KnownPhone } from '../../../customers/knownPhone.tsx';
import { LEDGERS_PENDING, useLedgersPending } from '../../../register/firstSync.ts';
import { refresh } from '../../../shell/queries.ts';
import {
  Button,
  type Choice,
  cx,
  ErrorLine,
  Field,
  Input,
  isConfirming,
  Loading,
  MobileDatePicker,
  Notice,
  NotLoaded,
  Picker,
  useAct,
} from '../../../ui/index.ts';
import { changePayment, useTerminal } from '../terminal.ts';

/** The customer who buys on credit, and what they will owe after this sale. */
export function CreditCustomer({
  amount,
  autoFocus,
  onType,
  dialogTakesEnter,
}: {
  amount: number;
  autoFocus?: boolean;
  onType?: (text: string) => void;
  /** Set this if the typed text isn't a customer. Enter then confirms the dialog instead of choosing a customer. */
  dialogTakesEnter?: boolean;
}) {
  const { data: customers, error, refetch } = useCustomers();
  const { creditDueDate = '' } = useTerminal((terminal) => terminal.payment);
  const chosen = useDebtor(customers);
  /** The customer whom the current search has discarded. */
  const discarded = useRef<Customer>(undefined);
  /** Whether the search was changed by keys, and not by the page, which puts the old text back after a scan. */
  const isTyped = useRef(false);
  function choose(customer?: Customer) {
    discarded.current = undefined;
    onType?.('');
    changePayment({ creditCustomerId: customer?.id });
  }
  const field = useRef<HTMLDivElement>(null);
  if (useLedgersPending()) return <Notice tone="Amber">{LEDGERS_PENDING}</Notice>;
  if (!customers) {
    return error ? (
      <NotLoaded line title="Couldn't load the customers." error={error} again={refetch} />
    ) : (
      <Loading rows={3} />
    );
  }
  return (
    <div className="space-y-4">
      <div
        ref={field}
        onInput={({ isTrusted }) => {
          isTyped.current = isTrusted;
        }}
      >
        <Field label="Customer (search by name or phone)">
          <Picker
            label="Customer (search by name or phone)"
            placeholder="Type to search…"
            none="No customers yet. Type a name to add the first one."
            autoFocus={autoFocus}
            dialogTakesEscape={autoFocus}
            dialogTakesEnter={dialogTakesEnter}
            showsPicked
            items={customers}
            choice={customerWithDebt}
            chosen={chosen}
            onPick={choose}
            // A new search discards the chosen customer. If it is the scan of a known product, the page puts the old
            // text back, and the customer is chosen again.
            onSearch={(text) => {
              if (chosen) {
                choose();
                if (text) discarded.current = chosen;
              } else if (discarded.current && (!text || text === discarded.current.name)) {
                // Somebody who deletes what they have typed wants nobody.
                choose(isTyped.current && !text ? undefined : discarded.current);
              }
              onType?.(text);
            }}
            addNew={(name, take) => <NewCustomer key={name} name={name} customers={customers} onAdded={take} />}
          />
        </Field>
      </div>
      {chosen && (
        <>
          <Debt
            customer={chosen}
            amount={amount}
            onChange={() => {
              choose();
              const input = field.current?.querySelector('input');
              input?.focus();
              // The click opens the list of customers.
              input?.click();
            }}
          />
          <Field label="Expected Payment Date (optional reminder)">
            <MobileDatePicker
              min={todayLocalDate()}
              value={creditDueDate}
              onChange={(creditDueDate) => changePayment({ creditDueDate })}
            />
          </Field>
        </>
      )}
    </div>
  );
}

/**
 * The customer who will owe the sale. If the answer to a try was lost, this is the customer's record from before that
 * try, because the new balance may already include the sale.
 */
export function useDebtor(customers: readonly Customer[] = []): Customer | undefined {
  const id = useTerminal(({ payment }) => payment.creditCustomerId);
  const before = useTerminal(({ agreedCredit }) => agreedCredit?.debtor);
  return before?.id === id ? before : customers.find((customer) => customer.id === id);
}

function customerWithDebt({ id, name, phone, balance }: Customer): Choice {
  return {
    key: id,
    name,
    note: phone,
    figure: balance === 0 ? '—' : balanceText(balance),
    figureTone: balance > 0 ? 'text-danger' : undefined,
  };
}

function Debt({ customer, amount, onChange }: { customer: Customer; amount: number; onChange: () => void }) {
  const { name, phone, balance, creditLimit } = customer;
  const { debt, isOverLimit } = debtAfter(customer, amount);
  const warning = isOverLimit ? 'font-medium text-danger' : 'text-ink-2';
  const card = useRef<HTMLDivElement>(null);
  // Scroll to the card, because it is out of sight in a split payment.
  useEffect(() => {
    card.current?.scrollIntoView({ block: 'nearest' });
  }, []);
  return (
    <div ref={card} className="rounded-md border border-line-strong px-4 py-3">
      <div className="flex items-start justify-between gap-3">
        <div className="min-w-0">
          <div className="text-base font-semibold wrap-anywhere">{name}</div>
          <div className="money text-sm text-ink-2">{phone}</div>
        </div>
        <Button kind="link" className="shrink-0 whitespace-nowrap" onClick={onChange}>
          Change customer
        </Button>
      </div>
      <div role="status" className="mt-2.5 flex items-end justify-between gap-3 border-t border-line pt-2.5">
        <div className="text-sm text-ink-2">
          {balance < 0 ? 'The shop owes:' : 'Current balance:'}{' '}
          <div className="money text-base font-semibold text-ink">{formatMoney(Math.abs(balance))}</div>
        </div>
        <div className={cx('text-right text-sm', warning)}>
          <span>{debt < 0 ? '→ After this sale it owes:' : '→ After this sale:'}</span>{' '}
          <div className="money text-xl font-semibold">{formatMoney(Math.abs(debt))}</div>
        </div>
      </div>
      {creditLimit !== null && (
        <div className={cx('money mt-1 flex justify-between text-sm', warning)}>
          Credit limit: {formatMoney(creditLimit)} {isOverLimit && <span>⚠ over limit</span>}
        </div>
      )}
    </div>
  );
}

/** Adds a customer with only a name and phone number. */
function NewCustomer({
  name,
  customers,
  onAdded,
}: {
  name: string;
  customers: readonly Customer[];
  onAdded: (customer: Customer) => void;
}) {
  const [phone, setPhone] = useState('');
  const { isBusy, error, act, forgetError } = useAct();
  const obstacle = !phone.trim() && 'Name and phone are required.';
  // While the customer is being added, the list may already contain them.
  const owners = isBusy ? [] : customersWithPhone(customers, phone);
  const add = () =>
    act(async (syncId) => {
      const customer = await createCustomer({ syncId, name, phone: phone.trim() });
      await refresh('customers');
      onAdded(customer);
    }, 'Failed to add customer.');

  return (
    <div className="mt-1.5 space-y-3 rounded-md border border-line bg-surface-2 px-4 py-3">
      <p>No customer named "{name}" — add them now?</p>
      <Field label="Phone">
        <Input
          type="tel"
          className="money"
          placeholder="09xxxxxxxxx"
          value={phone}
          onChange={(phone) => {
            setPhone(phone);
            forgetError();
          }}
          onKeyDown={(event) => {
            if (!isConfirming(event.nativeEvent)) return;
            // This Enter must not confirm the payment dialog around the field.
            event.preventDefault();
            // Enter adds nobody whose number is known, because it would be pressed before the notice is read. The button
            // does, because families share phones.
            if (!obstacle && owners.length === 0) void add();
          }}
        />
      </Field>
      <KnownPhone
        owners={owners}
        advice="If it is the same person, search for that name above. If not, press the button below."
      />
      {error && <ErrorLine>{error}</ErrorLine>}
      <Button className="w-full" obstacle={obstacle} busy={isBusy && 'Adding…'} onClick={add}>
        {`+ Add "${name}" as new customer`}
      </Button>
    </div>
  );
}
