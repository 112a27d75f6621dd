/*
 * Shows the customer list with its search, the details of the chosen customer, and the dialogs for
 * adding one customer or deleting all. One query supplies everything: the search narrows what the
 * list shows, while the total and the deletion work on all customers. The chosen customer decides
 * the layout on the phone, where a selection hides the header and the list, and Back clears it to
 * bring them back. Saving a new customer selects that customer at once.
 */
import { ArrowLeft, UserRound } from 'lucide-react';
import { useMemo, useRef, useState } from 'react';
import { type Customer, totalReceivables } from '../../../domain/customers/customers.ts';
import { formatMoney } from '../../../domain/money.ts';
import { findLoosely, plain } from '../../../domain/search.ts';
import { LEDGERS_PENDING, useLedgersPending } from '../../register/firstSync.ts';
import { ViewOnlyBanner } from '../../register/viewOnlyBanner.tsx';
import { useAuth } from '../../shell/auth.ts';
import { Page } from '../../shell/page.tsx';
import { refresh } from '../../shell/queries.ts';
import { SectionTour } from '../../shell/tours/sectionTour.tsx';
import type { TourStep } from '../../shell/tours/tour.tsx';
import {
  Button,
  ConfirmDialog,
  cx,
  Empty,
  Loaded,
  latestOf,
  look,
  Notice,
  SearchField,
  useGlobalSearch,
  useIsMobileApp,
} from '../../ui/index.ts';
import { deleteAllCustomers, useCustomers } from '../api.ts';
import { CustomerDetail } from './customerDetail.tsx';
import { CustomerFormDialog } from './customerFormDialog.tsx';
import { CustomerList } from './customerList.tsx';

/**
 * The customers page: the list, and beside it the details of one customer. On the phone only one of them is visible.
 */
export default function CustomersPage() {
  const { may } = useAuth();
  const isPhone = useIsMobileApp();
  const customers = useCustomers();
  const [text, setText] = useState('');
  // This is the customer as picked from the list or returned by the form, so it can become
  // outdated. The page reads selected below instead, which also takes the loaded list into
  // account.
  const [chosen, choose] = useState<Customer>();
  // A single value for both dialogs means that at most one of them is open.
  const [dialog, setDialog] = useState<'add' | 'delete all'>();
  // The same ref goes to the search field and to useGlobalSearch, so the hook can reach the input.
  const search = useRef<HTMLInputElement>(null);
  useGlobalSearch(search);

  // Undefined until the customers have loaded, which differs from an empty list: the total then
  // shows a dash, and Delete All stays hidden in both cases.
  const all = customers.data;
  const shown = useMemo(() => findCustomers(all ?? [], text), [all, text]);
  // Looked up with the whole list rather than the search results, so details stay open when a
  // search hides their row.
  const selected = latestOf(chosen, all);
  // The details of a deleted customer stay on screen with a notice above them. Until a list has
  // loaded, nobody counts as gone, because a missing list says nothing about deletions.
  const isGone = !!selected && !!all && !all.some(({ id }) => id === selected.id);

  return (
    <Page className={cx('wide:flex wide:h-full wide:min-h-128 wide:flex-col', selected && 'phone:pt-0')}>
      <ViewOnlyBanner />
      {useLedgersPending() && <Notice tone="Amber">{LEDGERS_PENDING}</Notice>}
      <header className={cx(look.pageHead, 'phone:gap-y-1', selected && 'phone:hidden')}>
        <h1 className={cx(look.pageTitle, 'phone:mr-auto')}>Customers</h1>
        <span className="mr-auto text-ink-2 phone:order-1 phone:mr-0 phone:w-full">
          {isPhone ? 'Total receivables ' : 'Total Receivables: '}
          <Total customers={all} />
        </span>
        {may('runTheStore') && !isPhone && !!all?.length && (
          <Button kind="dangerQuiet" onClick={() => setDialog('delete all')}>
            Delete All
          </Button>
        )}
        <Button
          kind={isPhone || !selected ? 'main' : 'plain'}
          className="new-customer-btn"
          onClick={() => setDialog('add')}
        >
          {isPhone ? '+ New' : '+ New Customer'}
        </Button>
      </header>
      <div className="flex min-h-0 flex-1 gap-3">
        <section
          data-card
          className={cx(
            look.card,
            'customer-list flex w-96 shrink-0 flex-col overflow-hidden phone:-mx-3 phone:w-[calc(100%+1.5rem)] phone:overflow-visible phone:rounded-none phone:border-0 phone:bg-transparent',
            selected && 'phone:hidden',
          )}
        >
          <div className="border-b border-line p-3 phone:pt-0">
            <SearchField
              ref={search}
              aria-label="Search customers"
              placeholder="Search by name or phone…"
              value={text}
              onChange={setText}
            />
            {isPhone && !!all?.length && (
              <div role="status" className="money mt-2 text-xs text-ink-2">
                {shown.length} {shown.length === 1 ? 'customer' : 'customers'}
              </div>
            )}
          </div>
          <Loaded query={customers} failed="Couldn't load the customers">
            {(all) => (
              <CustomerList
                customers={shown}
                searchedFor={text}
                selectedId={selected?.id}
                onSelect={choose}
                empty={all.length > 0 ? 'No matches.' : NOBODY[isPhone ? 'phone' : 'desktop']}
              />
            )}
          </Loaded>
        </section>
        <section
          className={cx(
            look.card,
            'customer-detail min-w-0 flex-1 overflow-y-auto phone:-mx-3 phone:overflow-visible phone:rounded-none phone:border-0',
            !selected && 'phone:hidden',
          )}
        >
          {selected ? (
            <>
              <div className="sticky top-0 z-10 flex items-center gap-2 border-b border-line bg-surface p-1 wide:hidden">
                <Button kind="quiet" className="px-3!" onClick={() => choose(undefined)}>
                  <ArrowLeft className="size-5" aria-hidden="true" /> Back
                </Button>
                <span className="font-medium text-ink-2">Customer</span>
              </div>
              {isGone && (
                <Notice tone="Amber" role="status" className="m-4 mb-0 phone:m-3 phone:mb-0">
                  This customer has been deleted.
                </Notice>
              )}
              <CustomerDetail key={selected.id} customer={selected} onDeleted={() => choose(undefined)} />
            </>
          ) : (
            <Empty
              icon={UserRound}
              className="h-full border-0!"
              title="Select a customer from the list to see their details and credit history."
            />
          )}
        </section>
      </div>
      {!isPhone && (
        <SectionTour
          sectionKey="customers"
          title="Customers"
          intro="Manage your customer directory, track who owes you money (utang/credit), and see loyalty points at a glance."
          steps={CUSTOMERS_TOUR_STEPS}
        />
      )}
      {dialog === 'add' && <CustomerFormDialog onSaved={choose} onClose={() => setDialog(undefined)} />}
      {dialog === 'delete all' && (
        <ConfirmDialog
          title={`Delete ALL ${all?.length} ${all?.length === 1 ? 'customer' : 'customers'}?`}
          act="Delete All"
          doing="Deleting…"
          onConfirm={async () => {
            // If the deletion fails, the error leaves this function here, and both the selection
            // and the list stay as they were.
            await deleteAllCustomers();
            // Cleared before the refresh. Otherwise the empty list would arrive while a customer
            // is still selected, and the page would announce that this customer has been deleted.
            choose(undefined);
            await refresh('customers');
          }}
          onClose={() => setDialog(undefined)}
        >
          <p>
            This permanently removes every customer record AND their full credit history (both charges and payments).
            Outstanding balances will be lost.
          </p>
          <p className="mt-2">This cannot be undone.</p>
        </ConfirmDialog>
      )}
    </Page>
  );
}

