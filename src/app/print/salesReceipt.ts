import { html, type Markup } from '../../domain/html.ts';
import { roundedDiscounts, toCentavos } from '../../domain/money.ts';
import { nameWithPack, type ReceiptData, type ReceiptItem, receiptVat } from '../../domain/sales/receipt.ts';
import { compareNames } from '../../domain/texts.ts';
import { code128Svg } from './barcode.ts';
import { receiptDividerRowHtml, receiptLineHtml, receiptMoneyHtml, receiptRowHtml, rollDocument } from './paper.ts';
import { paymentRows } from './paymentRows.ts';
import { printHtml } from './printHtml.ts';
import { reprintStampHtml, voidStampHtml } from './stamps.ts';

export function printSalesReceipt(receipt: ReceiptData, onPrintFailed: () => void): void {
  printHtml(salesReceipt(receipt), onPrintFailed);
}

export function salesReceipt(receipt: ReceiptData): string {
  const { refNumber, storeName, storeTin, dateStr, items, payMethod, cashierInitials } = receipt;
  const body = html`
<h1>${storeName}</h1>
${storeTin && html`<p>${storeTin}</p>`}
<p>${dateStr}</p>
${voidStampHtml(receipt)}
${reprintStampHtml(receipt)}
${payMethod === 'credit' && html`<div class="box heading">UTANG / ON CREDIT</div>`}
<table>
${receiptDividerRowHtml()}
${[...items].sort(compareNames).map(itemRows)}
${receiptDividerRowHtml()}
${totalRows(receipt)}
${receiptDividerRowHtml()}
${paymentRows(receipt, receiptMoneyHtml, cashRows)}
${receiptDividerRowHtml()}
${cashierInitials && receiptRowHtml('Served by', cashierInitials)}
</table>
${loyaltyBox(receipt)}
<p class="apart">Thank you for your purchase!</p>
${refNumber && html`${code128Svg(refNumber)}<p class="ref">Ref #: ${refNumber}</p>`}`;
  return rollDocument('Receipt', body);
}

function itemRows(item: ReceiptItem): Markup {
  const { qty, unitPrice, subtotal, discNote } = item;
  return html`
${receiptLineHtml(html`<b>${qty}× ${nameWithPack(item)}</b>`)}
<tr><td class="in">@ ${receiptMoneyHtml(unitPrice)}</td><td><b>${receiptMoneyHtml(subtotal)}</b></td></tr>
${discNote && receiptLineHtml(`★ ${discNote}`, 'star')}`;
}

function totalRows(receipt: ReceiptData): Markup {
  const { total, subtotal, vatRate, vatType } = receipt;
  const savings = [receipt.promoSaved ?? 0, receipt.itemDiscSaved ?? 0, receipt.orderDiscount ?? 0];
  const [promoSaved = 0, itemDiscSaved = 0, orderDiscount = 0] =
    subtotal === undefined ? savings : roundedDiscounts(subtotal, total, savings);
  const saving = (label: string, amount: number) =>
    toCentavos(amount) > 0 && receiptRowHtml(label, receiptMoneyHtml(-amount));
  const vat = receiptVat(receipt);
  return html`
${
  vatType === 'exclusive' &&
  subtotal !== undefined &&
  toCentavos(subtotal) !== toCentavos(total) &&
  receiptRowHtml('Sub-Total', receiptMoneyHtml(subtotal))
}
${saving('★ Promo Savings', promoSaved)}
${saving('Item Discounts', itemDiscSaved)}
${saving('Order Discount', orderDiscount)}
${receiptRowHtml(toCentavos(total) < 0 ? 'REFUND' : 'TOTAL', receiptMoneyHtml(total), 'total')}
${
  toCentavos(vat.tax) > 0 &&
  vatRate !== undefined &&
  html`
${vatType !== 'exclusive' && receiptRowHtml('VAT-able Sales', receiptMoneyHtml(vat.vatableSales))}
${receiptRowHtml(`VAT (${vatRate}% ${vatType ?? 'inclusive'})`, receiptMoneyHtml(vat.tax))}`
}`;
}

function cashRows({ total, cashReceived, changeDue }: ReceiptData): Markup | Markup[] {
  if (toCentavos(total) < 0) return receiptRowHtml('Refunded (cash)', receiptMoneyHtml(-total), 'strong');
  return [
    receiptRowHtml('Cash Received', receiptMoneyHtml(cashReceived ?? 0)),
    receiptRowHtml('Change', receiptMoneyHtml(changeDue ?? 0), 'strong'),
  ];
}

function loyaltyBox({ loyaltyActivity, loyaltyCustomerName, loyaltyCustomerTier }: ReceiptData): Markup {
  if (!loyaltyActivity) return html``;
  const { earned, redeemed, redeemedDollars, bonus, referral, balanceAfter } = loyaltyActivity;
  if (Math.max(earned, redeemed, bonus, referral) <= 0) return html``;
  const tier = loyaltyCustomerTier && loyaltyCustomerTier !== 'bronze' && ` · ${loyaltyCustomerTier.toUpperCase()}`;
  const worth = toCentavos(redeemedDollars) > 0 && html` (${receiptMoneyHtml(-redeemedDollars)})`;
  return html`<div class="box dashed">
<b>★ LOYALTY POINTS ★</b>
${loyaltyCustomerName && html`<p>${loyaltyCustomerName}${tier}</p>`}
${redeemed > 0 && html`<p>Redeemed: -${redeemed} pts${worth}</p>`}
${earned > 0 && html`<p>Earned: +${earned} pts</p>`}
${bonus > 0 && html`<p><b>🎂 Birthday: +${bonus} pts</b></p>`}
${referral > 0 && html`<p><b>👥 Referral: +${referral} pts</b></p>`}
<p>Balance: ${balanceAfter} pts</p>
</div>`;
}
