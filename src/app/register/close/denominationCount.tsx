/*
 * Draws one row per bill or coin, with a field for the number of pieces and the money they make.
 * It keeps no state: the typed texts come in as a map, and each change hands the parent a new map
 * with one entry replaced. `beginCount` works from outside the component by looking up a field's
 * id, so it has an effect only while the fields are on the page.
 */
import { formatMoney } from '../../../domain/money.ts';
import { readNumber } from '../../../domain/numbers.ts';
import { billsAndCoins, CASH_COUNT_DENOMINATIONS, denominationLabel } from '../../../domain/register/denominations.ts';
import { cx, inColumn, isPhoneLayout, NumberField } from '../../ui/index.ts';

/**
 * The text typed for each denomination key, kept as text so that an empty field stays different
 * from a typed 0. A key that is missing counts as empty.
 */
export type DenomCounts = Readonly<Record<string, string>>;

/**
 * The label, the field and `beginCount` all build the id here, so they keep matching if its form
 * changes.
 */
const fieldOf = (key: string) => `count-${key}`;

/**
 * Scrolls to the first field of the cash count and focuses it. On the phone it only scrolls, because the keyboard would
 * hide the other fields.
 */
export function beginCount() {
  // `b1000` has to be the key of the first denomination shown. If no field has that id, the lookup
  // gives `null` and the function does nothing.
  const field = document.getElementById(fieldOf('b1000'));
  field?.scrollIntoView({ block: 'center' });
  if (!isPhoneLayout()) field?.focus();
}

/** The fields for counting the drawer by bills and coins. */
export function DenominationCount({
  denomCounts,
  disabled,
  symbol,
  onChange,
}: {
  denomCounts: DenomCounts;
  disabled?: boolean;
  /** The currency symbol, if it is not that of the shop. */
  symbol?: string;
  onChange: (denomCounts: DenomCounts) => void;
}) {
  return (
    <div className="grid grid-cols-2 gap-x-8 gap-y-4 phone:grid-cols-1">
      {billsAndCoins(CASH_COUNT_DENOMINATIONS).map(([title, denominations]) => (
        <div key={title}>
          <h4 className="mb-1 text-xs font-semibold text-ink-2">{title}</h4>
          {denominations.map((denomination) => {
            const { key, value } = denomination;
            // Text that gives no number counts as 0 pieces, so the row shows zero money. With "3"
            // typed for a value of 500, the amount is 1,500.
            const amount = (readNumber(denomCounts[key] ?? '') ?? 0) * value;
            return (
              <div
                key={key}
                className="grid h-11 grid-cols-[4rem_1rem_5rem_1fr] items-center gap-2 border-b border-line phone:h-13"
              >
                <label htmlFor={fieldOf(key)} className="money text-right text-base font-medium">
                  {denominationLabel(denomination, symbol)}
                </label>
                <span className="text-center text-ink-3">×</span>
                <NumberField
                  id={fieldOf(key)}
                  {...inColumn('count')}
                  allowDecimal={false}
                  disabled={disabled}
                  placeholder="0"
                  className="h-9! text-base! font-semibold phone:h-11!"
                  value={denomCounts[key] ?? ''}
                  onChange={(text) => onChange({ ...denomCounts, [key]: text })}
                />
                <span className={cx('money text-right text-base', amount > 0 ? 'font-semibold' : 'text-ink-3')}>
                  {formatMoney(amount)}
                </span>
              </div>
            );
          })}
        </div>
      ))}
    </div>
  );
}
