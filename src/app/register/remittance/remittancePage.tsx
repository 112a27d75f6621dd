/*
 * Lists the user's own remittances with filters and totals, and opens the dialogs to view, record,
 * edit and delete them. The page holds the filter, the picked e-wallet account and the transaction
 * each dialog is about, while the table, the detail view and the form report back through
 * callbacks. The state of the register and the accounts of the shift decide whether a new
 * remittance can be started. Editing and deleting are offered only to those who may run the store.
 * After a deletion the list is fetched again before the detail view closes.
 */
import { ChevronDown, ChevronUp } from 'lucide-react';
import { useState } from 'react';
import { formatMoney } from '../../../domain/money.ts';
import { sum } from '../../../domain/numbers.ts';
import {
  hasMoved,
  REMITTANCE_PLATFORMS,
  type RemittanceTransaction,
  remittanceTotal,
} from '../../../domain/register/remittance.ts';
import { printRemittanceReceipt } from '../../print/remittanceReceipt.ts';
import { useAuth } from '../../shell/auth.ts';
import { Page } from '../../shell/page.tsx';
import { refresh } from '../../shell/queries.ts';
import { SectionTour } from '../../shell/tours/sectionTour.tsx';
import { useSettings } from '../../store/api.ts';
import {
  Button,
  ConfirmDialog,
  cx,
  DateRange,
  type Figure,
  Figures,
  Loaded,
  latestOf,
  localStoreSet,
  look,
  PageHead,
  Select,
  useTodayOrPicked,
} from '../../ui/index.ts';
import { deleteRemittance, useRemittances } from '../api.ts';
import { ewalletObstacle, shiftEwallet } from '../ewalletAccounts.ts';
import { useRegisterGate } from '../gate.ts';
import { ViewOnlyBanner } from '../viewOnlyBanner.tsx';
import { EarlierShift } from './parts.tsx';
import { RemittanceDetail } from './remittanceDetail.tsx';
import { RemittanceFormDialog } from './remittanceForm.tsx';
import { RemittanceTable } from './remittanceTable.tsx';
import { REMITTANCE_TOUR_STEPS } from './tour.ts';

