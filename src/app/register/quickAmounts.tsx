import { formatMoney } from '../../domain/money.ts';
import { Button, cx } from '../ui/index.ts';

/** Buttons that fill an amount into the field above. The focus stays in the field, so that Enter still works there. */
export function QuickAmounts({
  amounts,
  onChoose,
  className,
}: {
  amounts: readonly (number | { amount: number; label: string })[];
  onChoose: (amount: number) => void;
  className?: string;
}) {
  const choices = amounts.map((each) => (typeof each === 'number' ? { amount: each, label: formatMoney(each) } : each));
  return (
    <div className="mt-2 flex flex-wrap gap-1.5 *:flex-auto">
      {choices.map(({ amount, label }) => (
        <Button
          key={label}
          className={cx('money px-0.5! text-sm!', className)}
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => onChoose(amount)}
        >
          {label}
        </Button>
      ))}
    </div>
  );
}