/**
 * The targets are class names set on elements of the page above, where they must be kept even if
 * no style uses them. The tour isn't rendered on the phone, where the list and the details are
 * never visible together.
 */
const CUSTOMERS_TOUR_STEPS: readonly TourStep[] = [
  {
    target: '.new-customer-btn',
    title: 'Add a customer',
    body: 'Create a new customer profile — name, phone, credit limit, and more.',
  },
  {
    target: '.customer-list',
    title: 'Search & select',
    body: 'Search by name or phone, then tap a customer to see their balance and history.',
  },
  {
    target: '.customer-detail',
    title: 'Balance & history',
    body: "A selected customer's outstanding balance, loyalty points, and full payment/credit history show up here.",
  },
];

/**
 * Shown when there are no customers at all; a search that finds nobody says "No matches." instead.
 * The phone text quotes the label of the header's button, so change both together.
 */
const NOBODY = {
  desktop: 'No customers yet. Add one to get started.',
  phone: 'No customers yet. Tap + New to add one.',
};

/**
 * Tells "not loaded" from "nothing owed": undefined gives a dash, while an empty list is still
 * passed to totalReceivables and its result is shown as money. A total of zero isn't red.
 */
function Total({ customers }: { customers: Customer[] | undefined }) {
  const total = customers && totalReceivables(customers);
  return (
    <b className={cx('money text-base font-semibold', total ? 'text-danger' : 'text-ink')}>
      {total === undefined ? '—' : formatMoney(total)}
    </b>
  );
}

/**
 * Searches in two stages: first for the typed text as a part of the name or phone, then loosely if
 * that finds nobody. A single exact match is therefore enough to keep loose matches out of the
 * list.
 */
function findCustomers(customers: Customer[], text: string): Customer[] {
  // The typed text and the customers' texts both go through plain, because they are comparable
  // only in the same form.
  const wanted = plain(text.trim());
  // A blank search, even one of spaces only, returns the list itself in its own order.
  if (!wanted) return customers;
  // The line break keeps the end of the name and the start of the phone number from running
  // together. For "Unit 5" and "0917", the text handed to plain doesn't contain "50".
  const textOf = ({ name, phone }: Customer) => plain(`${name}\n${phone}`);
  const found = customers.filter((customer) => textOf(customer).includes(wanted));
  return found.length > 0 ? found : findLoosely(customers, wanted, textOf);
}
