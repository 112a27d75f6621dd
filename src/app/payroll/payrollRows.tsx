/*
 * Draws a person's pay in two forms, as cells of the payroll table and as a card for the phone.
 * Both forms take the same props and share the helpers for the tick, the deductions, the papers
 * and the amount beside the salary, so a change to a helper shows in both. No state is kept here:
 * clicks go to the handlers in the props, and where an optional handler is absent, plain text or
 * nothing takes the place of the control. Most amounts come ready from the item, and only a few
 * sums and shares are worked out here.
 */
import type { ReactNode } from 'react';
import { daysUntil, formatDay } from '../../domain/dates.ts';
import { formatMoney } from '../../domain/money.ts';
import { countOf, sum } from '../../domain/numbers.ts';
import { isRestDue, type ListedPayrollItem } from '../../domain/payroll/payroll.ts';
import {
  paidAmountText,
  payDueText,
  payPeriodShortLabel,
  payRateText,
  payScheduleColumnLabel,
  unpaidText,
} from '../../domain/payroll/payrollTexts.ts';
import { shortDayLabel } from '../../domain/period.ts';
import { PAY_TYPE_LABELS } from '../../domain/store/staff.ts';
import { Avatar, Badge, Button, Checkbox, type Column, cx, EmojiText } from '../ui/index.ts';

interface RowProps {
  /** The branch of a person. Absent if there is only one branch. */
  branchOf?: (item: ListedPayrollItem) => string;
  /** Marks a pay as paid or not paid. Absent for people who may only read. */
  onMarkPaid?: (item: ListedPayrollItem) => void;
  /** Opens the period with an unpaid amount. Absent for people who may only read. */
  onShowUnpaid?: (item: ListedPayrollItem) => void;
  /** The pay whose mark is being changed right now. */
  marking?: ListedPayrollItem;
  /**
   * The two paper handlers are required, unlike the handlers above, so people who may only read
   * can open papers too.
   */
  onPayslip: (item: ListedPayrollItem) => void;
  onTimeRecord: (item: ListedPayrollItem) => void;
}

/**
 * Late and undertime are shown as one amount: 50 for late and 30 for undertime give 80. Deductions
 * for absences and unpaid leave are not in it, because they are shown separately.
 */
const deductedFor = ({ lateDeductionAmount, undertimeDeductionAmount }: ListedPayrollItem) =>
  lateDeductionAmount + undertimeDeductionAmount;

/** The share of these days in the deduction, which is one amount for absences and unpaid leave together. */
const deductedForDays = (
  days: number,
  { absentDeductionAmount, absentInPeriod, unpaidLeaveCount }: ListedPayrollItem,
) => (absentDeductionAmount * days) / (absentInPeriod + unpaidLeaveCount || 1);

/** The state of the checkbox. It changes at once, before the server answers. */
function tickOf(item: ListedPayrollItem, marking?: ListedPayrollItem): boolean | 'some' {
  // This comes before the look at `marking`, so a pay with a rest due keeps its half-set tick even
  // while a change is running.
  if (isRestDue(item)) return 'some';
  // The items are compared by identity, so `marking` must be the very object from the list, not a
  // copy. For that one row the opposite of the stored mark is shown, and all others show their
  // own.
  return marking === item ? !item.paid : item.paid;
}

/**
 * Shared by the tooltip in the table and the label on the phone, so both name the same action.
 */
const MARK_REST = 'Mark the rest as paid';

const small = 'block text-xs leading-4 text-ink-3';

/**
 * The columns of the payroll. Most values of the `spare` columns are also on the payslip, so a narrow table may hide
 * them.
 */
