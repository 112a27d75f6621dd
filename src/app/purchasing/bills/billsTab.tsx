/*
 * Lists the recurring bills it is given, one row per bill, with buttons to generate an expense
 * from a bill, edit it or deactivate it. The tab keeps the id of the bill being generated and
 * hands it, with its setter, to the rows, so that one row's request can block the others. A row
 * sends its own requests and then refreshes the queries they affect; it doesn't change the `bills`
 * prop itself. Generating only needs an active bill that is due, while adding, editing and
 * deactivating also need the `runTheStore` permission.
 */
import { useState } from 'react';
import { formatDay } from '../../../domain/dates.ts';
import { formatMoney } from '../../../domain/money.ts';
import type { RecurringBill } from '../../../domain/purchasing/recurringBills.ts';
import { useAuth } from '../../shell/auth.ts';
import { refresh } from '../../shell/queries.ts';
import { useBranches } from '../../store/api.ts';
import { Badge, Button, ConfirmDialog, cx, Empty, ErrorLine, look, useAct } from '../../ui/index.ts';
import { deactivateRecurringBill, generateRecurringBill } from '../api.ts';
import { useOpenDialog } from '../dialogs.ts';
import { RecurringBillDialog } from './recurringBillDialog.tsx';

/** Monthly bills, and which of them are due. */
export function BillsTab({ bills }: { bills: readonly RecurringBill[] }) {
  const { may } = useAuth();
  const open = useOpenDialog();
  const { data: branches = [] } = useBranches();
  // Until the branches have loaded this map is empty, so a bill of branch 3 reads "Branch #3" for
  // that time. The same text stands in for a branch that isn't in the list. Only a `null` branch
  // id means all branches.
  const names = new Map(branches.map(({ id, name }) => [id, name]));
  // Blocks the other Generate buttons, so that the expenses are created in the order of the clicks.
  const [generatingId, setGeneratingId] = useState<number>();
  return (
    <div className="space-y-3">
      <div className="flex items-start justify-between gap-4 phone:flex-col">
        <p className="max-w-3xl text-sm text-ink-2">
          Set up templates for rent, utilities, and other monthly bills. When one's due, generate it to create the same
          payable expense a manual one creates — it shows up as Accounts Payable and, once paid, in Books.
        </p>
        {may('runTheStore') && (
          <Button
            kind="soft"
            className="phone:w-full"
            onClick={() => open((close) => <RecurringBillDialog onClose={close} />)}
          >
            + Add Recurring Bill
          </Button>
        )}
      </div>
      {bills.length === 0 ? (
        <Empty icon="🔁" title="No recurring bills yet">
          Add one for rent, electricity, water, or any other bill that comes due every month.
        </Empty>
      ) : (
        <ul className={cx(look.card, 'divide-y divide-line')}>
          {bills.map((bill) => (
            <RecurringBillRow
              // The due months are part of the key, so that an old error disappears with them.
              key={`${bill.id} ${bill.duePeriodsCount}`}
              bill={bill}
              branch={
                bill.branchId === null ? 'All branches' : (names.get(bill.branchId) ?? `Branch #${bill.branchId}`)
              }
              generatingId={generatingId}
              onGenerating={setGeneratingId}
            />
          ))}
        </ul>
      )}
    </div>
  );
}

/**
 * Keeps its own error through `useAct`, so a failed generation is reported under the bill it
 * belongs to. The id of the running generation comes from the tab instead, because the other rows
 * have to see it too.
 */
