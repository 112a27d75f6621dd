import { formatDay } from '../../domain/dates.ts';
import { html, type Markup } from '../../domain/html.ts';
import { numberOrZero, sum } from '../../domain/numbers.ts';
import { orderStatusLabel, paymentMethodLabel, paymentStatusLabel } from '../../domain/purchasing/labels.ts';
import { totalOf } from '../../domain/purchasing/orderTotals.ts';
import type { PurchaseOrder } from '../../domain/purchasing/purchaseOrders.ts';
import { costSoFar, type ShownLine, shownLines } from '../../domain/purchasing/receivedGoods.ts';
import { piecesPerUnit } from '../../domain/purchasing/receiving.ts';
import { a4Document, listTable } from './list.ts';
import {
  receiptDividerRowHtml,
  receiptHeadingRowHtml,
  receiptLineHtml,
  receiptMoneyHtml,
  receiptRowHtml,
  rollDocument,
} from './paper.ts';
import { printHtml, printToPdf } from './printHtml.ts';

/** The paper formats for purchase orders. */
export const PO_PRINT_FORMATS = { '58mm': '58mm Thermal', '80mm': '80mm Thermal', a4: 'A4', pdf: 'Save as PDF' };
export type PoPrintFormat = keyof typeof PO_PRINT_FORMATS;

/** Prints an order or saves it as a PDF. Returns the reason if saving failed. */
export async function printPurchaseOrder(
  order: PurchaseOrder,
  storeName: string,
  storeTin: string,
  format: PoPrintFormat,
): Promise<string | undefined> {
  if (format === '58mm') printHtml(buildPurchaseOrderHtml58(order, storeName, storeTin));
  else if (format === '80mm') printHtml(buildPurchaseOrderHtml80(order, storeName, storeTin));
  else if (format === 'a4') printHtml(buildPurchaseOrderHtmlA4(order, storeName, storeTin));
  else {
    const page = buildPurchaseOrderHtmlA4(order, storeName, storeTin);
    const { success, canceled, error } = await printToPdf(page, `${order.poNumber}.pdf`);
    if (!success && !canceled) return `Couldn't save PDF: ${error || 'unknown error'}`;
  }
  return undefined;
}

const peso = (amount: unknown) => receiptMoneyHtml(numberOrZero(amount), '₱');

/** The rows between the goods and the total: discount and charges. */
function sumsOf(order: PurchaseOrder, labelLength: number) {
  const { discountType, discountAmount, extraCharges } = order;
  const subtotal = sum(shownLines(order), ({ amount }) => amount);
  const { discount, charges } = totalOf(subtotal, order);
  if (discount <= 0 && charges <= 0) return [];
  const rows: [label: string, amount: Markup][] = [['Subtotal', peso(subtotal)]];
  if (discount > 0) {
    rows.push([discountType === 'percent' ? `Discount (${discountAmount}%)` : 'Discount', peso(-discount)]);
  }
  for (const { label, amount } of extraCharges.filter((charge) => numberOrZero(charge.amount) > 0)) {
    rows.push([label.slice(0, labelLength) || 'Charge', html`+${peso(amount)}`]);
  }
  return rows;
}

/** The unit of a line on receipt paper, such as "cases", and its pack size after the name, such as " x12". */
function unitOf(line: ShownLine): { unit: string; packs: string } {
  if (line.orderMode !== 'wholesale') return { unit: 'pcs', packs: '' };
  const packs = piecesPerUnit(line);
  if (packs <= 1) return { unit: line.wholesaleUnit || 'unit', packs: '' };
  return { unit: (line.received ?? line.quantity) === 1 ? 'case' : 'cases', packs: ` x${packs}` };
}

/** Whether a product has several lines, for example one in pieces and one in cases. */
const isInSeveralLines = ({ items }: PurchaseOrder, { productId }: ShownLine) =>
  items.filter((line) => line.productId === productId).length > 1;

const row = (label: string, value: string | null | undefined) => value && receiptRowHtml(label, value);
const day = (instant: string | null) => instant && formatDay(instant);