export function payrollColumns(
  { branchOf, ...row }: RowProps,
  items: readonly ListedPayrollItem[],
  byFinger: boolean,
): Column<ListedPayrollItem>[] {
  // An array with one column or none can be spread into the list below, so a shop with a single
  // branch gets no Branch column at all.
  const branch: Column<ListedPayrollItem>[] = branchOf
    ? [{ name: 'Branch', width: 'minmax(5rem, 1fr)', spare: true, className: 'text-ink-2', cell: branchOf }]
    : [];
  // The label of the total stands in the Staff column and the sum in the Salary column. The sum
  // covers all `items` passed in, which is why this function needs the list and not only the props
  // of a row.
  return [
    {
      name: 'Staff',
      width: 'minmax(9.5rem, 1.7fr)',
      names: true,
      total: 'Total payable this period:',
      // The warning about clock-outs sits under the name because this column isn't `spare`, so it
      // stays visible when a narrow table hides other columns.
      cell: (item) => (
        <span className="flex min-w-0 items-center gap-2">
          <Avatar name={item.userName} />
          <span className="min-w-0">
            <span
              className="line-clamp-2 leading-4.5 font-medium whitespace-normal wrap-anywhere"
              title={item.userName}
            >
              {item.userName}
            </span>
            <ForgottenClockOuts item={item} />
          </span>
        </span>
      ),
    },
    ...branch,
    {
      name: 'Pay Type',
      width: '4.5rem',
      spare: true,
      className: 'text-ink-2',
      cell: ({ payType }) => PAY_TYPE_LABELS[payType],
    },
    {
      name: 'Schedule',
      width: 'minmax(5rem, 1fr)',
      spare: true,
      cell: ({ paySchedule }) => (
        <span className="block text-xs leading-4 text-ink-2">{payScheduleColumnLabel(paySchedule)}</span>
      ),
    },
    {
      name: 'Period',
      width: '5.25rem',
      spare: true,
      // The period is shown for each row because people with different pay schedules can be in the
      // same list.
      cell: (item) => <span className="block text-xs leading-4 text-ink-2">{payPeriodShortLabel(item)}</span>,
    },
    { name: 'Worked', width: '5rem', number: true, spare: true, cell: (item) => <Worked item={item} /> },
    {
      name: 'Rate',
      width: '7rem',
      number: true,
      spare: true,
      className: 'text-ink-2',
      cell: (item) => <>{payRateText(item)}</>,
    },
    {
      name: 'Late / UT',
      head: (
        <span title="Late (clock-in) and undertime (early clock-out) minutes in period × multiplier (set in Settings → Late & OT Policy). Half-days shown as ½ chips.">
          Late / UT
        </span>
      ),
      width: '8rem',
      className: 'wide:pl-2',
      cell: (item) => <Missed item={item} />,
    },
    {
      name: 'Absent',
      head: (
        <span title="Scheduled days with no clock-in. Days not on any schedule are days off and don't count as absent. If the shop was closed, or somebody swapped their day off, save that date for the person under Schedules → Schedule Overrides and leave the times blank.">
          Absent
        </span>
      ),
      width: '5rem',
      // The amount is only the part that belongs to absences. If 900 was deducted for 2 absent
      // days and 1 day of unpaid leave, this cell shows 900 × 2 / 3 = 600. Days without a
      // deduction show just their count.
      cell: (item) =>
        item.absentInPeriod === 0 ? (
          <span className="text-ink-3">—</span>
        ) : (
          <span className="money font-medium text-danger">
            {countOf(item.absentInPeriod, 'day')}
            {item.absentDeductionAmount > 0 && (
              <span className="block text-xs leading-4">
                −{formatMoney(deductedForDays(item.absentInPeriod, item))}
              </span>
            )}
          </span>
        ),
    },
    {
      name: 'Salary',
      head: <span title="Gross salary minus late + absent deductions = Net Salary.">Salary</span>,
      width: '7.5rem',
      number: true,
      phone: 'amount',
      total: formatMoney(sum(items, ({ salary }) => salary)),
      // The gross salary is passed as a child and is only a suggestion: `BesideSalary` leaves it
      // out if there is an unpaid, paid or owed amount to show. It is offered only if late or
      // undertime minutes cost something.
      cell: (item) => (
        <>
          <b className="text-base font-semibold">{formatMoney(item.salary)}</b>
          <BesideSalary item={item} onShowUnpaid={row.onShowUnpaid}>
            {deductedFor(item) > 0 && item.grossSalary > 0 && (
              <span className={small}>gross {formatMoney(item.grossSalary)}</span>
            )}
          </BesideSalary>
        </>
      ),
    },
    { name: 'Next Pay', width: '4.5rem', className: 'wide:pl-2', cell: (item) => <NextPay item={item} /> },
    {
      name: 'Papers',
      head: <span className="sr-only">Papers</span>,
      width: byFinger ? '10.5rem' : '5.5rem',
      // On a touch screen the two buttons stand side by side at full height, which needs the wider
      // column. Otherwise they are stacked and made lower. The width above and this class depend
      // on the same flag and must change together.
      cell: (item) => (
        <span className={cx('flex *:px-2! *:text-xs!', !byFinger && 'flex-col items-start *:h-6!')}>
          <PaperButtons item={item} {...row} />
        </span>
      ),
    },
    {
      name: 'Paid',
      width: '2.5rem',
      cell: (item) => <Paid item={item} {...row} />,
    },
  ];
}

