import { formatOpenTime } from '../../../domain/dates.ts';
import { currencySymbol, formatEffect, formatMoney, formatSignedMoney, toCentavos } from '../../../domain/money.ts';
import { countOf } from '../../../domain/numbers.ts';
import { nameInitials } from '../../../domain/people.ts';
import { asOwnClose, type ClosingReport, type ClosingReportSnapshot } from '../../../domain/register/closingReport.ts';
import { byKind, countedPieces, denominationLabel } from '../../../domain/register/denominations.ts';
import { accountKey } from '../../../domain/register/tally.ts';
import type { PaymentPart } from '../../../domain/sales/orders.ts';
import { Badge, Button, cx, Dialog, type Figure, Figures, Notice } from '../../ui/index.ts';
import {
  AccountMoves,
  AuthorizedBy,
  RecordedEntries,
  Section,
  varianceTone,
  varianceWords,
} from '../close/sections.tsx';
import { usePrintStored } from './printStored.ts';

/** A stored close, laid out like the dialog that made it: `<ClosingReportDialog report={report} onClose={…} />`. */
export default function ClosingReportDialog({ report, onClose }: { report: ClosingReport; onClose: () => void }) {
  const printStored = usePrintStored();
  const { openTime, cashierName } = asOwnClose(report.snapshot);
  const name = cashierName || report.userName;
  return (
    <Dialog
      className="max-w-4xl! phone:max-w-none!"
      title="Close Register — Cash Count"
      note={openTime && `Cashier: ${name || '—'} · Opened ${formatOpenTime(openTime)}`}
      beside={name.trim() && <Badge>{nameInitials(name)}</Badge>}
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

type Snapshot = Partial<ClosingReportSnapshot>;

/** Reports of closes by somebody else, and older ones, show what they have. */
function ClosingReportView({ report: { snapshot } }: { report: ClosingReport }) {
  const close = asOwnClose(snapshot);
  const { remittanceCount = 0, prepaidLoadCount = 0, ewalletSales = 0, openEwalletAmount = 0 } = close;
  const hasEwallet = ewalletSales > 0 || remittanceCount > 0 || prepaidLoadCount > 0 || openEwalletAmount > 0;
  const account = close.ewalletAccountLabel ? ` — ${close.ewalletAccountLabel}` : '';
  return (
    <>
      {'reason' in snapshot && (
        <Notice tone="Amber" className="mb-4">
          Override close: no cash count was taken. {snapshot.reason}
        </Notice>
      )}
      {close.totalSales !== undefined && (
        <Section title="Session Sales">
          <Figures result figures={salesFigures(close)} />
        </Section>
      )}
      {remittanceCount > 0 && (
        <Section title={`Remittance — ${countOf(remittanceCount, 'transaction')}`}>
          <Figures figures={remittanceFigures(close)} />
        </Section>
      )}
      {prepaidLoadCount > 0 && (
        <Section title={`Prepaid Load — ${countOf(prepaidLoadCount, 'sale')}`}>
          <Figures
            figures={[
              ['Fees Earned', formatMoney(close.prepaidLoadFees)],
              ['💵 Cash Effect', formatSignedMoney(close.prepaidLoadCash)],
              ['📱 E-Wallet Effect', formatSignedMoney(close.prepaidLoadEwallet)],
            ]}
          />
        </Section>
      )}
      <Section title="Cash Drawer">
        <Figures result={close.expectedCash !== undefined} figures={cashFigures(close)} />
      </Section>
      {hasEwallet && (
        <Section title={`📱 E-Wallet Drawer${account}`}>
          <Figures result={close.expectedEwallet !== undefined} figures={ewalletFigures(close)} />
        </Section>
      )}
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

function salesFigures(close: Snapshot): Figure[] {
  const { cashSales = 0, ewalletSales = 0, totalSales = 0 } = close;
  const sold = (label: string, amount: number, orders?: number): Figure => [
    label,
    formatMoney(amount),
    orders === undefined ? undefined : countOf(orders, 'order'),
  ];
  const paid: Record<PaymentPart, Figure> = {
    cash: sold('💵 Cash Sales', cashSales, close.cashOrderCount),
    ewallet: sold('📱 E-Wallet Sales', ewalletSales, close.ewalletOrderCount),
    // How many they were is not kept: a sale that was paid in two ways counts in both above.
    credit: sold('📒 Credit Sales', Math.max(0, totalSales - cashSales - ewalletSales)),
  };
  return [...Object.values(paid), sold('📊 Total Sales', totalSales, close.totalOrderCount)];
}

function remittanceFigures(close: Snapshot): Figure[] {
  const { remittanceCashIn, remittanceCashOut } = close;
  const fee: Figure = ['💼 Service Fee', formatMoney(close.remittanceFees)];
  if (remittanceCashIn === undefined || remittanceCashOut === undefined) {
    return [
      ['Cash Effect', formatSignedMoney(close.remittanceCash)],
      ['E-Wallet Effect', formatSignedMoney(close.remittanceEwallet)],
      fee,
    ];
  }
  return [
    ['↑ Cash In', formatMoney(remittanceCashIn), '+cash · −e-wallet'],
    ['↓ Cash Out', formatMoney(remittanceCashOut), '−cash · +e-wallet'],
    fee,
  ];
}

const tile = (label: string, amount?: number): Figure => [label, formatSignedMoney(amount)];

function cashFigures(close: Snapshot): Figure[] {
  const { expenseTotal, nonExpenseAdjustmentTotal, expectedCash } = close;
  const opening = tile('Opening Cash', close.openAmount);
  // Nobody counted, so nobody worked out what should be there.
  if (expectedCash === undefined && close.totalSales === undefined) return [opening];
  const entries =
    expenseTotal === undefined || nonExpenseAdjustmentTotal === undefined
      ? [tile('± Adjustments', close.adjustmentTotal)]
      : [tile('± Pay In/Out', nonExpenseAdjustmentTotal), tile('− Expenses', -expenseTotal)];
  return [opening, tile('+ Cash Sales', close.cashSales), ...entries, tile('= Expected Cash', expectedCash)];
}

function ewalletFigures(close: Snapshot): Figure[] {
  const { pureEwalletAdjustmentTotal, remittanceFeesEwallet, prepaidLoadEwallet = 0, remittanceEwallet = 0 } = close;
  const { expectedEwallet } = close;
  const opening = tile('Opening E-Wallet', close.openEwalletAmount);
  if (expectedEwallet === undefined && close.totalSales === undefined) return [opening];
  const entries =
    pureEwalletAdjustmentTotal === undefined || remittanceFeesEwallet === undefined
      ? [tile('± Adjustments', close.ewalletAdjustmentTotal)]
      : [
          tile('± E-Wallet Pay In/Out', pureEwalletAdjustmentTotal),
          tile('📱 Load / Remittance', prepaidLoadEwallet + remittanceEwallet - remittanceFeesEwallet),
        ];
  return [
    opening,
    tile('+ E-Wallet Sales', close.ewalletSales),
    ...entries,
    tile('= Expected E-Wallet', expectedEwallet),
  ];
}

function CountedCash({ close: { denomCounts = {}, actualCash, variance = 0 } }: { close: Snapshot }) {
  const counted = countedPieces(denomCounts);
  if (counted.length === 0 && actualCash === undefined) return null;
  return (
    <Section title={counted.length > 0 ? 'Denomination Count' : 'Cash Count'}>
      <div className="grid grid-cols-2 gap-x-8 gap-y-4 phone:grid-cols-1">
        {byKind(counted).map(([title, denominations]) => (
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

function Outcome({ label = '', variance: stored }: { label?: string; variance: number }) {
  // Older reports have the noise of their sums.
  const variance = toCentavos(stored) / 100;
  return (
    <div className={cx('flex items-baseline justify-between gap-3', varianceTone(variance))}>
      <span className="font-medium">
        {label}
        {varianceWords(variance)}
      </span>
      <span className="money font-semibold">{formatEffect(variance)}</span>
    </div>
  );
}

function CountedAccounts({ accounts = [] }: { accounts?: ClosingReportSnapshot['ewalletAccounts'] }) {
  const counted = accounts.filter(({ actual }) => actual != null);
  if (counted.length === 0) return null;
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