/** The order for 58 mm paper, with the quantities below the product names. */
export function buildPurchaseOrderHtml58(order: PurchaseOrder, storeName: string, storeTin: string): string {
  const { poNumber, paymentType, createdByName, receivedByName, receivedAt, notes } = order;
  const body = html`
<h1>${storeName}</h1>
${storeTin && html`<p>TIN: ${storeTin}</p>`}
<p class="title">PURCHASE ORDER</p>
<table>
${receiptDividerRowHtml()}
${receiptRowHtml('PO No.:', poNumber, 'strong')}
${receiptRowHtml('Status:', orderStatusLabel(order.status))}
${receiptRowHtml('Supplier:', order.supplier)}
${row('Contact:', order.supplierContact)}
${row('Order Date:', day(order.orderDate))}
${row('Exp. Delivery:', day(order.expectedDeliveryDate))}
${order.items.length > 0 && html`${receiptDividerRowHtml()}${receiptHeadingRowHtml('Items')}`}
${shownLines(order).map((line) => {
  const { received, amount } = line;
  const { unit, packs } = unitOf(line);
  const counted =
    received === undefined ? `Qty:${line.quantity} ${unit}` : `Ord:${line.quantity} ${unit} Rcv:${received} ${unit}`;
  return html`${receiptLineHtml(html`<b>${line.productName}${packs}</b>`)}
${receiptRowHtml(html`${counted} @${peso(line.unitCost)}`, html`<b>${peso(amount)}</b>`)}`;
})}
${receiptDividerRowHtml()}
${sumsOf(order, 28).map(([label, amount]) => receiptRowHtml(`${label}:`, amount))}
${receiptRowHtml('TOTAL COST', peso(costSoFar(order)), 'total')}
${receiptDividerRowHtml()}
${receiptRowHtml('Payment:', paymentStatusLabel(order.paymentStatus))}
${row('Pay Type:', paymentType && paymentMethodLabel(paymentType))}
${row('Reference:', order.paymentReference)}
${receiptDividerRowHtml()}
${receiptRowHtml('Ordered by:', createdByName || '—')}
${receiptRowHtml('Date:', formatDay(order.createdAt))}
${row('Received by:', receivedByName)}
${row('Date:', receivedByName && day(receivedAt))}
${notes && html`${receiptDividerRowHtml()}${receiptLineHtml(html`<b>Notes:</b> ${notes}`)}`}
${receiptDividerRowHtml()}
</table>
<p>${poNumber}</p>`;
  return rollDocument(poNumber, body, 58);
}

/** The order for 80 mm paper, with the goods in a table. */
export function buildPurchaseOrderHtml80(order: PurchaseOrder, storeName: string, storeTin: string): string {
  const { poNumber, paymentType, notes } = order;
  const body = html`
<h1>${storeName}</h1>
${storeTin && html`<p>TIN: ${storeTin}</p>`}
<p class="box heading">PURCHASE ORDER</p>
<table>
${receiptRowHtml('PO No.:', poNumber, 'strong')}
${receiptRowHtml('Status:', orderStatusLabel(order.status))}
${receiptRowHtml('Supplier:', order.supplier)}
${row('Order Date:', day(order.orderDate))}
${row('Exp. Delivery:', day(order.expectedDeliveryDate))}
${
  order.items.length > 0 &&
  html`${receiptDividerRowHtml()}
${receiptRowHtml('Item', 'Total', 'strong')}
${receiptDividerRowHtml('solid')}`
}
${shownLines(order).map((line) => {
  const { received, amount } = line;
  const { unit, packs } = unitOf(line);
  const counted = received === undefined ? `${line.quantity} ${unit}` : `Ord:${line.quantity} Rcv:${received} ${unit}`;
  return receiptRowHtml(
    html`${line.productName}${packs}<br><span class="small">${counted} @${peso(line.unitCost)}</span>`,
    html`<b>${peso(amount)}</b>`,
  );
})}
${receiptDividerRowHtml()}
${sumsOf(order, 30).map(([label, amount]) => receiptRowHtml(label, amount))}
${receiptRowHtml('TOTAL COST', peso(costSoFar(order)), 'total')}
${receiptDividerRowHtml()}
${receiptRowHtml('Payment', paymentStatusLabel(order.paymentStatus))}
${row('Pay Type', paymentType && paymentMethodLabel(paymentType))}
${row('Reference', order.paymentReference)}
${receiptRowHtml('Ordered by', order.createdByName || '—')}
${row('Received by', order.receivedByName)}
${notes && html`${receiptDividerRowHtml()}${receiptLineHtml(html`<b>Notes:</b> ${notes}`)}`}
${receiptDividerRowHtml()}
</table>
<p>${poNumber}</p>`;
  return rollDocument(poNumber, body, 80);
}