function RecurringBillRow({
  bill,
  branch,
  generatingId,
  onGenerating,
}: {
  bill: RecurringBill;
  branch: string;
  /**
   * `undefined` while nothing is being generated. Otherwise it is the id of this bill or of
   * another one: this row's button then shows as busy, and the other due rows get an obstacle.
   */
  generatingId: number | undefined;
  onGenerating: (id: number | undefined) => void;
}) {
  const { may } = useAuth();
  const open = useOpenDialog();
  const { error, act } = useAct();
  const { id, name, category, active, duePeriodsCount, nextDueDate, notes } = bill;
  // A deactivated bill with 2 due periods doesn't count as due: it gets no red dot, no "2 periods
  // due" badge and no Generate button.
  const isDue = active && duePeriodsCount > 0;

  // Claims the shared id first, then creates the expense and refreshes inside `act`, and clears
  // the id last. The refresh can lower `duePeriodsCount`, which changes the row's key and replaces
  // this row while the function is still running. Clearing still works then, because the setter
  // belongs to the tab and not to the row.
  async function generate() {
    onGenerating(id);
    await act(async () => {
      await generateRecurringBill(id);
      // Runs after the expense exists, so that the new due count and the new expense are both
      // read. It is awaited before the id is cleared, which keeps the other Generate buttons
      // blocked until then.
      await refresh('recurringBills', 'purchaseOrders');
    });
    onGenerating(undefined);
  }

  // Has the shape that `open` expects: it gets `close` from the opener and returns the dialog.
  // Nothing is sent until the user confirms.
  const askToDeactivate = (close: () => void) => (
    <ConfirmDialog
      title={`Deactivate "${name}"?`}
      act="Deactivate"
      onConfirm={async () => {
        await deactivateRecurringBill(id);
        // Only the bills are read again, because deactivating leaves the orders already created
        // from this bill as they are.
        await refresh('recurringBills');
      }}
      onClose={close}
    >
      It won't be offered for generation again, but this doesn't affect any PO already created from it.
    </ConfirmDialog>
  );

  // Deactivated bills stay in the list, faded and without buttons. The dot is red if the bill is
  // due, green if it is active but not due, and grey if it is deactivated. It is hidden from
  // screen readers, which get the due and deactivated states from the badges.
  return (
    <li className={cx('flex flex-wrap items-center gap-x-4 gap-y-2 px-4 py-3 phone:px-3', !active && 'opacity-55')}>
      <span
        aria-hidden="true"
        className={cx('size-2.5 rounded-full', isDue ? 'bg-danger' : active ? 'bg-good' : 'bg-ink-3')}
      />
      <div className="min-w-0 flex-1">
        <div className="flex flex-wrap items-center gap-x-2">
          <span className="font-semibold">{name}</span>
          <span className="text-ink-2">{category}</span>
          {!active && <Badge className="uppercase">Deactivated</Badge>}
          {isDue && (
            <Badge tone="Danger" className="uppercase">
              {duePeriodsCount > 1 ? `${duePeriodsCount} periods due` : 'Due'}
            </Badge>
          )}
        </div>
        <div className="text-sm text-ink-2">
          Day {bill.dayOfMonth} of each month · {branch}
          {nextDueDate && ` · next due ${formatDay(nextDueDate)}`}
        </div>
        {notes && <div className="text-sm text-ink-3 italic">"{notes}"</div>}
      </div>
      <span className="money text-base font-semibold">{formatMoney(bill.amount)}</span>
      {/* The buttons take the same width in every row, so that the amounts line up. */}
      <span
        className={cx(
          'flex justify-end gap-1 phone:w-full phone:empty:hidden phone:*:flex-1',
          may('runTheStore') ? 'wide:w-62' : 'wide:w-22',
        )}
      >
        {active && (
          <>
            {isDue && (
              <Button
                kind="soft"
                size="small"
                busy={generatingId === id && 'Generating…'}
                obstacle={generatingId !== undefined && 'Another bill is being generated.'}
                onClick={generate}
              >
                Generate
              </Button>
            )}
            {may('runTheStore') && (
              <>
                <Button
                  size="small"
                  onClick={() => open((close) => <RecurringBillDialog bill={bill} onClose={close} />)}
                >
                  Edit
                </Button>
                <Button size="small" onClick={() => open(askToDeactivate)}>
                  Deactivate
                </Button>
              </>
            )}
          </>
        )}
      </span>
      {error && <ErrorLine className="w-full">{error}</ErrorLine>}
    </li>
  );
}
