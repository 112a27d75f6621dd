/*
 * Holds the pieces from which a close is drawn: titled sections, lists of recorded entries with
 * totals, the movements of an e-wallet account, and the colours and words for a variance.
 * `RecordedEntries` fixes the order of the lists and passes each to `Entries` or `Expenses`, which
 * vanish when they have nothing to show. Both build their rows from `Entry` and `Total`. Pay-ins
 * and loads carry their direction in the sign of the amount, whereas expenses are shown as a loss
 * whatever their sign.
 */
import type { ReactNode } from 'react';
import { formatTime } from '../../../domain/dates.ts';
import { formatMoney, formatPlusMinus } from '../../../domain/money.ts';
import { sum } from '../../../domain/numbers.ts';
import type { ClosingReportSnapshot } from '../../../domain/register/closingReport.ts';
import type { AccountParts } from '../../../domain/register/expected.ts';
import { expensesByCategory, varianceLabel } from '../../../domain/register/tally.ts';
import { capitalized } from '../../../domain/texts.ts';
import { Badge, cx, EmojiText } from '../../ui/index.ts';

/** A section of a close, in the dialog and in the stored report. */
export function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="mt-5 first:mt-0">
      <h3 className="mb-2 text-sm font-semibold">
        <EmojiText>{title}</EmojiText>
      </h3>
      {children}
    </section>
  );
}

/**
 * Picked from the snapshot type, so a change to a list there is checked against the rows drawn
 * here.
 */
type EntryLists = Pick<
  ClosingReportSnapshot,
  'payInOutEntries' | 'prepaidLoadEntries' | 'expenseEntries' | 'ewalletPayInOutEntries' | 'prepaidLoadEwalletEntries'
>;

/** The entries for money that moved without a sale. Lists that are empty, or missing in an older report, are hidden. */
export function RecordedEntries({ lists, children }: { lists: Partial<EntryLists>; children?: ReactNode }) {
  // The caller's children go between the two cash lists and the expenses, ahead of the e-wallet
  // lists.
  return (
    <>
      <Entries title="💵 Pay In / Out Entries" total="Net Pay In/Out" entries={lists.payInOutEntries} />
      <Entries title="📱 Prepaid Load Entries" total="Net Prepaid Load (cash)" entries={lists.prepaidLoadEntries} />
      {children}
      <Expenses entries={lists.expenseEntries} />
      <Entries
        title="💼 E-Wallet Pay In / Out Entries"
        total="Net E-Wallet Pay In/Out"
        entries={lists.ewalletPayInOutEntries}
      />
      <Entries
        title="📱 Prepaid Load Entries (E-Wallet side)"
        total="Net Prepaid Load (e-wallet)"
        entries={lists.prepaidLoadEwalletEntries}
      />
    </>
  );
}

/**
 * The fields that the lists other than expenses have in common. `amount` is signed, negative for
 * money that went out. The account label matters only to e-wallet entries, and a missing one just
 * leaves out the badge.
 */
interface RecordedEntry {
  amount: number;
  reason: string | null;
  time: string;
  ewalletAccountLabel?: string | null;
}

/**
 * The default turns a list missing from an older report into an empty one, which hides the section
 * with its total. The total adds signed amounts, so +500 and −200 give +300.
 */
function Entries({ title, total, entries = [] }: { title: string; total: string; entries?: readonly RecordedEntry[] }) {
  if (entries.length === 0) return null;
  return (
    <Section title={title}>
      <ul className={list}>
        {entries.map(({ amount, reason, time, ewalletAccountLabel }) => (
          <Entry key={time} amount={formatPlusMinus(amount)} isLoss={amount < 0} time={time}>
            {reason ? <EmojiText>{reason}</EmojiText> : '—'}{' '}
            {ewalletAccountLabel && <Badge>{ewalletAccountLabel}</Badge>}
          </Entry>
        ))}
        <Total label={total} amount={sum(entries, ({ amount }) => amount)} />
      </ul>
    </Section>
  );
}

/**
 * The rows and the total take the absolute amount and add the minus sign themselves, so an expense
 * reads the same whether it was stored as 150 or −150. Amounts of −100 and −50 give a total of
 * 150, shown as −150.
 */
function Expenses({ entries = [] }: { entries?: EntryLists['expenseEntries'] }) {
  if (entries.length === 0) return null;
  // Entries may have `null` for no category, which becomes `undefined` before grouping.
  const categories = expensesByCategory(
    entries.map(({ amount, category }) => ({ amount, category: category ?? undefined })),
  );
  return (
    <Section title="➖ Expenses">
      <div className="mb-2 flex flex-wrap gap-1.5">
        {categories.map(({ category, amount }) => (
          <Badge key={category}>
            {category} −{formatMoney(amount)}
          </Badge>
        ))}
      </div>
      <ul className={list}>
        {entries.map((entry) => (
          <Entry key={entry.time} isLoss amount={`−${formatMoney(Math.abs(entry.amount))}`} time={entry.time}>
            <ExpenseText {...entry} />
          </Entry>
        ))}
        <Total isExpense label="Total expenses" amount={sum(entries, ({ amount }) => Math.abs(amount))} />
      </ul>
    </Section>
  );
}

