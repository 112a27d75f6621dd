import { formatLocalDate, todayLocalDate } from '../../../domain/dates.ts';
import { formatMoney } from '../../../domain/money.ts';
import { shortDayLabel } from '../../../domain/period.ts';
import {
  hasMoved,
  REMITTANCE_PLATFORMS,
  type RemittanceTransaction,
  remittanceTotal,
} from '../../../domain/register/remittance.ts';
import { Badge, cx, Field, Input, look, Notice } from '../../ui/index.ts';

/** A badge with the direction of a remittance: blue if e-money goes out, green if it comes in. */
export function RemittanceDirectionBadge({ direction }: Pick<RemittanceTransaction, 'direction'>) {
  const isSend = direction === 'send';
  return <Badge tone={isSend ? 'Info' : 'Good'}>{isSend ? '↑ Send' : '↓ Receive'}</Badge>;
}

/** A badge with the status of a remittance. Completed ones have none. */
export function RemittanceStatusBadge({ status }: Pick<RemittanceTransaction, 'status'>) {
  if (status === 'completed') return null;
  return <Badge tone={status === 'pending' ? 'Amber' : 'Danger'}>{statuses[status]}</Badge>;
}

type Status = RemittanceTransaction['status'];
const statuses: Record<Status, string> = {
  completed: 'Completed',
  pending: 'Pending',
  failed: 'Failed',
  cancelled: 'Cancelled',
};

/** The choices for the status: the given ones and the current one. */
export const statusOptions = (current: Status, ...others: Status[]) =>
  [...new Set([...others, current])].map((value) => ({ value, label: statuses[value] }));

/** Explains which drawer the money belongs to, if that is not obvious from the status. */
export function DrawerNotice({
  direction,
  status,
  recorded,
}: Pick<RemittanceTransaction, 'direction' | 'status'> & {
  /** The stored remittance, when editing. */
  recorded?: RemittanceTransaction;
}) {
  if (recorded && isOfEarlierDay(recorded)) return <EarlierShift remittance={recorded} />;
  if (direction !== 'receive' || status !== 'pending') return null;
  return (
    <Notice tone="Amber">
      This counts as cash paid out now. If the customer will come another day, record it on that day.
    </Notice>
  );
}

/**
 * Warns that an edit of an earlier day's remittance changes the shift of that day. Money that moves today needs a
 * pay-in or pay-out instead.
 */
export function EarlierShift({ remittance }: { remittance: RemittanceTransaction }) {
  if (!isOfEarlierDay(remittance)) return null;
  const day = shortDayLabel(formatLocalDate(remittance.createdAt));
  return (
    <Notice tone="Amber">{`This changes the shift of ${day}. For money that moves today, use Pay In/Out.`}</Notice>
  );
}

const isOfEarlierDay = ({ createdAt }: RemittanceTransaction) => formatLocalDate(createdAt) < todayLocalDate();

/** The amount, the fee and the total. */
export function RemittanceSums({
  remittance,
  total,
  isFeeInTransfer,
  give,
  className,
}: {
  remittance: Pick<RemittanceTransaction, 'amount' | 'serviceFee' | 'status'>;
  /** The label of the total. */
  total: string;
  isFeeInTransfer?: boolean;
  /** The label of the cash that the cashier pays out, if any: the amount, less the fee if that isn't in the transfer. */
  give?: string;
  className?: string;
}) {
  const { amount, serviceFee } = remittance;
  // While somebody types 500, its first digit is less than the fee.
  const paidOut = hasMoved(remittance) ? Math.max(0, amount - (isFeeInTransfer ? 0 : serviceFee)) : 0;
  return (
    <div className={cx('rounded-md bg-surface-2 px-4 py-3', className)}>
      <dl
        className={cx('mb-2 border-b border-line-strong pb-2 text-ink-2', !isFeeInTransfer && 'phone:flex phone:gap-4')}
      >
        <div className="flex items-baseline justify-between gap-2">
          <dt>Amount</dt>
          <dd className="money">{formatMoney(amount)}</dd>
        </div>
        <div className="flex items-baseline justify-between gap-2">
          <dt>Service Fee {isFeeInTransfer && <Badge tone="Info">via e-wallet</Badge>}</dt>
          <dd className="money">{formatMoney(serviceFee)}</dd>
        </div>
      </dl>
      <dl>
        <div className="flex items-baseline justify-between gap-3">
          <dt className="font-medium">{total}</dt>
          <dd className={cx('money font-semibold', give ? 'text-lg' : 'text-2xl')}>
            {formatMoney(remittanceTotal(remittance))}
          </dd>
        </div>
        {give && (
          <div className="flex items-baseline justify-between gap-3">
            <dt className="font-medium">{give}</dt>
            <dd className="money text-2xl font-semibold">{formatMoney(paidOut)}</dd>
          </div>
        )}
      </dl>
    </div>
  );
}