/** The order on A4, to sign and to send to the supplier. */
export function buildPurchaseOrderHtmlA4(order: PurchaseOrder, storeName: string, storeTin: string): string {
  const { createdByName, receivedByName, notes } = order;
  const body = html`
<div class="two">
${factsHtml([
  ['PO No.:', order.poNumber],
  ['Status:', html`<span class="badge">${orderStatusLabel(order.status)}</span>`],
  ['Order Date:', day(order.orderDate)],
  ['Expected Del.:', day(order.expectedDeliveryDate)],
  ['Received:', day(order.receivedAt)],
])}
${factsHtml([
  ['Supplier:', order.supplier],
  ['Contact:', order.supplierContact],
  ['Ordered by:', createdByName || '—'],
  ['Received by:', receivedByName],
  ['Date:', formatDay(order.createdAt)],
])}
</div>
${
  order.items.length > 0 &&
  listTable(shownLines(order), [
    {
      name: 'Product',
      cell: (line) => html`${line.productName}${isInSeveralLines(order, line) ? unitOf(line).packs : ''}`,
    },
    { name: 'Qty Ordered', number: true, cell: ({ quantity }) => quantity },
    { name: 'Qty Received', number: true, cell: ({ received }) => received ?? '—' },
    { name: 'Unit Cost', number: true, cell: ({ unitCost }) => peso(unitCost) },
    { name: 'Total', number: true, cell: ({ amount }) => html`<b>${peso(amount)}</b>` },
  ])
}
<table class="totals">
${sumsOf(order, 30).map(([label, amount]) => html`<tr><td>${label}</td><td class="n">${amount}</td></tr>`)}
<tr class="most"><td>TOTAL COST</td><td class="n">${peso(costSoFar(order))}</td></tr>
</table>
<h2>Payment</h2>
<p>Status <b>${paymentStatusLabel(order.paymentStatus)}</b></p>
${paymentsOf(order).map((payment) => html`<p>${payment}</p>`)}
${notes && html`<div class="note"><b>Notes:</b><p>${notes}</p></div>`}
<div class="signs"><div>Prepared by: ${createdByName}</div><div>Received by: ${receivedByName}</div></div>`;
  const head = {
    shop: storeName,
    under: storeTin && `TIN: ${storeTin}`,
    title: 'PURCHASE ORDER',
    fileName: order.poNumber,
  };
  return a4Document(head, body, '.two { margin-bottom: 14px } .facts { margin: 0 } .note p { white-space: pre-line }');
}

function factsHtml(facts: [label: string, value: string | Markup | null][]): Markup {
  const known = facts.filter(([, value]) => value);
  return html`<dl class="facts">${known.map(([label, value]) => html`<dt>${label}</dt><dd>${value}</dd>`)}</dl>`;
}

function paymentsOf({ paymentSplits, paymentType, paymentReference }: PurchaseOrder): Markup[] {
  const referenced = (reference?: string | null) => reference && ` (#${reference})`;
  if (paymentSplits.length === 0) {
    return paymentType ? [html`Pay Type <b>${paymentMethodLabel(paymentType)}</b>${referenced(paymentReference)}`] : [];
  }
  return paymentSplits.map(
    ({ type, amount, reference }, at) =>
      html`Payment ${at + 1} <b>${paymentMethodLabel(type)}</b>${referenced(reference)} — ${peso(amount)}`,
  );
}