/** The amount beside the salary: what was paid or is still to pay, rather than the gross salary. */
function BesideSalary({
  item,
  onShowUnpaid,
  children: gross,
}: Pick<RowProps, 'onShowUnpaid'> & { item: ListedPayrollItem; children: ReactNode }) {
  // An unpaid amount takes the place of the gross salary, but not of a paid or owed amount,
  // because `HandedOut` still shows those above it. With a handler the text becomes a button that
  // opens the unpaid period, and without one it stays plain text.
  const unpaid = unpaidText(item);
  const look = 'block text-xs leading-4 whitespace-normal text-amber';
  return (
    <>
      <HandedOut item={item}>{!unpaid && gross}</HandedOut>
      {unpaid && !onShowUnpaid && <span className={look}>{unpaid}</span>}
      {unpaid && onShowUnpaid && (
        <button
          type="button"
          className={cx(look, 'ml-auto text-right underline decoration-dotted underline-offset-2')}
          title="Not marked as paid yet, or earned after the pay was marked as paid. Pay this amount separately. Then click here to open that period, and mark it as paid there."
          onClick={() => onShowUnpaid(item)}
        >
          {unpaid}
        </button>
      )}
    </>
  );
}

/**
 * Picks one of three things in a fixed order: the amount already paid, then the amount still owed,
 * then the children. A paid amount therefore hides a debt.
 */
function HandedOut({ item, children: otherwise }: { item: ListedPayrollItem; children: ReactNode }) {
  const paid = paidAmountText(item);
  // There can be a paid amount although the item isn't marked as paid, if some of its days were
  // paid with another pay period. The amber colour and the other tooltip then say that only the
  // rest is to be paid.
  if (paid) {
    return (
      <span
        className={cx('block text-xs leading-4', item.paid ? 'text-ink-3' : 'text-amber')}
        title={
          item.paid
            ? 'The salary when it was marked as paid'
            : 'Already paid for some of these days, with another pay period. Pay only the rest.'
        }
      >
        {paid}
      </span>
    );
  }
  // Without a debt, the caller's content is shown. That may be the gross salary or `false`, which
  // React renders as nothing.
  if (!(item.notDeducted > 0)) return otherwise;
  return (
    <span
      className={small}
      title='The deductions were higher than the pay. The rest is not deducted from the next pay automatically. If you add it there, do not use "cash", "advance" or "bale" in its name, or it is taken out of the Store Fund again.'
    >
      owes {formatMoney(item.notDeducted)}
    </span>
  );
}

/** Warns about a possibly forgotten clock-out. It does not change the pay, because the times may be right. */
function ForgottenClockOuts({ item: { forgottenClockOuts } }: { item: ListedPayrollItem }) {
  // The comparison matters: with the bare count before `&&`, React would print a 0 for everybody
  // without a forgotten clock-out.
  return (
    forgottenClockOuts > 0 && (
      <Badge
        tone="Amber"
        className="flex! h-4! w-fit"
        title="Still clocked in, or clocked out only the next day. See the times on the payslip and correct them under Overview. If the shift is really that long, enter its hours under Schedules."
      >
        No clock-out? × {forgottenClockOuts}
      </Badge>
    )
  );
}

function Worked({ item: { payType, hoursInPeriod, daysInPeriod } }: { item: ListedPayrollItem }) {
  // Hourly pay depends on the hours, so they get two decimals: 41.5 becomes "41.50 hrs". Other pay
  // types show days, and monthly staff also get their hours in small print with one decimal.
  if (payType === 'hourly') return <>{hoursInPeriod.toFixed(2)} hrs</>;
  return (
    <>
      {countOf(daysInPeriod, 'day')}
      {payType === 'monthly' && <span className={small}>{hoursInPeriod.toFixed(1)}h</span>}
    </>
  );
}

