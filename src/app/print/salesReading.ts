import { formatPrintedDateTime } from '../../domain/dates.ts';
import { html, type Markup } from '../../domain/html.ts';
import { formatMoney } from '../../domain/money.ts';
import { countOf } from '../../domain/numbers.ts';
import { nameInitials } from '../../domain/people.ts';
import { type SessionReading, Z_NUMBER_PLACEHOLDER } from '../../domain/register/zReading.ts';
import type { PaymentPart } from '../../domain/sales/orders.ts';
import type { PosSettings } from '../../domain/store/settings.ts';
import { receiptDividerRowHtml, receiptHeadingRowHtml, rollDocument, receiptRowHtml as row } from './paper.ts';

interface ReadingData {
  /** An X-reading shows the shift so far. A Z-reading ends the day and has a number. */
  kind: 'X' | 'Z';
  reading: SessionReading;
  openTime: string | null;
  cashierName: string;
  settings?: PosSettings;
  /** The machine identification number of a registered till. Z-readings are numbered across the shop. */
  min?: string | null;
}

/** An X- or Z-reading of a register, in the form that the tax office requires. */
export function salesReading({ kind, reading, openTime, cashierName, settings, min }: ReadingData): string {
  const now = formatPrintedDateTime(Date.now());
  const isZ = kind === 'Z';
  // The shop may have entered these only for its invoices, under BIR Compliance.
  const tin = settings?.storeTin || settings?.birTin;
  const address = settings?.storeAddress || settings?.birAddress;
  const body = html`
<h1>${settings?.storeName ?? 'Orvek POS'}</h1>
${tin && html`<p>TIN: ${tin}</p>`}
${min && html`<p>MIN: ${min}</p>`}
${address && html`<p>${address}</p>`}
${settings?.storeContact && html`<p>${settings.storeContact}</p>`}
<p class="title">${kind}-READING REPORT</p>
${isZ ? html`<p class="title">${Z_NUMBER_PLACEHOLDER}</p>` : html`<p class="small">Mid-shift reading — register remains open</p>`}
<p>${now}</p>
<table>
${receiptDividerRowHtml()}
${row('Session Opened', openTime ? formatPrintedDateTime(openTime) : '—')}
${row(isZ ? 'Session Closed' : 'Reading Taken', now)}
${row('Cashier', cashierName.trim() ? nameInitials(cashierName) : cashierName)}
${figureRows(reading, settings)}
${receiptDividerRowHtml()}
</table>
${
  isZ
    ? html`<p class="small">This Z-reading marks the closing of the day's transactions.<br>Keep this receipt for BIR audit purposes.</p>`
    : html`<p class="small">This is a read-only mid-shift snapshot. It does not close the register or advance the Z-reading sequence.</p>`
}`;
  return rollDocument(`${kind} Report`, body);
}

function figureRows(reading: SessionReading, settings?: PosSettings): Markup {
  const { voidCount, creditSales, utangPaymentsTotal, refundsTotal } = reading;
  const vat = `VAT (${Number(settings?.vatRate ?? 12)}% ${settings?.vatType === 'exclusive' ? 'exclusive' : 'inclusive'})`;
  const paid: Record<PaymentPart, Markup | false> = {
    cash: row('Cash', formatMoney(reading.cashSales)),
    ewallet: row('E-Wallet', formatMoney(reading.ewalletSales)),
    credit: creditSales > 0 && row('Credit', formatMoney(creditSales)),
  };
  return html`
${section('Receipt Range')}
${row('Beginning OR #', reading.beginRef)}
${row('Ending OR #', reading.endRef)}
${row('Total Transactions', String(reading.transactionCount))}
${section('Session Sales')}
${row('Gross Sales', formatMoney(reading.grossSales))}
${row('Less: Refunds', `-${formatMoney(refundsTotal)}`)}
${row('NET SALES', formatMoney(reading.netSales), 'strong')}
${voidCount > 0 && row(`Voided (excluded above), ${countOf(voidCount, 'txn')}`, formatMoney(reading.voidsTotal))}
${reading.takenBackOfEarlier !== 0 && row('Refunds/voids of earlier shifts', `-${formatMoney(reading.takenBackOfEarlier)}`)}
${section(refundsTotal === 0 ? 'VAT Breakdown' : 'VAT before refunds')}
${row('VATable Sales', formatMoney(reading.vatableSales))}
${row('VAT-Exempt Sales', formatMoney(reading.vatExemptSales))}
${row('Zero-Rated Sales', formatMoney(reading.zeroRatedSales))}
${row(vat, formatMoney(reading.vatAmount))}
${section('Payment Breakdown')}
${Object.values(paid)}
${utangPaymentsTotal > 0 && row('Credit Payments In', formatMoney(utangPaymentsTotal))}
${section('Cumulative-to-Date')}
${row('Lifetime Orders', String(reading.lifetimeOrderCount))}
${row('Lifetime Refunds', formatMoney(reading.lifetimeRefunds))}
${row('GRAND TOTAL', formatMoney(reading.grandTotal), 'strong')}
${reading.lacksOtherDevices && receiptHeadingRowHtml('Only sales known to this device')}`;
}

const section = (title: string) => html`${receiptDividerRowHtml()}${receiptHeadingRowHtml(title)}`;
