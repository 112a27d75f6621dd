import { html } from '../../domain/html.ts';
import { sum } from '../../domain/numbers.ts';
import type { ReceiptData, ReceiptItem } from '../../domain/sales/receipt.ts';
import { refundDifference } from '../../domain/sales/refunds.ts';
import { receiptDividerRowHtml, receiptLineHtml, receiptMoneyHtml, receiptRowHtml, rollDocument } from './paper.ts';
import { printHtml } from './printHtml.ts';
import { reprintStampHtml } from './stamps.ts';

/** The data of a refund receipt: the returned goods and the refunded money. */
export interface RefundReceiptData extends Pick<ReceiptData, 'reprintStamp'> {
  storeName: string;
  storeTin?: string;
  dateStr: string;
  originalRefNumber: string;
  items: Pick<ReceiptItem, 'qty' | 'name' | 'unitPrice' | 'subtotal'>[];
  refundTotal: number;
  /** The part of the refund that lowered the customer's debt. Unknown on a reprint. */
  takenOffDebt?: number;
}

export function printRefundReceipt(refund: RefundReceiptData): void {
  printHtml(refundReceipt(refund));
}

export function refundReceipt(refund: RefundReceiptData): string {
  const { storeName, storeTin, dateStr, originalRefNumber, items, refundTotal, takenOffDebt } = refund;
  const shared = refundDifference(
    sum(items, ({ subtotal }) => subtotal),
    refundTotal,
  );
  const body = html`
<h1>${storeName}</h1>
${storeTin && html`<p>${storeTin}</p>`}
<p>${dateStr}</p>
${reprintStampHtml(refund)}
<div class="box heading">REFUND RECEIPT</div>
<p class="small">Original: ${originalRefNumber}</p>
<table>
${receiptDividerRowHtml()}
${items.map(
  ({ qty, name, unitPrice, subtotal }) => html`
${receiptLineHtml(html`<b>${qty}× ${name}</b>`)}
<tr><td class="in">@ ${receiptMoneyHtml(unitPrice)}</td><td><b>${receiptMoneyHtml(subtotal)}</b></td></tr>`,
)}
${receiptDividerRowHtml()}
${shared && receiptRowHtml(shared.label, receiptMoneyHtml(shared.amount))}
${receiptRowHtml('TOTAL REFUND', receiptMoneyHtml(-refundTotal), 'total')}
${!!takenOffDebt && receiptRowHtml('Deducted from debt', receiptMoneyHtml(takenOffDebt))}
${receiptDividerRowHtml()}
</table>
<p>Items returned to store.</p>`;
  return rollDocument('Refund Receipt', body);
}
