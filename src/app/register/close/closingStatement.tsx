/*
 * Lays out the figures of a close as groups of labelled rows. Five builders each take the close
 * and return a list in which a row that does not apply is `false`. The component drops those rows,
 * then the groups left empty, and draws each remaining group under a dashed rule. Small helpers
 * settle the sign, colour and indent of a row, so the component only places finished text. The
 * figures come from the tally and the count; the only sum made here adds service fees to sales.
 */
import { formatMoney, formatPlusMinus, formatSignedMoney, toCentavos } from '../../../domain/money.ts';
import { countOf } from '../../../domain/numbers.ts';
import { nameInitials } from '../../../domain/people.ts';
import type { RegisterClose } from '../../../domain/register/closingSnapshot.ts';
import { accountsToCount } from '../../../domain/register/tally.ts';
import type { PaymentPart } from '../../../domain/sales/orders.ts';
import { cx, EmojiText } from '../../ui/index.ts';
import { Section, varianceTone, varianceWords } from './sections.tsx';

/** The lines of a close: opening, movements, expected and counted money. */
export function ClosingStatement({ close }: { close: RegisterClose }) {
  // The groups appear on the page in the order of this array.
  const parts = [openingLines(close), movementLines(close), cashLines(close), ewalletLines(close), cashierLine(close)];
  return (
    <Section title="Closing Statement">
      <div className="money rounded-md bg-surface-2 px-4 py-3 text-sm">
        {parts
          .map((lines) => lines.filter((line) => line !== false))
          .filter((lines) => lines.length > 0)
          .map((lines) => (
            <dl
              key={lines[0]!.label}
              className="border-t border-dashed border-line-strong py-2 first:border-0 first:pt-0 last:pb-0"
            >
              {lines.map(({ label, amount, tone, isBold, isPart }) => (
                <div
                  key={label}
                  className={cx('flex justify-between gap-4 py-0.5', isBold && 'font-semibold', isPart && 'pl-4')}
                >
                  <dt className={cx(!isBold && 'text-ink-2')}>
                    <EmojiText>{label}</EmojiText>
                  </dt>
                  <dd className={tone}>{amount}</dd>
                </div>
              ))}
            </dl>
          ))}
      </div>
    </Section>
  );
}

/**
 * `amount` is text that is already formatted, so nothing can be summed or tested for its sign once
 * a row is built. `tone` is a class name for the amount alone; the label keeps its own colour.
 */
interface Line {
  label: string;
  amount: string;
  tone?: string;
  isBold?: boolean;
  /** Whether the line is a part of the one above. */
  isPart?: boolean;
}
/**
 * `false` stands for a row that does not apply, which lets the builders write `condition &&
 * line(…)`. The condition has to be a real boolean, because the component filters out `false` and
 * nothing else.
 */
type Lines = (Line | false)[];

/**
 * Unlike a `> 0` test, this also lets negative amounts through, so a net pay-out of 50 still gets
 * its row.
 */
const isAmount = (amount: number) => toCentavos(amount) !== 0;
/**
 * The colour is the caller's choice and does not follow the sign of the amount, as it does in
 * `moved`.
 */
const line = (label: string, amount: number, tone?: string): Line => ({
  label,
  amount: formatSignedMoney(amount),
  tone,
});
/**
 * For money that can go either way: −50 is red and 50 is green. Zero is green too, so callers that
 * want no row for zero have to test the amount first.
 */
const moved = (label: string, amount: number): Line => ({
  label,
  amount: formatPlusMinus(amount),
  tone: amount < 0 ? 'text-danger' : 'text-good',
});
/**
 * Takes text instead of a number because the callers differ in the sign they put in front, and one
 * of them puts two amounts in one row.
 */
const partOf = (label: string, amount: string, tone?: string): Line => ({
  label: `↳ ${label}`,
  amount,
  tone,
  isPart: true,
});
/**
 * The label, amount and colour all follow from the one variance. With −20 the label gets the word
 * for short and the row is red; with 0 the label ends in "— No Variance" and the amount is grey.
 */
const outcome = (label: string, variance: number): Line => ({
  label: `${label} ${varianceWords(variance)}`,
  amount: formatPlusMinus(variance),
  tone: varianceTone(variance),
  isBold: true,
});

/**
 * Opening cash has no condition, so a drawer that opened with nothing still shows its row.
 */
function openingLines({ tally: { openAmount, openEwalletAmount, showsEwallet } }: RegisterClose): Lines {
  return [line('Opening Cash', openAmount), showsEwallet && line('Opening E-Wallet', openEwalletAmount)];
}

/**
 * The drawer's side of the shift, plus e-wallet and credit sales. What prepaid loads and
 * remittances did to the e-wallet is in `ewalletLines`.
 */