/** The platforms to choose from, with the current one, which may be from an older version. */
export const platformsWith = (platform: string): string[] => [...new Set([...REMITTANCE_PLATFORMS, platform])];

export const allInCash = { customerPaymentMethod: 'cash', feePaymentMethod: 'cash' } as const;

/**
 * The payment methods after the direction of a stored remittance is corrected. Those of the old direction do not apply,
 * so a new direction starts with cash. For example, a cash-out whose fee came by e-wallet is stored as paid by
 * e-wallet, but the cash-in that it should have been put cash into the drawer.
 */
export function withDirection(recorded: RemittanceTransaction, direction: RemittanceTransaction['direction']) {
  const { customerPaymentMethod, feePaymentMethod } = direction === recorded.direction ? recorded : allInCash;
  return { direction, customerPaymentMethod, feePaymentMethod };
}

const directions = [
  {
    direction: 'send',
    act: '↑ CASH IN',
    what: 'STORE SENDS E-WALLET',
    tone: 'aria-pressed:border-info! aria-pressed:bg-info-soft! aria-pressed:text-info!',
  },
  {
    direction: 'receive',
    act: '↓ CASH OUT',
    what: 'STORE RECEIVES E-WALLET',
    tone: 'aria-pressed:border-good! aria-pressed:bg-good-soft! aria-pressed:text-good!',
  },
] as const;

export function DirectionChoice({
  chosen,
  onChange,
}: {
  chosen: RemittanceTransaction['direction'];
  onChange: (direction: RemittanceTransaction['direction']) => void;
}) {
  return (
    <div className="grid grid-cols-2 gap-2">
      {directions.map(({ direction, act, what, tone }) => (
        <button
          key={direction}
          type="button"
          aria-pressed={direction === chosen}
          className={cx(look.button, look.choice, tone, 'h-14 flex-col gap-0! px-1')}
          onClick={() => direction !== chosen && onChange(direction)}
        >
          <span className="text-base font-semibold">{act}</span>
          <span className="text-xs font-normal">{what}</span>
        </button>
      ))}
    </div>
  );
}

type PeopleFields = Record<
  'senderName' | 'senderContact' | 'recipientName' | 'recipientContact' | 'recipientAccount',
  string
>;

/** The fields for sender and recipient. */
export function People({
  typed,
  onChange,
}: {
  typed: PeopleFields;
  onChange: (changes: Partial<PeopleFields>) => void;
}) {
  const field = (name: keyof PeopleFields, label: string, isContact = false) => (
    <Field label={isContact ? `${label} (optional)` : label}>
      <Input
        autoComplete="off"
        placeholder={isContact ? '+63 xxx xxx xxxx' : 'Full name (optional)'}
        value={typed[name]}
        onChange={(text) => onChange({ [name]: text })}
      />
    </Field>
  );
  return (
    <>
      <div className="grid grid-cols-2 items-end gap-3 phone:grid-cols-1">
        {field('senderName', 'Sender Name')}
        {field('senderContact', 'Sender Contact', true)}
        {field('recipientName', 'Recipient Name')}
        {field('recipientContact', 'Recipient Contact', true)}
      </div>
      <Field required label="Recipient Account / Number">
        <Input
          autoComplete="off"
          placeholder="Phone number, account number, etc."
          value={typed.recipientAccount}
          onChange={(recipientAccount) => onChange({ recipientAccount })}
        />
      </Field>
    </>
  );
}
