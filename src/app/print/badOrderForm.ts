/*
 * Builds the printable return form for bad goods as one HTML string, for a narrow roll, a wide
 * roll or an A4 page. `badOrderForm` picks the layout: both rolls share `rollForm` and differ in
 * the function that draws a supplier, while the page uses `pageSupplier` with real tables. All
 * layouts take their amounts from the same few helpers, so subtotals and the grand total agree on
 * each paper. Typed text goes through the `html` template, which escapes it.
 */
import {
  type BadOrderFormGroup,
  type BadOrderFormItem,
  CLAIM_TYPE_LABELS,
  type ClaimReason,
  claimedValue,
  NO_SUPPLIER,
} from '../../domain/catalog/supplierReturns.ts';
import { shopFormat } from '../../domain/dates.ts';
import { html, type Markup } from '../../domain/html.ts';
import { pesos } from '../../domain/money.ts';
import { sum } from '../../domain/numbers.ts';
import { a4Document, listTable } from './list.ts';
import { receiptDividerRowHtml, receiptLineHtml, receiptRowHtml, rollDocument } from './paper.ts';

export type BadOrderPaper = '58mm' | '80mm' | 'a4';

/** The form that goes back to suppliers with bad goods. The supplier ticks the compensation and signs. */
export function badOrderForm(
  groups: readonly BadOrderFormGroup[],
  storeName = 'Orvek POS',
  storeTin = '',
  paper: BadOrderPaper = 'a4',
): string {
  // Without a TIN this stays an empty text, so that the label isn't printed alone. The date is the
  // moment of printing, not that of a claim.
  const shop = { storeName, tin: storeTin && `TIN: ${storeTin}`, date: longTime.format(new Date()) };
  if (paper === '58mm') return rollForm(shop, 'BAD ORDER / RETURN', groups, narrowSupplier, 58);
  if (paper === '80mm') return rollForm(shop, 'BAD ORDER / RETURN FORM', groups, wideSupplier, 80);
  return a4Document(
    {
      shop: storeName,
      under: shop.tin,
      title: 'BAD ORDER / RETURN FORM',
      fileName: 'Bad Order / Return Form',
      facts: [`Date: ${shop.date}`],
    },
    html`${groups.map(pageSupplier)}
<table class="totals"><tr class="most"><td>GRAND TOTAL:</td><td class="n">${pesos(totalOf(groups))}</td></tr></table>
<div class="signs"><div>Prepared by</div><div>Date</div></div>`,
    pageStyle,
  );
}

/** Gives the tables of all suppliers the same column widths. */
const pageStyle = `
.supplier { break-inside: avoid; }
.supplier table { table-layout: fixed; }
.supplier th:nth-child(1) { width: 24px; }
.supplier th:nth-child(n + 3) { width: 80px; }
.supplier th:nth-child(5) { width: 50px; }
.supplier th:nth-child(n + 6) { width: 95px; }
.action { margin-top: 10px; }
.action + .signs { grid-template-columns: 1fr 1fr 1fr; gap: 6%; margin-top: 40px; }
`;

/**
 * Created once when the module loads and used for each form.
 */
const longTime = shopFormat('en-PH', { dateStyle: 'long', timeStyle: 'short' });

/**
 * A claim of unknown value counts as 0 here, although its own line may show a dash. The form can
 * so be totaled even if a cost is missing.
 */
const subtotalOf = ({ items }: BadOrderFormGroup) => sum(items, (item) => claimedValue(item) ?? 0);
/**
 * Adds the subtotals rather than the items again, so it equals the sum of what is printed above
 * it: 77.50 and 0 give 77.50.
 */
const totalOf = (groups: readonly BadOrderFormGroup[]) => sum(groups, subtotalOf);
/**
 * Checks the type rather than the truth of the amount, so 0 is written as money and only a missing
 * amount becomes a dash.
 */
const written = (amount: number | null | undefined) => (typeof amount === 'number' ? pesos(amount) : '—');

const BAD_ORDER_REASON_LABELS: Record<ClaimReason, string> = {
  expired: 'Expired',
  damaged: 'Damaged',
  defective: 'Defective',
  other: 'Other',
};
/**
 * A reason outside the list is printed as it is, instead of as undefined. `Object.hasOwn` also
 * keeps inherited names such as "toString" from being taken for a label.
 */
const reasonOf = ({ reason }: BadOrderFormItem) =>
  Object.hasOwn(BAD_ORDER_REASON_LABELS, reason) ? BAD_ORDER_REASON_LABELS[reason] : reason;
const shortFacts = (item: BadOrderFormItem) => `${item.type === 'bad_order' ? 'BO' : 'Rtn'} / ${reasonOf(item)}`;

/**
 * The frame of both rolls. `supplier` returns the table rows of one group, so it must give `<tr>`
 * elements and not a table of its own.
 */
function rollForm(
  { storeName, tin, date }: { storeName: string; tin: string; date: string },
  title: string,
  groups: readonly BadOrderFormGroup[],
  supplier: (group: BadOrderFormGroup) => Markup,
  roll: 58 | 80,
): string {
  // Each group is followed by a divider, which also sets the last one apart from the grand total.
  // An empty TIN leaves out its whole paragraph.
  const body = html`
<h1>${storeName}</h1>
${tin && html`<p class="small">${tin}</p>`}
<div class="box"><b>${title}</b></div>
<p class="small">${date}</p>
<table>
${receiptDividerRowHtml()}
${groups.map((group) => html`${supplier(group)}${receiptDividerRowHtml()}`)}
${receiptRowHtml('GRAND TOTAL:', pesos(totalOf(groups)), 'total')}
</table>
<p class="prepared">Prepared by:</p>
<p class="sign"></p>`;
  return rollDocument('BO Form', body, roll, rollStyle);
}