function movementLines({ tally }: RegisterClose): Lines {
  const { remittance, prepaidLoad, showsEwallet, creditSales, utangTotal, utangCash, utangEwallet } = tally;
  const { feesCash, feesEwallet, cashIn, cashOut } = remittance;
  // Splits up the sales row above it, which shows both together: with sales of 1,000 and fees of
  // 50, that row says 1,050 and this one gives the 1,000 and the +50. Without fees there is
  // nothing to split, so it yields `false`.
  const withFees = (sales: number, fees: number) =>
    fees > 0 && partOf('POS sales · +fees', `${formatMoney(sales)} · +${formatMoney(fees)}`);
  // The `Record` type makes the compiler ask for an entry for every payment part, so a new one
  // cannot be forgotten here. `Object.values` keeps the order written, which is the order on the
  // page.
  const paid: Record<PaymentPart, Lines> = {
    cash: [
      line(`💵 Cash Sales (${countOf(tally.cashOrderCount, 'order')})`, tally.cashSales + feesCash, 'text-good'),
      withFees(tally.cashSales, feesCash),
    ],
    ewallet: [
      showsEwallet &&
        line(
          `📱 E-Wallet Sales (${countOf(tally.ewalletOrderCount, 'order')})`,
          tally.ewalletSales + feesEwallet,
          'text-info',
        ),
      showsEwallet && withFees(tally.ewalletSales, feesEwallet),
    ],
    credit: [
      creditSales > 0 &&
        line(`📒 Credit Sales (${countOf(tally.creditOrderCount, 'order')}, not paid)`, creditSales, 'text-danger'),
    ],
  };
  // Each part has to come straight after the row it explains, since only the indent and arrow link
  // them. Totals are tested with `> 0`, but net amounts with `isAmount`, because they can be
  // negative. The "via" rows repeat the test on `utangTotal` so that they cannot appear without
  // their parent.
  return [
    ...Object.values(paid).flat(),
    utangTotal > 0 && moved(`💰 Credit Payments Received (${tally.utangPaymentCount})`, utangTotal),
    utangTotal > 0 && utangCash > 0 && partOf('via Cash', formatMoney(utangCash)),
    utangTotal > 0 && utangEwallet > 0 && partOf('via E-Wallet', formatMoney(utangEwallet)),
    isAmount(tally.nonExpenseAdjustmentTotal) && moved('± Pay In/Out', tally.nonExpenseAdjustmentTotal),
    tally.expenseTotal > 0 && {
      label: `− Expenses (${countOf(tally.expenseEntries.length, 'entry', 'entries')})`,
      amount: `−${formatMoney(tally.expenseTotal)}`,
      tone: 'text-danger',
    },
    prepaidLoad.count > 0 &&
      isAmount(prepaidLoad.cash) &&
      moved(`📱 Prepaid Load (${countOf(prepaidLoad.count, 'sale')}) — Cash`, prepaidLoad.cash),
    remittance.count > 0 && moved(`💼 Remittance Cash Effect (${countOf(remittance.count, 'txn')})`, remittance.cash),
    cashIn > 0 && partOf('↑ Cash In', formatMoney(cashIn)),
    cashOut > 0 && partOf('↓ Cash Out', `−${formatMoney(cashOut)}`, 'text-danger'),
    feesCash > 0 && partOf('💵 Service Fee (cash)', `+${formatMoney(feesCash)}`),
  ];
}

/**
 * The variance is read from the count, not worked out again from the two rows above it.
 */
function cashLines({ tally, count }: RegisterClose): Lines {
  return [
    { ...line('Total Sales', tally.totalSales), isBold: true },
    line('Expected Cash in Drawer', tally.expectedCash),
    line('Actual Cash (counted)', count.actualCash),
    outcome('Cash', count.variance),
  ];
}

/**
 * The first three rows do not depend on `showsEwallet`, so a movement is listed even where the
 * balances are hidden. An actual amount or variance of `null` leaves its row out, while 0 is a
 * real result and is shown.
 */
function ewalletLines({ tally, count }: RegisterClose): Lines {
  const { prepaidLoad, remittance, pureEwalletAdjustmentTotal, showsEwallet } = tally;
  const { actualEwallet, ewalletVariance } = count;
  // With two or more accounts to count, the single actual amount covers them together, so its
  // label says "(total)".
  const isSeveral = accountsToCount(count.accounts).length > 1;
  return [
    isAmount(pureEwalletAdjustmentTotal) && moved('± E-Wallet Pay In/Out', pureEwalletAdjustmentTotal),
    prepaidLoad.count > 0 && isAmount(prepaidLoad.ewallet) && moved('📱 Prepaid Load — E-Wallet', prepaidLoad.ewallet),
    remittance.count > 0 && isAmount(remittance.ewallet) && moved('💼 Remittance E-Wallet Effect', remittance.ewallet),
    showsEwallet && line('Expected E-Wallet', tally.expectedEwallet, 'text-info'),
    showsEwallet && actualEwallet !== null && line(`Actual E-Wallet${isSeveral ? ' (total)' : ''}`, actualEwallet),
    showsEwallet && ewalletVariance !== null && outcome('E-Wallet', ewalletVariance),
  ];
}

/**
 * A blank name leaves the list empty, and the component then drops the whole group with its rule.
 */
function cashierLine({ cashierName }: RegisterClose): Lines {
  return [cashierName.trim() !== '' && { label: 'Cashier', amount: nameInitials(cashierName) }];
}
