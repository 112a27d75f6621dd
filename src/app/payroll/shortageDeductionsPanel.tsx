/*
 * Lists the pending shortage deductions and lets somebody who may run payroll approve, split,
 * delay or decline each one. Approve and Delay are sent at once through `act`, while Split and
 * Decline first open a dialog that collects the missing detail. Both ways end in `decide`, which
 * sends the request and then refreshes the lists, so a decided row goes away through fresh data
 * and not through local state. Each row also shows whether its pay day was already paid and what
 * was corrected in the register since its close.
 */
import { useState } from 'react';
import { formatMoney } from '../../domain/money.ts';
import { MAX_PERIOD_ADJUSTMENT_NOTE } from '../../domain/payroll/payPeriodAdjustments.ts';
import { MAX_INSTALLMENTS, type ShortageDeduction } from '../../domain/payroll/shortageDeductions.ts';
import { useAuth } from '../shell/auth.ts';
import { refresh } from '../shell/queries.ts';
import {
  actionsColumn,
  Badge,
  Button,
  Card,
  type Column,
  Empty,
  ErrorLine,
  Field,
  FormDialog,
  Loaded,
  NumericInput,
  Table,
  TextArea,
  useAct,
} from '../ui/index.ts';
import { decideShortageDeduction, isDayPaid, usePayroll, usePendingShortageDeductions } from './api.ts';
import { DeductionFacts } from './shortageFacts.tsx';

/** The panel where an admin decides on deducting shortages from pay. */
export function ShortageDeductionsPanel() {
  const { may } = useAuth();
  // The permission is checked outside the card because hooks can't be called conditionally.
  // Without the permission the card isn't mounted, so its query for the deductions doesn't start.
  return may('runPayroll') && <DeductionsCard />;
}

/**
 * Derived from the API function, so a new or changed kind of decision there is checked by the
 * compiler here, too.
 */
type Decision = Parameters<typeof decideShortageDeduction>[1];

/** Sends a decision, and refreshes the lists in any case, because somebody else may have decided first. */
const decide = (deduction: ShortageDeduction, decision: Decision) =>
  decideShortageDeduction(deduction.id, decision).finally(() =>
    refresh('all-pending-shortage-deductions', 'shortage-deductions-active', 'attendance', 'pay-period-adjustments'),
  );

/**
 * Holds the table and the one dialog that can be open over it. The rows stay as they are until the
 * refresh in `decide` brings new ones.
 */
function DeductionsCard() {
  const deductions = usePendingShortageDeductions();
  // One `act` serves the whole table: while an approval or a delay runs, `isBusy` disables the
  // buttons of all rows, not just of the row that was pressed. The dialogs save through
  // `FormDialog` instead.
  const { isBusy, error, act } = useAct();
  // Keeps the row together with the component that asks about it, so a single state can open
  // either dialog but not both. `DeclineDialog` fits the type because it takes the same props.
  // Undefined means that no dialog is open.
  const [asking, setAsking] = useState<{ about: ShortageDeduction; dialog: typeof SplitDialog }>();
  const columns: Column<ShortageDeduction>[] = [
    { name: 'Cashier', width: 'minmax(9rem, 1.2fr)', names: true, cell: ({ userName }) => userName },
    { name: 'Amount', width: '8rem', number: true, phone: 'amount', cell: ({ amount }) => formatMoney(amount) },
    {
      name: 'Proposed By',
      width: 'minmax(8rem, 1fr)',
      phone: 'named',
      className: 'wide:pl-4',
      // `||` instead of `??`, so an empty name shows the dash as well.
      cell: ({ proposedByName }) => proposedByName || '—',
    },
    {
      name: 'Status',
      width: 'minmax(10rem, 3fr)',
      phone: 'below',
      cell: (deduction) => (
        <>
          <Status {...deduction} />
          <DeductionFacts deduction={deduction} />
        </>
      ),
    },
    {
      name: 'Effective Date',
      width: '7rem',
      phone: 'named',
      className: 'money',
      cell: ({ effectiveDate }) => effectiveDate,
    },
    actionsColumn({
      width: '18rem',
      phone: 'line',
      // Delay also sends the effective date that this row shows, so the request says from which
      // date the user wanted to move on.
      cell: (deduction) => (
        <>
          <Button
            kind="soft"
            size="small"
            disabled={isBusy}
            onClick={() => act(() => decide(deduction, { decision: 'approve' }))}
          >
            Approve
          </Button>
          <Button
            kind="quiet"
            size="small"
            disabled={isBusy}
            title="Approve, but spread this deduction across several payroll periods instead of one"
            onClick={() => setAsking({ about: deduction, dialog: SplitDialog })}
          >
            Split…
          </Button>
          <Button
            kind="quiet"
            size="small"
            disabled={isBusy}
            onClick={() => act(() => decide(deduction, { decision: 'delay', delayedFrom: deduction.effectiveDate }))}
          >
            Delay
          </Button>
          <Button
            kind="quiet"
            size="small"
            disabled={isBusy}
            onClick={() => setAsking({ about: deduction, dialog: DeclineDialog })}
          >
            Decline
          </Button>
        </>
      ),
    }),
  ];
  // The count is 0 until the query has data. `asking.dialog` works as a tag because JSX takes a
  // dotted name for a component, even in lower case.
  return (
    <Card title={`Cash Shortage Deductions · ${deductions.data?.length ?? 0} pending`}>
      {error && <ErrorLine className="px-4 pb-3 phone:px-3">{error}</ErrorLine>}
      <Loaded query={deductions} failed="Couldn't load the payroll deductions">
        {(deductions) => (
          <Table
            label="Cash Shortage Deductions"
            rows={deductions}
            rowKey={({ id }) => id}
            columns={columns}
            wraps
            phoneHeight={120}
            empty={<Empty title="No pending shortage-deduction proposals." />}
          />
        )}
      </Loaded>
      {asking && <asking.dialog deduction={asking.about} onClose={() => setAsking(undefined)} />}
    </Card>
  );
}

