import { shopFormat } from '../../domain/dates.ts';
import { html, type Markup } from '../../domain/html.ts';
import { toCentavos } from '../../domain/money.ts';
import { type BirInvoiceInfo, type InvoiceTemplate, invoiceNumberText } from '../../domain/sales/invoices.ts';
import { invoiceVat, nameWithPack, type ReceiptData, type ReceiptItem } from '../../domain/sales/receipt.ts';
import { compareNames } from '../../domain/texts.ts';
import { receiptDividerRowHtml, receiptLineHtml, receiptMoneyHtml, receiptRowHtml, rollDocument } from './paper.ts';
import { paymentRows } from './paymentRows.ts';
import { printHtml } from './printHtml.ts';
import { reprintStampHtml, voidStampHtml } from './stamps.ts';

type InvoiceKind = 'VAT' | 'NON-VAT';

/** Callbacks for the result of printing. */
interface PrintOutcome {
  onFailed?(): void;
  onPrinted?(): void;
}

type PrintInvoice = (receipt: ReceiptData, info: BirInvoiceInfo, outcome?: PrintOutcome) => void;

const printAs =
  (kind: InvoiceKind): PrintInvoice =>
  (receipt, info, { onFailed, onPrinted } = {}) =>
    printHtml(birInvoiceDocument(receipt, info, kind), onFailed, onPrinted);

export const printBirVatInvoice = printAs('VAT');
export const printBirNonVatInvoice = printAs('NON-VAT');
/** The print functions by invoice template. */
export const printInvoice: Record<InvoiceTemplate, PrintInvoice> = {
  bir_vat: printBirVatInvoice,
  bir_nonvat: printBirNonVatInvoice,
};

/** A sales invoice, for a terminal that is registered with the tax office. */
export function birInvoiceDocument(receipt: ReceiptData, info: BirInvoiceInfo, kind: InvoiceKind): string {
  const body = html`
${head(info, kind)}
${voidStampHtml(receipt)}
${reprintStampHtml(receipt)}
<table>
${receiptDividerRowHtml()}
${timeOfSale(receipt)}
${receipt.cashierInitials && receiptRowHtml('Cashier', receipt.cashierInitials)}
${receipt.refNumber && receiptRowHtml('Ref', receipt.refNumber)}
${receiptDividerRowHtml()}
${['Customer:', 'Address:', 'TIN:'].map((label) => receiptLineHtml(html`${label}<span></span>`, 'by-hand'))}
${receiptDividerRowHtml()}
${[...receipt.items].sort(compareNames).map(itemRows)}
${sums(receipt)}
${kind === 'VAT' && vatRows(receipt)}
${receiptDividerRowHtml('solid')}
${receiptRowHtml('TOTAL AMOUNT DUE', birMoneyHtml(receipt.total), 'total')}
${paymentRows(receipt, birMoneyHtml, cashRows)}
</table>
${kind === 'NON-VAT' && html`<div class="box"><b>THIS DOCUMENT IS NOT VALID FOR<br>CLAIM OF INPUT TAX</b></div>`}
<div class="rule"></div>
<p class="small">Software: Orvek POS</p>
${info.vendorAccred && html`<p class="small">Vendor Accred: ${info.vendorAccred}</p>`}
<p class="small sign">Cashier Signature</p>
<p class="small apart"><b>— THANK YOU FOR YOUR BUSINESS —</b></p>`;
  return rollDocument(`BIR Sales Invoice (${kind})`, body, undefined, BY_HAND);
}

/** The CSS for lines that people fill in by hand. */
const BY_HAND = `
.by-hand { display: flex; gap: 1mm; padding-top: 2.5mm; }
.by-hand span { flex: 1; border-bottom: 1px solid #000; }
`;

/** An amount in pesos, whatever the shop's currency symbol is. */
const birMoneyHtml = (amount: number) => receiptMoneyHtml(amount, '₱');

function head(info: BirInvoiceInfo, kind: InvoiceKind): Markup {
  const registration = [
    `${kind === 'VAT' ? 'VAT' : 'Non-VAT'} Reg. TIN: ${info.tin}`,
    `MIN: ${info.min}`,
    `S/N: ${info.serial}`,
    `PTU No: ${info.ptuNumber}`,
    info.validUntil && `Valid until: ${info.validUntil}`,
  ];
  return html`
<h1>${info.businessName}</h1>
${info.ownerName && html`<p class="small">Owned by: ${info.ownerName}</p>`}
<p class="small">${info.address}</p>
${registration.map((line) => line && html`<p class="small">${line}</p>`)}
<div class="solid"></div>
<p class="title">SALES INVOICE</p>
<p>SI No: ${invoiceNumberText(info.siNumber)}</p>`;
}

function timeOfSale(receipt: ReceiptData): Markup[] {
  const soldAt = new Date(receipt.soldAt);
  return [receiptRowHtml('Date', day.format(soldAt)), receiptRowHtml('Time', timeOfDay.format(soldAt))];
}

const day = shopFormat('en-PH');
const timeOfDay = shopFormat('en-PH', { hour: '2-digit', minute: '2-digit', second: '2-digit' });

function itemRows(item: ReceiptItem): Markup {
  const { qty, unitPrice, subtotal, discNote } = item;
  return html`
${receiptLineHtml(html`<b>${nameWithPack(item)}</b>`)}
<tr><td class="in">${qty} × ${birMoneyHtml(unitPrice)}</td><td><b>${birMoneyHtml(subtotal)}</b></td></tr>
${discNote && receiptLineHtml(`★ ${discNote}`, 'star')}`;
}

/** The rows for subtotal and discount. False without a discount. */
function sums({ subtotal, total, discountTotal = 0 }: ReceiptData): Markup | false {
  const lowered = toCentavos(subtotal ?? total) - toCentavos(total);
  // Compute the discount from the rounded total, so that the rows add up: ₱349.50 − ₱10.49 = ₱339.01.
  const discount = lowered ? lowered / 100 : discountTotal;
  const rows = [
    subtotal !== undefined && lowered !== 0 && receiptRowHtml('Subtotal', birMoneyHtml(subtotal)),
    toCentavos(discountTotal) > 0 && receiptRowHtml('Less: Discount', birMoneyHtml(-discount)),
  ];
  return rows.some(Boolean) && html`${receiptDividerRowHtml()}${rows}`;
}

function vatRows(receipt: ReceiptData): Markup {
  const { vatRate = 12, vatExemptSales = 0, zeroRatedSales = 0 } = receipt;
  const { vatableSales, tax } = invoiceVat(receipt);
  return html`
${receiptDividerRowHtml()}
${receiptRowHtml('VATable Sales', birMoneyHtml(vatableSales))}
${receiptRowHtml('VAT-Exempt Sales', birMoneyHtml(vatExemptSales))}
${receiptRowHtml('Zero-Rated Sales', birMoneyHtml(zeroRatedSales))}
${receiptRowHtml(`VAT (${vatRate}%)`, birMoneyHtml(tax))}`;
}

function cashRows(receipt: ReceiptData): Markup[] {
  return [
    receiptRowHtml('Cash Tendered', birMoneyHtml(receipt.cashReceived ?? 0)),
    receiptRowHtml('Change', birMoneyHtml(receipt.changeDue ?? 0), 'strong'),
  ];
}
