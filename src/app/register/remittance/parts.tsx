import { formatMoney } from '../../../domain/money.ts';
import type { RemittanceTransaction } from '../../../domain/register/remittance.ts';
import { Badge, cx } from '../../ui/index.ts';

/** E-money out is blue, in is green. */
export function RemittanceDirectionBadge({ direction }: Pick<RemittanceTransaction, 'direction'>) {
  const isSend = direction === 'send';
  return <Badge tone={isSend ? 'Info' : 'Good'}>{isSend ? '↑ Send' : '↓ Receive'}</Badge>;
}

/** What it costs and what changes hands; the last line is the one that is said aloud. */
export function RemittanceSums({
  amount,
  fee,
  total,
  give,
  className,
}: {
  amount: number;
  fee: number;
  /** What the sum of both is called. */
  total: string;
  /** The fee came with the customer's transfer: this is what the amount is called that is handed out. */
  give?: string;
  className?: string;
}) {
  return (
    <dl className={cx('rounded-md bg-surface-2 px-4 py-3', className)}>
      <div className={cx('mb-2 border-b border-line-strong pb-2 text-ink-2', !give && 'phone:flex phone:gap-4')}>
        <div className="flex items-baseline justify-between gap-2">
          <dt>Amount</dt>
          <dd className="money">{formatMoney(amount)}</dd>
        </div>
        <div className="flex items-baseline justify-between gap-2">
          <dt>Service Fee {give && <Badge tone="Info">via e-wallet</Badge>}</dt>
          <dd className="money">{formatMoney(fee)}</dd>
        </div>
      </div>
      <div className="flex items-baseline justify-between gap-3">
        <dt className="font-medium">{total}</dt>
        <dd className={cx('money font-semibold', give ? 'text-lg' : 'text-2xl')}>{formatMoney(amount + fee)}</dd>
      </div>
      {give && (
        <div className="flex items-baseline justify-between gap-3">
          <dt className="font-medium">{give}</dt>
          <dd className="money text-2xl font-semibold">{formatMoney(amount)}</dd>
        </div>
      )}
    </dl>
  );
}