/**
 * Until the payroll has loaded, the row shows its plain status, and the badge replaces it
 * afterwards if the person's pay for that day was given.
 */
function Status({ userId, status, effectiveDate }: ShortageDeduction) {
  // Read the payroll of all staff, so that rows with the same day share one request.
  const { data: payroll } = usePayroll({ asOf: effectiveDate });
  // A deduction from a pay that was already paid would have no effect.
  if (payroll && isDayPaid(payroll, userId, effectiveDate))
    return <Badge tone="Amber">Already paid: press Delay</Badge>;
  return status === 'delayed' ? `Delayed to ${effectiveDate}` : 'Pending';
}

interface DialogProps {
  deduction: ShortageDeduction;
  onClose: () => void;
}

/**
 * One installment would be the same as a plain approval, so a split starts at two. It is the first
 * value, the lower limit and the value for an empty field.
 */
const FEWEST = 2;

/**
 * Only the number of installments is sent, not the amounts. The hint is an estimate by plain
 * division: 1000.00 in 3 installments shows about 333.33 per period, and 3 × 333.33 leaves the
 * cent that the hint's last sentence speaks of.
 */
function SplitDialog({ deduction, onClose }: DialogProps) {
  const [installments, setInstallments] = useState(FEWEST);
  const amount = formatMoney(deduction.amount);
  return (
    <FormDialog
      title="Split Into Installments"
      note={`${deduction.userName} — ${amount}`}
      act={`Approve — Split into ${installments}`}
      doing="Approving…"
      save={() => decide(deduction, { decision: 'approve', installments })}
      onClose={onClose}
    >
      <DeductionFacts deduction={deduction} />
      <Field
        label="Number of payroll periods"
        hint={`≈ ${formatMoney(Number(deduction.amount) / installments)} per period, starting the period beginning ${deduction.effectiveDate}. The last installment absorbs any rounding remainder so the total still adds up to ${amount}.`}
      >
        <NumericInput
          allowDecimal={false}
          empty={FEWEST}
          least={FEWEST}
          most={MAX_INSTALLMENTS}
          value={installments}
          onChange={setInstallments}
        />
      </Field>
    </FormDialog>
  );
}

/**
 * The reason is optional, so an empty text is sent as it is. The length limit is the one for notes
 * of pay adjustments.
 */
function DeclineDialog({ deduction, onClose }: DialogProps) {
  const [notes, setNotes] = useState('');
  return (
    <FormDialog
      title="Decline this deduction?"
      note={`${deduction.userName} — ${formatMoney(deduction.amount)}`}
      act="Decline"
      doing="Declining…"
      kind="danger"
      save={() => decide(deduction, { decision: 'decline', decisionNotes: notes })}
      onClose={onClose}
    >
      <Field label="Decline reason (optional):">
        <TextArea rows={2} maxLength={MAX_PERIOD_ADJUSTMENT_NOTE} value={notes} onChange={setNotes} />
      </Field>
    </FormDialog>
  );
}
