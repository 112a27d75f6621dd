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

/** E-money out is blue, in is green. */
export function RemittanceDirectionBadge({ direction }: Pick<RemittanceTransaction, 'direction'>) {
  const isSend = direction === 'send';
  return <Badge tone={isSend ? 'Info' : 'Good'}>{isSend ? '↑ Send' : '↓ Receive'}</Badge>;
}

/** Of what is not as it should be; what went well needs no word. */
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

/** What a transaction can become, and what it is. */
export const statusOptions = (current: Status, ...others: Status[]) =>
  [...new Set([...others, current])].map((value) => ({ value, label: statuses[value] }));

/** Beside the status: in which drawer it counts, where somebody may take that for another one. */
export function CountsInShift({
  direction,
  status,
  recorded,
}: Pick<RemittanceTransaction, 'direction' | 'status'> & {
  /** As it is stored. */
  recorded?: RemittanceTransaction;
}) {
  if (recorded && isOfEarlierDay(recorded)) return <EarlierShift remittance={recorded} />;
  if (direction !== 'receive' || status !== 'pending') return null;
  return (
    <Notice tone="Amber">Counts as handed out now. If the customer comes another day, record it on that day.</Notice>
  );
}

/** Money that comes back after the close is in today's drawer, and a correction counts in that of its day. */
export function EarlierShift({ remittance }: { remittance: RemittanceTransaction }) {
  if (!isOfEarlierDay(remittance)) return null;
  const day = shortDayLabel(formatLocalDate(remittance.createdAt));
  return (
    <Notice tone="Amber">{`This changes the shift of ${day}. Money that moves today belongs into Pay In/Out.`}</Notice>
  );
}

const isOfEarlierDay = ({ createdAt }: RemittanceTransaction) => formatLocalDate(createdAt) < todayLocalDate();

/** What it costs and what changes hands; the last line is the one that is said aloud. */
export function RemittanceSums({
  remittance,
  total,
  isFeeInTransfer,
  give,
  className,
}: {
  remittance: Pick<RemittanceTransaction, 'amount' | 'serviceFee' | 'status'>;
  /** What the sum of both is called. */
  total: string;
  isFeeInTransfer?: boolean;
  /** What the amount is called, where the cashier hands it out while the fee came with the customer's transfer. */
  give?: string;
  className?: string;
}) {
  const { amount, serviceFee } = remittance;
  return (
    <dl className={cx('rounded-md bg-surface-2 px-4 py-3', className)}>
      <div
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
      </div>
      <div className="flex items-baseline justify-between gap-3">
        <dt className="font-medium">{total}</dt>
        <dd className={cx('money font-semibold', give ? 'text-lg' : 'text-2xl')}>
          {formatMoney(remittanceTotal(remittance))}
        </dd>
      </div>
      {give && (
        <div className="flex items-baseline justify-between gap-3">
          <dt className="font-medium">{give}</dt>
          <dd className="money text-2xl font-semibold">{formatMoney(hasMoved(remittance) ? amount : 0)}</dd>
        </div>
      )}
    </dl>
  );
}

/** A transaction from elsewhere may name another one. */
export const platformsWith = (platform: string): string[] => [...new Set([...REMITTANCE_PLATFORMS, platform])];

export const allInCash = { customerPaymentMethod: 'cash', feePaymentMethod: 'cash' } as const;

/**
 * A recorded transaction whose direction is corrected. How one was paid says nothing of the other: a cash-out whose fee came
 * with the transfer is stored as paid by e-wallet, the cash-in that it should have been put cash into the drawer.
 */
export function turned(recorded: RemittanceTransaction, direction: RemittanceTransaction['direction']) {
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

/** Between whom the money moves. */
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
