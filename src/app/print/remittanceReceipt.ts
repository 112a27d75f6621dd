import { formatDateTimeWithSeconds } from '../../domain/dates.ts';
import { html } from '../../domain/html.ts';
import { pesos } from '../../domain/money.ts';
import { nameInitials } from '../../domain/people.ts';
import { type RemittanceTransaction, remittanceTotal } from '../../domain/register/remittance.ts';
import { code128Svg } from './barcode.ts';
import { receiptDividerRowHtml, receiptLineHtml, receiptRowHtml, rollDocument } from './paper.ts';
import { printHtml } from './printHtml.ts';

export function printRemittanceReceipt(
  transaction: RemittanceTransaction,
  storeName?: string,
  storeTin?: string,
): void {
  printHtml(remittanceReceipt(transaction, storeName, storeTin));
}

export function remittanceReceipt(transaction: RemittanceTransaction, storeName = 'Orvek POS', storeTin = ''): string {
  const { txnNumber, direction, platform, amount, serviceFee, status, notes, cashierName } = transaction;
  const row = (label: string, value?: string | null) => value && receiptRowHtml(label, value);
  const body = html`
<h1>${storeName}</h1>
${storeTin && html`<p>${storeTin}</p>`}
<p>${formatDateTimeWithSeconds(transaction.createdAt)}</p>
<p class="title apart">-- REMITTANCE RECEIPT --</p>
<p class="direction">[ ${direction === 'receive' ? 'RECEIVE' : 'SEND'} ]</p>
<table>
${receiptDividerRowHtml()}
${receiptRowHtml('Platform', platform)}
${receiptDividerRowHtml()}
${row('Sender', transaction.senderName)}
${row('Sender Contact', transaction.senderContact)}
${row('Recipient', transaction.recipientName)}
${row('Recipient Contact', transaction.recipientContact)}
${receiptRowHtml('Account/No.', transaction.recipientAccount)}
${receiptDividerRowHtml()}
${receiptRowHtml('Send Amount', pesos(amount))}
${receiptRowHtml('Service Fee', pesos(serviceFee))}
${receiptRowHtml('TOTAL COLLECTED', pesos(remittanceTotal(transaction)), 'total')}
${receiptDividerRowHtml()}
${receiptRowHtml('Cust. Paid Via', transaction.customerPaymentMethod === 'ewallet' ? 'E-WALLET' : 'CASH')}
${receiptRowHtml('Reference No.', transaction.referenceNumber ?? '')}
${cashierName && receiptRowHtml('Cashier', nameInitials(cashierName))}
${status && status !== 'completed' && receiptRowHtml('Status', status.toUpperCase())}
${notes && receiptLineHtml(`Note: ${notes}`, 'ref')}
</table>
<p class="apart">Thank you!</p>
${code128Svg(txnNumber)}
<p class="ref">${txnNumber}</p>`;
  return rollDocument(
    'Remittance Receipt',
    body,
    undefined,
    '.direction { font-size: 8pt; font-weight: 700; letter-spacing: 2px; }',
  );
}
