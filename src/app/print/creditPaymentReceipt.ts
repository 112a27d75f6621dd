/*
 * Builds the receipt for a customer who pays off debt, and prints it. printUtangPaymentReceipt
 * sends to printHtml what utangPaymentReceipt returns, so the latter also serves where only the
 * HTML is needed.
 */
import { html } from '../../domain/html.ts';
import { receiptDividerRowHtml, receiptMoneyHtml, receiptRowHtml, rollDocument } from './paper.ts';
import { balanceRow } from './paymentRows.ts';
import { printHtml } from './printHtml.ts';

/** The payment of a debt ("utang") on a receipt. */
export interface UtangPaymentReceiptData {
  storeName: string;
  storeTin?: string;
  /**
   * Printed as it is, so the caller has to format it.
   */
  dateStr: string;
  customerName: string;
  customerPhone?: string;
  amount: number;
  paymentMethod: 'cash' | 'ewallet';
  ewalletProvider?: string | null;
  ewalletRef?: string | null;
  cashierName: string;
  note?: string | null;
  /** Negative if the customer paid more than they owed. */
  newBalance: number;
}

export function printUtangPaymentReceipt(payment: UtangPaymentReceiptData): void {
  printHtml(utangPaymentReceipt(payment));
}

/**
 * Optional parts (tax number, phone, note) leave no empty row if they are missing or empty. The
 * new balance is taken as given and not worked out from the amount.
 */
export function utangPaymentReceipt(payment: UtangPaymentReceiptData): string {
  const { storeName, storeTin, dateStr, customerName, customerPhone, cashierName, note } = payment;
  const body = html`
<h1>${storeName}</h1>
${storeTin && html`<p>${storeTin}</p>`}
<p>${dateStr}</p>
<div class="box heading">UTANG PAYMENT</div>
<table>
${receiptDividerRowHtml()}
${receiptRowHtml('Customer', html`<b>${customerName}</b>`)}
${customerPhone && receiptRowHtml('Phone', customerPhone)}
${receiptDividerRowHtml()}
${receiptRowHtml('Amount Paid', receiptMoneyHtml(payment.amount), 'total')}
${receiptRowHtml('Method', paidBy(payment))}
${receiptRowHtml('Accepted by', html`<b>${cashierName}</b>`)}
${note && receiptRowHtml('Note', note)}
${receiptDividerRowHtml()}
${balanceRow('Remaining Balance', payment.newBalance, receiptMoneyHtml)}
</table>
<p class="apart">Salamat sa pagbabayad!</p>`;
  return rollDocument('Payment Receipt', body);
}

/**
 * Provider and reference are ignored for cash. An e-wallet payment without a provider but with
 * reference 123 gives "E-Wallet #123".
 */
function paidBy({ paymentMethod, ewalletProvider, ewalletRef }: UtangPaymentReceiptData): string {
  if (paymentMethod === 'cash') return 'Cash';
  return (ewalletProvider || 'E-Wallet') + (ewalletRef ? ` #${ewalletRef}` : '');
}