/** The remittance page, where customers pay cash in or get cash out. People see only their own remittances here. */
export default function RemittancePage() {
  const { may } = useAuth();
  const { data: settings } = useSettings();
  const { lockedBy, ...gate } = useRegisterGate();
  const [days, setDays] = useTodayOrPicked();
  // An empty string means no restriction. The days are kept apart from these two, in the hook
  // above, and both are joined to one filter for the query and the fields.
  const [kind, setKind] = useState<Pick<Filter, 'direction' | 'platform'>>({ direction: '', platform: '' });
  const filter = { ...kind, ...days };
  // Asks for the user's own remittances whatever the role, so the figures above the table cover
  // only those, too.
  const list = useRemittances({ ...filter, ownOnly: true });
  // Kept here and not in the dialog, so that the choice is still there when the next remittance is
  // recorded.
  const [accountId, setAccountId] = useState<string>();
  // Undefined means closed, an empty object a new remittance, and one with edited a correction.
  // The dialog also waits for the settings, because the service fee is worked out from them.
  const [form, setForm] = useState<{ edited?: RemittanceTransaction }>();
  const [shown, setShown] = useState<RemittanceTransaction>();
  // Can be set while the detail view is open; the confirmation then lies over it.
  const [deleting, setDeleting] = useState<RemittanceTransaction>();
  const { accounts, state } = shiftEwallet(gate.ownFund, settings);
  // The text matters only if the shift has no accounts; with at least one account it is ignored
  // below.
  const noAccount = ewalletObstacle(
    // Without a named account there is none to choose, even if a balance was entered at the opening.
    state === 'open' ? 'none' : state,
    'No e-wallet account open for this shift. Open one from Pay In/Out first.',
  );
  // The register comes first: if it can't transact, its reason is shown, or 'Open the register
  // first.' if it gives none. Only then does a lack of accounts count. The result is false if
  // nothing stands in the way, which is why the dialog gets it with || undefined.
  const obstacle = gate.canTransact
    ? accounts.length === 0 && noAccount
    : `${gate.blockReason ?? 'Open the register first'}.`;
  // The settings may still be loading, so the name and tax number of the store can be undefined
  // here.
  const print = (transaction: RemittanceTransaction) =>
    printRemittanceReceipt(transaction, settings?.storeName, settings?.storeTin);
  // Closes the detail view together with opening the form, so the two dialogs are never open for
  // the same transaction.
  const edit = (edited: RemittanceTransaction) => {
    setShown(undefined);
    setForm({ edited });
  };
  const mayCorrect = may('runTheStore');
  // Spreading false adds nothing, so without the permission both callbacks are absent and the
  // table leaves out their buttons.
  const acts = { onView: setShown, onPrint: print, ...(mayCorrect && { onEdit: edit, onDelete: setDeleting }) };

  return (
    <Page>
      <ViewOnlyBanner />
      <Filters
        filter={filter}
        onChange={({ from, to, ...kind }) => {
          // Splits the filter into the two states it was joined from.
          setDays({ from, to });
          setKind(kind);
        }}
      >
        <Button kind="main" className="remit-new-btn phone:px-3!" obstacle={obstacle} onClick={() => setForm({})}>
          + New Transaction
        </Button>
      </Filters>
      <Figures page className="remit-kpi" loading={list.isLoading} figures={figuresOf(list.data)} />
      <div data-card className={cx(look.card, 'remit-table-wrap overflow-clip')}>
        <Loaded query={list} failed="Couldn't load your transactions">
          {(transactions) => <RemittanceTable transactions={transactions} {...acts} />}
        </Loaded>
      </div>
      <SectionTour
        sectionKey="remittance"
        title="Remittance"
        intro="Record customer cash-in/cash-out transactions through GCash, Maya, and other e-wallet platforms, and reprint receipts."
        steps={REMITTANCE_TOUR_STEPS}
      />
      {shown && (
        <RemittanceDetail
          transaction={shown}
          settings={settings}
          onPrint={() => print(shown)}
          onEdit={mayCorrect ? () => edit(shown) : undefined}
          onDelete={mayCorrect ? () => setDeleting(shown) : undefined}
          onClose={() => setShown(undefined)}
        />
      )}
      {deleting && (
        <ConfirmDialog
          over
          title={`Delete ${deleting.txnNumber}?`}
          act="Delete"
          doing="Deleting…"
          onConfirm={async () => {
            // The steps run in this order so that the list is up to date before the detail view
            // closes. If the deletion fails, the error skips the other two steps and the detail
            // view stays open.
            await deleteRemittance(deleting.id);
            await refresh('/api/remittance');
            setShown(undefined);
          }}
          onClose={() => setDeleting(undefined)}
        >
          {hasMoved(deleting) && <EarlierShift remittance={deleting} />}
        </ConfirmDialog>
      )}
      {form && settings && (
        <RemittanceFormDialog
          edited={latestOf(form.edited, list.data)}
          settings={settings}
          accounts={accounts}
          accountId={accountId}
          onAccount={setAccountId}
          obstacle={obstacle || undefined}
          onClose={() => setForm(undefined)}
        />
      )}
    </Page>
  );
}

/**
 * All the filter fields in one object. An empty string in a field means that it doesn't restrict
 * the list.
 */
interface Filter {
  direction: RemittanceTransaction['direction'] | '';
  platform: string;
  from: string;
  to: string;
}

/**
 * What the Clear button hands over. It names every field, so the page resets the days along with
 * the direction and the platform.
 */
const noFilter: Filter = { direction: '', platform: '', from: '', to: '' };

/**
 * The page head with its button, and the row of filters below it. It keeps no filter values
 * itself: each field passes on the whole filter with its own part replaced. The hidden state
 * affects only the phone, where the row would take up much of the screen; wider layouts show it
 * regardless.
 */