function Missed({ item }: { item: ListedPayrollItem }) {
  const { lateMinutesInPeriod: late, undertimeMinutesInPeriod: undertime, halfDayCount: halfDays } = item;
  // Flexible staff leave here, before any minutes are looked at, because their late and undertime
  // minutes aren't scored. Missing credited hours count as 0 in the tooltip.
  if (item.isFlexibleHours) {
    const credited = item.flexCreditedHoursInPeriod ?? 0;
    return <Badge title={`Flexible Hours — ${credited}h credited this period, no late/UT scoring`}>Flexible</Badge>;
  }
  // None of the three counts is negative, so a sum of 0 means that nothing was missed.
  if (late + undertime + halfDays === 0) return <span className="text-ink-3">—</span>;
  // Each line shows the real minutes first and the deducted minutes after the arrow. The two can
  // differ because of the multiplier from the settings. The amount has its own test, since minutes
  // may be missed without costing anything, and half days appear even if there are no minutes.
  return (
    <span className="money block text-xs leading-4 text-danger">
      {late > 0 && (
        <span className="block">
          {late}m late → −{item.lateDeductionMinutes}m
        </span>
      )}
      {undertime > 0 && (
        <span className="block">
          {undertime}m UT → −{item.undertimeDeductionMinutes}m
        </span>
      )}
      <span className="flex items-center gap-1">
        {deductedFor(item) > 0 && <b className="font-semibold">−{formatMoney(deductedFor(item))}</b>}
        {halfDays > 0 && (
          <Badge
            tone="Amber"
            className="h-4!"
            title="Half days: clocked in for only one segment of the day, or for less than half of its hours. If that is wrong, an admin can add the missing segment with + Manual Entry. If one record covers both segments, first change its clock-out to lunchtime under Overview."
          >
            ½ × {halfDays}
          </Badge>
        )}
      </span>
    </span>
  );
}

/** The date of the next payday, in two lines if there is room. */
function NextPay({ item: { payDateBucket } }: { item: ListedPayrollItem }) {
  const days = daysUntil(payDateBucket);
  // Amber covers today, tomorrow and paydays already past, because their number of days is below
  // zero. For example, 1 day gives amber, 3 days give the info colour, and 4 days give no extra
  // colour.
  const tone = days <= 1 ? 'font-medium text-amber' : days <= 3 && 'text-info';
  return (
    <span className={cx('money leading-4 wide:block', tone)}>
      {shortDayLabel(payDateBucket)} <span className="text-xs wide:block">({payDueText(days)})</span>
    </span>
  );
}

/**
 * Used by the table and the phone card. Each button hands back the whole item, so the handler can
 * take what it needs from it, such as the `userId`.
 */
function PaperButtons({
  item,
  onPayslip,
  onTimeRecord,
}: Pick<RowProps, 'onPayslip' | 'onTimeRecord'> & { item: ListedPayrollItem }) {
  return (
    <>
      <Button
        kind="quiet"
        size="small"
        title="Money-free time record — no salary figures"
        onClick={() => onTimeRecord(item)}
      >
        Time Record
      </Button>
      <Button
        kind="quiet"
        size="small"
        title="Open the printable payslip for this employee"
        onClick={() => onPayslip(item)}
      >
        Payslip
      </Button>
    </>
  );
}

function Paid({ item, onMarkPaid, marking }: Pick<RowProps, 'onMarkPaid' | 'marking'> & { item: ListedPayrollItem }) {
  const { paid, paidByName, paidAt, userName } = item;
  // Empty if the name isn't known, so that the tooltip still reads well as plain "Paid".
  const by = paidByName ? ` by ${paidByName}` : '';
  // People who may only read get a tick or a dash and no checkbox, so nothing looks clickable.
  if (!onMarkPaid) return paid ? <span title={`Paid${by}`}>✓</span> : <span className="text-ink-3">—</span>;
  const on = paidAt ? ` on ${formatDay(paidAt)}` : '';
  // Every checkbox is disabled while any pay is being marked, not only the one clicked, so a
  // second change can't start before the first has ended. The tooltip checks for a rest due first,
  // because a click then marks the rest instead of removing the mark. The label for screen readers
  // names the person, as the checkbox has no visible text.
  return (
    <Checkbox
      aria-label={`${userName}: paid`}
      title={isRestDue(item) ? MARK_REST : paid ? `Paid${by}${on} — click to unmark` : 'Mark as paid'}
      checked={tickOf(item, marking)}
      disabled={marking !== undefined}
      onChange={() => onMarkPaid(item)}
    />
  );
}

