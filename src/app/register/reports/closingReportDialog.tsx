/*
 * Rebuilds the picture of a finished register close from the snapshot stored in its report. The
 * snapshot is first converted by `toOwnCloseFields`, so that an override close and an ordinary one
 * pass through the same sections. The dialog takes the cashier and opening time for its frame from
 * that result, and the view hands it on to the summary, the entries, the cash count and the
 * e-wallet accounts. Sections without data drop out, so a report with few fields gives a shorter
 * dialog. Nothing is fetched or changed here.
 */
import { formatOpenTime } from '../../../domain/dates.ts';
import { currencySymbol, formatMoney, formatPlusMinus, formatSignedMoney, toCentavos } from '../../../domain/money.ts';
import { nameInitials } from '../../../domain/people.ts';
import {
  type ClosingReport,
  type ClosingReportSnapshot,
  toOwnCloseFields,
} from '../../../domain/register/closingReport.ts';
import { billsAndCoins, countedPieces, denominationLabel } from '../../../domain/register/denominations.ts';
import { accountKey } from '../../../domain/register/tally.ts';
import { Badge, Button, cx, Dialog, Notice } from '../../ui/index.ts';
import {
  AccountMoves,
  AuthorizedBy,
  RecordedEntries,
  Section,
  varianceTone,
  varianceWords,
} from '../close/sections.tsx';
import { SessionSummary } from '../close/sessionSummary.tsx';
import { usePrintStored } from './printStored.ts';

/**
 * Shows a stored close, with the layout of the closing dialog: `<ClosingReportDialog report={report} onClose={…} />`.
 */
export default function ClosingReportDialog({ report, onClose }: { report: ClosingReport; onClose: () => void }) {
  // Printing sends the HTML stored with the report, not the view below, so a change to this layout
  // doesn't alter the printout. A report without stored HTML gets no Print button.
  const printStored = usePrintStored();
  const { openTime, cashierName } = toOwnCloseFields(report.snapshot);
  // `||` also passes over an empty cashier name, not just a missing one. If the user name is empty
  // too, the note shows a dash and the initials badge is left out.
  const name = cashierName || report.userName;
  return (
    <Dialog
      className="max-w-4xl! phone:max-w-none!"
      title="Close Register — Cash Count"
      note={openTime && `Cashier: ${name || '—'} · Opened ${formatOpenTime(openTime)}`}
      beside={name.trim() && <Badge className="mr-2">{nameInitials(name)}</Badge>}
      onClose={onClose}
      foot={
        <>
          <Button size="large" onClick={onClose}>
            Close
          </Button>
          {report.htmlReport && (
            <Button kind="main" size="large" onClick={() => printStored(report.htmlReport)}>
              🖨 Print
            </Button>
          )}
        </>
      }
    >
      <ClosingReportView report={report} />
    </Dialog>
  );
}

/**
 * The reason is read from the raw snapshot, because its presence is what marks an override close.
 * Everything else comes from the converted fields.
 */
function ClosingReportView({ report: { snapshot } }: { report: ClosingReport }) {
  const close = toOwnCloseFields(snapshot);
  return (
    <>
      {'reason' in snapshot && (
        <Notice tone="Amber" className="mb-4">
          Override close: no cash count was taken. {snapshot.reason}
        </Notice>
      )}
      <SessionSummary close={close} />
      <RecordedEntries lists={close} />
      <CountedCash close={close} />
      <CountedAccounts accounts={close.ewalletAccounts} />
      {close.supervisorName && (
        <Section title="🔐 Supervisor Authorization ✓ Confirmed">
          <div className="rounded-md border border-line px-3 py-2.5">
            <AuthorizedBy name={close.supervisorName} role={close.supervisorRole} />
          </div>
        </Section>
      )}
    </>
  );
}

/**
 * Lists the counted denominations with their subtotals, then the total and its variance. Three
 * pieces of a 500 bill give a row of 1,500. The total is the stored `actualCash`, not a sum of the
 * rows, so it can appear without any rows. A missing variance counts as 0.
 */