function Filters({
  filter,
  onChange,
  children,
}: {
  filter: Filter;
  onChange: (filter: Filter) => void;
  children: React.ReactNode;
}) {
  // The function itself is passed, not its result, so the storage is read only for the first
  // render.
  const [visible, setVisible] = useState(areFiltersKept);
  const { direction, platform, from, to } = filter;
  const named = 'flex items-center gap-2 text-sm font-medium text-ink-2';
  const label = visible ? 'Hide filters' : 'Show filters';
  // The capital letter is needed for JSX to treat the variable as a component.
  const Sign = visible ? ChevronUp : ChevronDown;
  return (
    <>
      <PageHead
        title="Remittance"
        mark={
          <Button
            kind="quiet"
            size="icon"
            className="-m-2 wide:hidden"
            title={label}
            aria-label={label}
            onClick={() => {
              // Both lines see the value from this render, so the state and the stored choice get
              // the same new value.
              setVisible(!visible);
              localStoreSet(FILTERS_VISIBLE, !visible);
            }}
          >
            <Sign className="size-4.5" />
          </Button>
        }
        note="Your own transactions"
        className="phone:gap-x-1!"
      >
        {children}
      </PageHead>
      <div
        className={cx(
          'remit-filters flex flex-wrap items-center gap-x-4 gap-y-2 phone:gap-2',
          !visible && 'phone:hidden',
        )}
      >
        <div className={named}>
          <span aria-hidden="true" className="phone:hidden">
            Direction
          </span>
          <Select
            aria-label="Direction"
            className="w-28"
            options={[
              { value: '', label: 'All' },
              { value: 'send', label: 'Send' },
              { value: 'receive', label: 'Receive' },
            ]}
            value={direction}
            onChange={(direction) => onChange({ ...filter, direction })}
          />
        </div>
        <div className={cx(named, 'phone:flex-1')}>
          <span aria-hidden="true" className="phone:hidden">
            Platform
          </span>
          <Select
            aria-label="Platform"
            className="w-42 phone:w-full"
            options={[{ value: '', label: 'All Platforms' }, ...REMITTANCE_PLATFORMS]}
            value={platform}
            onChange={(platform) => onChange({ ...filter, platform })}
          />
        </div>
        <DateRange
          named
          days={{ from, to }}
          className="phone:order-1"
          onChange={(days) => onChange({ ...filter, ...days })}
        />
        {(direction || platform || from || to) && (
          <Button kind="quiet" className="-ml-2 phone:ml-0 phone:px-2!" onClick={() => onChange(noFilter)}>
            Clear
          </Button>
        )}
      </div>
    </>
  );
}

/**
 * The storage key, shared by the button that writes it and the function that reads it. Under
 * another name, a stored choice would no longer be found and the filters would show again.
 */
const FILTERS_VISIBLE = 'remit-filters-visible';

function areFiltersKept(): boolean {
  try {
    // Only the stored text 'false' hides the filters. If nothing has been stored, getItem gives
    // null and they are shown.
    return localStorage.getItem(FILTERS_VISIBLE) !== 'false';
  } catch {
    // Reading can throw if the browser blocks the storage. The page then still opens, with the
    // filters shown.
    return true;
  }
}

/**
 * Works out the figures from the loaded list, so they follow the filter. Until there is a list
 * they show a dash, while an empty list gives a count of 0.
 */
function figuresOf(transactions?: RemittanceTransaction[]): Figure[] {
  // Adds up one direction. With two sent totals of 510 and 1015 and a received one of 300,
  // total(false) covers 1525 and total(true) 300.
  const total = (isReceived: boolean) =>
    transactions
      ? formatMoney(
          sum(
            transactions.filter(({ direction }) => (direction === 'receive') === isReceived),
            remittanceTotal,
          ),
        )
      : '—';
  // The third place is left undefined only to reach the fourth, which holds the colour.
  return [
    ['Transactions', transactions ? String(transactions.length) : '—'],
    ['↑ Total Sent', total(false), undefined, 'text-info'],
    ['↓ Total Received', total(true), undefined, 'text-good'],
  ];
}
