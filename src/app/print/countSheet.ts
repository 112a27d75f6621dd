/*
 * Builds an A4 sheet that lists the products of a stock take with their system stock and an empty
 * cell for the counted number. printCountSheet writes it into a new window and starts printing
 * there, while countSheet only returns the HTML and needs no window.
 */
import type { StockTakeProductRow, StockTakeSession } from '../../domain/catalog/stockTakes.ts';
import { formatLongDay } from '../../domain/dates.ts';
import { html } from '../../domain/html.ts';
import { a4Style } from './list.ts';
import { paperDocument } from './paper.ts';

/**
 * Opens the count sheet in a new window, so that the stock take stays open. Returns false if the browser blocks the
 * window.
 */
export function printCountSheet(
  session: StockTakeSession,
  products: readonly StockTakeProductRow[],
  branch: string | undefined,
): boolean {
  // Call this directly from a click, because browsers block windows that open without one.
  const sheet = window.open('', '_blank', 'width=900,height=1000');
  if (!sheet) return false;
  sheet.document.write(countSheet(session, products, branch));
  sheet.document.close();
  // Gives the new window a moment to lay out the page. The function returns before that, so true
  // means that the window opened, not that anything was printed.
  setTimeout(() => sheet.print(), 200);
  return true;
}

/** The sheet for counting by hand, with a line to write on for each product. */
export function countSheet(
  { id, name, notes }: StockTakeSession,
  products: readonly StockTakeProductRow[],
  branch: string | undefined,
): string {
  // The stock is the one in the given rows, so sales after they were loaded don't show.
  return paperDocument({
    title: `Count sheet — ${name}`,
    style: a4Style + sheetStyle,
    body: html`<header>
<div><h1>${name}</h1><p>Inventory Count Sheet · Printed ${formatLongDay(new Date())}</p>
<p><b>Type the counts in before the shop sells again, or the stock will be too high.</b></p></div>
<div>${branch && html`<p>Branch: <b>${branch}</b></p>`}<p>Products in scope: <b>${products.length}</b></p>${notes && html`<p>Notes: ${notes}</p>`}<p>Session #${id}</p></div>
</header>
<table>
<thead><tr><th>Product</th><th class="n">System</th><th class="write">Actual count</th></tr></thead>
<tbody>${products.map(
      (product) =>
        html`<tr><td>${product.name}</td><td class="n">${product.stock}</td><td class="write"></td></tr>
`,
    )}</tbody>
</table>
<div class="signs"><div>Counted by</div><div>Verified by</div><div>Date / Time</div></div>`,
  });
}

/**
 * Appended after a4Style, so that these rules win over equally specific ones there.
 */
const sheetStyle = `
header { border-bottom: 0; }
th { border-bottom-width: 2px; }
td, th { padding: 0 0 3px; vertical-align: bottom; }
td { height: 28px; }
.n { width: 100px; padding-right: 24px; }
.write { width: 110px; border-bottom-color: #000; }
.signs { grid-template-columns: 1fr 1fr 1fr; }
`;