/**
 * The bold word is the category. Without one it falls back to "Unconfirmed" or a dash, so the row
 * never starts empty.
 */
function ExpenseText({
  category,
  confirmed,
  paymentSource,
  recipient,
  salesInvoiceNumber,
  referenceNumber,
  note,
}: EntryLists['expenseEntries'][number]) {
  // Only an explicit `false` marks the expense; an entry where `confirmed` is missing or `null`
  // gets no badge.
  const isUnconfirmed = confirmed === false;
  const isEwallet = paymentSource === 'ewallet';
  // Missing and empty facts are filtered out before the dots are added, so no dot stands alone. An
  // invoice number 123 and the note "ice" give " · SI#123 · ice". The reference number is shown
  // only for expenses paid by e-wallet.
  const facts = [
    recipient,
    salesInvoiceNumber && `SI#${salesInvoiceNumber}`,
    isEwallet && referenceNumber && `Ref ${referenceNumber}`,
    note,
  ].filter(Boolean);
  return (
    <>
      <b className="font-semibold">{category || (isUnconfirmed ? 'Unconfirmed' : '—')}</b>{' '}
      {isUnconfirmed && <Badge tone="Amber">Unconfirmed</Badge>}{' '}
      {isEwallet && (
        <Badge>
          <EmojiText>📱 E-Wallet</EmojiText>
        </Badge>
      )}
      {facts.map((fact) => ` · ${fact}`).join('')}
    </>
  );
}

const list = 'divide-y divide-line rounded-md border border-line px-3 text-sm';

/**
 * `amount` arrives as formatted text, so the caller has to say separately whether it is a loss.
 * That alone decides between red and green.
 */
function Entry({
  amount,
  isLoss,
  time,
  children,
}: {
  amount: string;
  isLoss: boolean;
  time: string;
  children: ReactNode;
}) {
  return (
    <li className="flex min-h-9 items-center gap-3 py-1.5">
      <span className="min-w-0 flex-1 wrap-anywhere">{children}</span>
      <span className="money text-xs text-ink-3">{formatTime(time)}</span>
      <span className={cx('money min-w-24 text-right font-medium', isLoss ? 'text-danger' : 'text-good')}>
        {amount}
      </span>
    </li>
  );
}

/**
 * With `isExpense` the amount must be positive, because the minus sign is put in front here.
 * Otherwise the sign of the amount decides both the text and the colour, and zero is green.
 */
function Total({ label, amount, isExpense }: { label: string; amount: number; isExpense?: boolean }) {
  return (
    <li className="flex min-h-9 items-center gap-3 py-1.5 font-semibold">
      <span className="flex-1">{label}</span>
      <span className={cx('money', isExpense || amount < 0 ? 'text-danger' : 'text-good')}>
        {isExpense ? `−${formatMoney(amount)}` : formatPlusMinus(amount)}
      </span>
    </li>
  );
}

/**
 * The order here is the order on the page. The type rejects an unknown key but does not notice one
 * left out, so a new part of `AccountParts` stays hidden until it is added.
 */
const partLabels: [keyof AccountParts, string][] = [
  ['opening', 'Opening'],
  ['sales', 'Sales'],
  ['remit', 'Remittance'],
  ['payInOut', 'Pay In/Out'],
  ['load', 'Prepaid Load'],
  ['expense', 'Expenses'],
  ['handoff', 'Handoff'],
  ['utang', 'Utang (credit) payments'],
];

/**
 * The movements of an e-wallet account. Refunds have no line of their own, but are included in the expected balance.
 */
export function AccountMoves({ parts }: { parts: Partial<AccountParts> }) {
  return partLabels.map(([part, label]) => {
    // A part missing from a partial record counts as no movement.
    const amount = parts[part] ?? 0;
    // Sums of decimal fractions can leave a tiny remainder, as 0.1 + 0.2 − 0.3 does, which would
    // otherwise show as a row of zero. The limit of half a centavo hides that, while a real 0.01
    // still appears.
    if (Math.abs(amount) <= 0.005) return null;
    return (
      <div key={part} className="flex justify-between gap-3 text-sm text-ink-2">
        <span>{label}</span>
        <span className={cx('money', amount < 0 && 'text-danger')}>{formatPlusMinus(amount)}</span>
      </div>
    );
  });
}

/** The colour of a difference: grey for none, green for over, red for short. */
export const varianceTone = (variance: number): string =>
  variance === 0 ? 'text-ink-2' : variance > 0 ? 'text-good' : 'text-danger';

/** The text after a counted amount: "— No Variance", "Over" or "Short". */
export const varianceWords = (variance: number): string =>
  variance === 0 ? `— ${varianceLabel(variance)}` : varianceLabel(variance);

/** "Authorized by Joel Bautista (Manager)" */
export function AuthorizedBy({ name, role }: { name: string; role?: string | null }) {
  // A role that is missing, `null` or empty leaves out the brackets as well.
  return (
    <p>
      Authorized by <b className="font-semibold">{name}</b>
      {role && ` (${capitalized(role)})`}
    </p>
  );
}