/** A row of the payroll on the phone. */
export function PayrollItemCard({
  item,
  branchOf,
  onMarkPaid,
  onShowUnpaid,
  marking,
  ...papers
}: RowProps & { item: ListedPayrollItem }) {
  // The handlers for marking and for unpaid amounts are taken out of the props by name, so
  // `papers` is left with just the two that `PaperButtons` needs.
  const { payType, employmentStatus, absentDeductionAmount, paidLeaveCount, unpaidLeaveCount, holidayPay } = item;
  const { lateMinutesInPeriod: late, undertimeMinutesInPeriod: undertime, halfDayCount, absentInPeriod } = item;
  // Parts that don't apply are `false` and must be filtered out, or the separators would be wrong:
  // the dot is left out only after the last entry. With 12 minutes late, no undertime and one half
  // day that costs nothing, the line reads "12 min late · ½ day ×1".
  const missed = [
    late > 0 && `${late} min late`,
    undertime > 0 && `${undertime} min undertime`,
    halfDayCount > 0 && `½ day ×${halfDayCount}`,
    deductedFor(item) > 0 && `−${formatMoney(deductedFor(item))}`,
  ].filter((text) => text !== false);
  // The struck-through gross salary needs both a missed day or minute and a gross above the
  // salary. If the gross is 5000 and the salary 4800 but nothing was missed, no crossed-out amount
  // appears.
  const isLess =
    late + undertime + halfDayCount + absentInPeriod + unpaidLeaveCount > 0 && item.grossSalary > item.salary;
  // Shorter than in the table: hours have one decimal, and monthly staff see only their days.
  const worked = payType === 'hourly' ? `${item.hoursInPeriod.toFixed(1)} hrs` : countOf(item.daysInPeriod, 'day');
  // Absences and unpaid leave stand on separate lines, and their shares add up to the one stored
  // deduction: 900 for 2 absent days and 1 unpaid day becomes 600 and 300. A status other than
  // active gets a badge in capitals with the underscore turned into a space, so `on_leave` would
  // read "ON LEAVE", while terminated staff also get their date. The checkbox is missing
  // altogether for people who may only read.
  return (
    <div className="money text-sm">
      <div className="flex items-center justify-between gap-3">
        <span className="flex min-w-0 flex-wrap items-center gap-x-2 text-base font-semibold">
          <span className="whitespace-normal">{item.userName}</span>
          {branchOf && <Badge>{branchOf(item)}</Badge>}
          {employmentStatus !== 'active' && (
            <Badge tone="Amber">
              {employmentStatus === 'terminated'
                ? `TERMINATED ${item.terminatedAt}`
                : employmentStatus.replace('_', ' ').toUpperCase()}
            </Badge>
          )}
        </span>
        <span className="text-right">
          <BesideSalary item={item} onShowUnpaid={onShowUnpaid}>
            {isLess && <s className="block text-xs leading-3 text-ink-3">{formatMoney(item.grossSalary)}</s>}
          </BesideSalary>
          <b className="text-lg font-semibold">{formatMoney(item.salary)}</b>
        </span>
      </div>
      <div className="text-ink-2">
        {payPeriodShortLabel(item)} · {worked} · {payRateText(item)}
      </div>
      {missed.length > 0 && (
        <div className="flex flex-wrap gap-x-1 text-danger">
          {missed.map((text, at) => (
            <span key={text}>
              {text}
              {at < missed.length - 1 && ' ·'}
            </span>
          ))}
        </div>
      )}
      <ForgottenClockOuts item={item} />
      {absentInPeriod > 0 && (
        <div className="text-danger">
          {countOf(absentInPeriod, 'day')} absent
          {absentDeductionAmount > 0 && ` · −${formatMoney(deductedForDays(absentInPeriod, item))}`}
        </div>
      )}
      {paidLeaveCount > 0 && <div>{countOf(paidLeaveCount, 'day')} paid leave (included in pay)</div>}
      {unpaidLeaveCount > 0 && (
        <div className="text-danger">
          {countOf(unpaidLeaveCount, 'day')} unpaid leave · −{formatMoney(deductedForDays(unpaidLeaveCount, item))}
        </div>
      )}
      {holidayPay > 0 && (
        <div className="text-good">
          <EmojiText>🎉 Holiday pay</EmojiText> · +{formatMoney(holidayPay)}
        </div>
      )}
      <div className="mt-1 flex items-center justify-between">
        <span className="text-ink-2">
          Next pay <NextPay item={item} />
        </span>
        <span>
          <PaperButtons item={item} {...papers} />
        </span>
      </div>
      {onMarkPaid && (
        <Checkbox
          checked={tickOf(item, marking)}
          disabled={marking !== undefined}
          onChange={() => onMarkPaid(item)}
          className="mt-1 h-9 gap-2.5!"
        >
          {isRestDue(item)
            ? MARK_REST
            : item.paid
              ? `Paid${item.paidByName ? ` by ${item.paidByName}` : ''}`
              : 'Mark as paid'}
        </Checkbox>
      )}
    </div>
  );
}
