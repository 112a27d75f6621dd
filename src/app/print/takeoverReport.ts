import { formatPrintedDateTime } from '../../domain/dates.ts';
import { html } from '../../domain/html.ts';
import { formatMoney } from '../../domain/money.ts';
import type { Supervisor } from '../../domain/people.ts';
import type { TakeoverCloseSnapshot } from '../../domain/register/closingReport.ts';
import type { CashFund } from '../../domain/register/register.ts';
import type { PaidPart } from '../../domain/sales/orders.ts';

/** The report of a take-over close, when somebody else closes the register of a cashier. */
export function takeoverReportHtml({
  fund,
  snapshot,
  supervisor,
}: {
  fund: Pick<CashFund, 'userName' | 'openTime'>;
  snapshot: TakeoverCloseSnapshot;
  supervisor?: Supervisor;
}): string {
  const { opening, sales, expected, actual, variance, ewalletAccounts } = snapshot;
  const isSeveral = ewalletAccounts.length > 1;
  const sold: Record<PaidPart, Row> = {
    cash: ['Cash Sales', sales.cash],
    ewallet: ['E-Wallet Sales', sales.ewallet],
  };
  const rows: Row[] = [
    ['Opening Cash', opening.cash],
    ...Object.values(sold),
    ['Credit Payments (cash)', snapshot.utangPayments.cash],
    ['Adjustments', snapshot.adjustments.cash],
    ['Expected Cash', expected.cash],
    ['Actual Cash (counted)', actual.cash],
    ['Variance (cash)', variance.cash],
    ...(isSeveral ? ewalletAccounts.flatMap(accountRows) : [accountRow(snapshot)]),
    [isSeveral ? 'Total Expected E-Wallet' : 'Expected E-Wallet', expected.ewallet],
    [isSeveral ? 'Actual E-Wallet (total)' : 'Actual E-Wallet', actual.ewallet],
    ['Variance (e-wallet)', variance.ewallet],
  ];
  return html`<h2>Take-Over Close — ${fund.userName}</h2>
<p><b>Opened:</b> ${fund.openTime ? formatPrintedDateTime(fund.openTime) : '—'}</p>
<p><b>Closed (take-over):</b> ${formatPrintedDateTime(Date.now())}</p>
<table>
${rows.map(
  ([label, value]) =>
    value !== null &&
    html`<tr><td>${label}</td><td>${typeof value === 'number' ? formatMoney(value) : value}</td></tr>\n`,
)}</table>
<p><b>Cashier (signed):</b> ${fund.userName}</p>
${supervisor && html`<p><b>Supervisor (approved):</b> ${supervisor.fullName || supervisor.username} (${supervisor.role})</p>`}`.toString();
}

type Row = [label: string, value: number | string | null];

const accountRow = ({ ewalletAccountLabel }: TakeoverCloseSnapshot): Row => ['E-Wallet Account', ewalletAccountLabel];

function accountRows({ accountLabel, expected, actual, variance }: TakeoverCloseSnapshot['ewalletAccounts'][number]) {
  const name = accountLabel || 'E-Wallet';
  const rows: Row[] = [
    [`${name} — Expected`, expected],
    [`${name} — Actual`, actual],
    [`${name} — Variance`, variance],
  ];
  return rows;
}