/**
 * The rules for the second and fourth column must come after the one for `n + 2`: they are equally
 * specific, so the later one wins. The number columns don't shrink or grow, which leaves the rest
 * of the line to the product.
 */
const rollStyle = `
.prepared { margin-top: 8px; text-align: left; }
.supplier td { padding: 2px 0; border: solid #000; border-width: 1px 0; font-weight: 700; }
.columns td:nth-child(n + 2) { flex: none; width: 15mm; padding-left: 1mm; font-size: 7.5pt; text-align: right; white-space: nowrap; }
.columns td:nth-child(2) { width: auto; min-width: 8mm; }
.columns td:nth-child(4) { width: 17mm; }
.item { height: 3px; margin-bottom: 2px; border-bottom: 1px dotted #000; }
`;

/**
 * Stacks the facts of an item in lines, because four columns wouldn't fit this roll. Without a
 * unit cost the line with the calculation is left out. The amount after "=" is the claimed value,
 * so it can differ from the product: 12.50 × 3 = 40.00 if the claim has its own total.
 */
function narrowSupplier(group: BadOrderFormGroup): Markup {
  return html`${receiptLineHtml(html`<b>Supplier: ${group.supplierName}</b>`)}
${group.items.map((item, at) => {
  const { productName, quantity, unitCost, notes } = item;
  return html`${receiptLineHtml(html`<b>${at + 1}. ${productName}</b>`)}
${receiptLineHtml(`${shortFacts(item)} · Qty: ${quantity}`, 'in')}
${unitCost !== null && receiptLineHtml(html`${pesos(unitCost)} × ${quantity} = <b>${written(claimedValue(item))}</b>`, 'in')}
${notes && receiptLineHtml(`↳ ${notes}`, 'star')}
<tr class="item"></tr>`;
})}
${receiptRowHtml('Subtotal:', pesos(subtotalOf(group)), 'strong')}
${supplierAction(group, ['Replace', 'Refund', 'Credit'], 'Supplier Rep / Date / Signature')}`;
}

/**
 * Puts each item in a row of four columns, and here a missing cost shows as a dash. Number and
 * type share the first cell to save width. The words to sign are passed as markup, because
 * `&nbsp;` in a plain string would be escaped and printed as text.
 */
function wideSupplier(group: BadOrderFormGroup): Markup {
  return html`<tr class="supplier"><td>Supplier: ${group.supplierName}</td></tr>
<tr class="columns strong"><td>Product / Type</td><td>Qty</td><td>Cost</td><td>Total</td></tr>
${group.items.map(
  (item, at) => html`<tr class="columns">
<td>${at + 1}. <b>${item.productName}</b><br><span class="ref">${shortFacts(item)}</span></td>
<td>${item.quantity}</td><td>${written(item.unitCost)}</td><td><b>${written(claimedValue(item))}</b></td></tr>
${item.notes && receiptLineHtml(`↳ ${item.notes}`, 'ref')}
<tr class="item"></tr>`,
)}
${receiptRowHtml('Subtotal', pesos(subtotalOf(group)), 'strong')}
${supplierAction(group, ['Replace', 'Refund', 'Credit Note'], html`Supplier Representative &nbsp;&nbsp; Date &nbsp;&nbsp; Signature`)}`;
}

/**
 * Claims without a supplier are grouped under `NO_SUPPLIER`. Nobody could choose a compensation or
 * sign for them, so that part is left out; the false that results prints nothing.
 */
const hasSupplier = ({ supplierName }: BadOrderFormGroup) => supplierName !== NO_SUPPLIER;

/** The choices and the signature line for the supplier. */
const supplierAction = (group: BadOrderFormGroup, choices: string[], signs: string | Markup) =>
  hasSupplier(group) &&
  receiptLineHtml(html`<div class="box">${choices.map((choice) => html`□ ${choice} &nbsp; `)}
<p class="sign ref">${signs}</p></div>`);

/**
 * Draws one supplier as a section with its own table and numbering, which starts at 1 again for
 * each supplier.
 */
function pageSupplier(group: BadOrderFormGroup): Markup {
  // The number is added to the row first, because the cell functions here work from the row alone.
  const table = listTable(
    group.items.map((item, at) => ({ ...item, place: at + 1 })),
    [
      { name: '#', cell: ({ place }) => place },
      {
        name: 'Product',
        // The note goes below the name in the same cell, so it needs no column of its own and an
        // item without one stays a single line.
        cell: ({ productName, notes }) => html`<b>${productName}</b>${notes && html`<br><small>↳ ${notes}</small>`}`,
        total: 'Subtotal',
      },
      { name: 'Type', cell: ({ type }) => CLAIM_TYPE_LABELS[type] },
      { name: 'Reason', cell: (item) => reasonOf(item) ?? '' },
      { name: 'Qty', number: true, cell: ({ quantity }) => quantity },
      { name: 'Unit Cost', number: true, cell: ({ unitCost }) => written(unitCost) },
      {
        name: 'Total Value',
        number: true,
        // The column's `total` is the subtotal of the group, and the product column gives the word
        // "Subtotal" for the same row.
        cell: (item) => html`<b>${written(claimedValue(item))}</b>`,
        total: pesos(subtotalOf(group)),
      },
    ],
  );
  return html`<section class="supplier">
<h2>Supplier: ${group.supplierName}</h2>
${table}
${
  hasSupplier(group) &&
  html`<p class="action">Supplier Action: &nbsp; □ Replace &nbsp;&nbsp; □ Refund &nbsp;&nbsp; □ Credit Note</p>
<div class="signs"><div>Supplier Representative</div><div>Date Received</div><div>Signature</div></div>`
}
</section>`;
}