function CountedCash({
  close: { denomCounts = {}, actualCash, variance = 0 },
}: {
  close: Partial<ClosingReportSnapshot>;
}) {
  const counted = countedPieces(denomCounts);
  // The comparison with `undefined` matters: a drawer counted at 0 has no pieces, but its total
  // and variance must still be shown.
  if (counted.length === 0 && actualCash === undefined) return null;
  return (
    <Section title={counted.length > 0 ? 'Denomination Count' : 'Cash Count'}>
      <div className="grid grid-cols-2 gap-x-8 gap-y-4 phone:grid-cols-1">
        {billsAndCoins(counted).map(([title, denominations]) => (
          <div key={title}>
            <h4 className="mb-1 text-xs font-semibold text-ink-2">{title}</h4>
            {denominations.map((denomination) => {
              const { key, pieces, value } = denomination;
              return (
                <div
                  key={key}
                  className="money grid h-8 grid-cols-[4rem_3rem_1fr] items-center gap-2 border-b border-line last:border-0"
                >
                  <span className="text-right font-medium">{denominationLabel(denomination)}</span>
                  <span className="text-ink-2">× {denomCounts[key]}</span>
                  <span className="text-right">{formatMoney(value * pieces)}</span>
                </div>
              );
            })}
          </div>
        ))}
      </div>
      {actualCash !== undefined && (
        <div className="mt-3 rounded-md bg-surface-2 px-4 py-3">
          <div className="mb-0.5 flex items-baseline justify-between gap-3">
            <span className="font-medium">Actual Cash (counted)</span>
            <span className="money text-xl font-semibold">{formatMoney(actualCash)}</span>
          </div>
          <Outcome label="Cash " variance={variance} />
        </div>
      )}
    </Section>
  );
}

/**
 * Shows whether a count was over, short or exact. The tone, the words and the amount use the same
 * rounded value, so they can't contradict each other. A stored 0.00000001 becomes 0 centavos and
 * then 0, and isn't presented as a surplus.
 */
function Outcome({ label = '', variance: stored }: { label?: string; variance: number }) {
  // Older reports have rounding noise.
  const variance = toCentavos(stored) / 100;
  return (
    <div className={cx('flex items-baseline justify-between gap-3', varianceTone(variance))}>
      <span className="font-medium">
        {label}
        {varianceWords(variance)}
      </span>
      <span className="money font-semibold">{formatPlusMinus(variance)}</span>
    </div>
  );
}

function CountedAccounts({ accounts = [] }: { accounts?: ClosingReportSnapshot['ewalletAccounts'] }) {
  // `!= null` drops accounts whose balance is null or undefined, but keeps one that was counted as
  // 0.
  const counted = accounts.filter(({ actual }) => actual != null);
  if (counted.length === 0) return null;
  // This looks at the full list, not at the counted accounts. With two accounts of which one was
  // counted, the card still names its account, since the section title doesn't. With a single
  // account the title names it, and `accounts[0]` is sure to exist because `counted` isn't empty.
  const isSeveral = accounts.length > 1;
  return (
    <Section title={`📱 E-Wallet Confirmation${isSeveral ? '' : ` — ${accounts[0]!.accountLabel}`}`}>
      <div className={cx('grid gap-3 phone:grid-cols-1', isSeveral && 'grid-cols-2')}>
        {counted.map(({ accountId, accountLabel, breakdown = {}, expected, actual, variance }) => (
          <div key={accountKey(accountId)} className="flex flex-col rounded-md border border-line p-3">
            {isSeveral && <b className="mb-1 font-semibold">{accountLabel}</b>}
            <AccountMoves parts={breakdown} />
            <div className="mt-auto border-t border-line pt-1.5 text-sm">
              <div className="flex justify-between font-medium">
                <span>Expected</span>
                <span className="money">{formatSignedMoney(expected)}</span>
              </div>
              <div className="flex justify-between font-medium">
                <span>Actual ({currencySymbol()})</span>
                <span className="money">{formatMoney(actual)}</span>
              </div>
              <Outcome variance={variance ?? 0} />
            </div>
          </div>
        ))}
      </div>
    </Section>
  );
}
