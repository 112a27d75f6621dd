import { html, type Markup } from '../../domain/html.ts';
import { paperDocument } from './paper.ts';

type Cell = string | number | Markup;

export interface ListColumn<Row> {
  name: string;
  cell(row: Row): Cell;
  /** Aligns the column right, and keeps its amounts from wrapping. */
  number?: boolean;
  /** The total at the end of the list. */
  total?: Cell;
}

/**
 * A list on A4, with the name of the shop at the left and the title at the right:
 *
 *     printHtml(listDocument({ shop: settings.storeName, title: 'Sales (Orders)', facts: ['All staff'], rows, columns }));
 */
export function listDocument<Row>({
  rows,
  columns,
  ...head
}: ListHead & { rows: readonly Row[]; columns: readonly ListColumn<Row>[] }): string {
  return a4Document(head, listTable(rows, columns));
}

interface ListHead {
  shop: string;
  /** The line below the name of the shop: its TIN, the branch. */
  under?: string;
  title: string;
  /** The file name if the document is saved as a PDF. By default it is the title. */
  fileName?: string;
  /** The lines below the title: the period, the time of printing. */
  facts?: string[];
}

/**
 * An A4 document with the same head as the lists. Beside tables, the body can use `h2`, `.figures`, `.two`, `.note` and
 * `.signs`. `style` adds further CSS.
 */
export function a4Document(
  { shop, under, title, fileName = title, facts = [] }: ListHead,
  body: Markup,
  style = '',
): string {
  return paperDocument({
    title: fileName,
    style: a4Style + style,
    body: html`<header>
<div><h1>${shop}</h1>${under && html`<p class="quiet">${under}</p>`}</div>
<div><h1>${title}</h1>${facts.map((fact) => html`<p class="quiet">${fact}</p>`)}</div>
</header>${body}`,
  });
}

/** The table of a list. Its headings repeat on every page; the total appears once at the end. */
export function listTable<Row>(rows: readonly Row[], columns: readonly ListColumn<Row>[]): Markup {
  const look = ({ number }: ListColumn<Row>) => number && html` class="n"`;
  return html`<table>
<thead><tr>${columns.map((column) => html`<th${look(column)}>${column.name}</th>`)}</tr></thead>
<tbody>${rows.map(
    (row) => html`<tr>${columns.map((column) => html`<td${look(column)}>${column.cell(row)}</td>`)}</tr>`,
  )}</tbody>${
    columns.some(({ total }) => total !== undefined) &&
    html`<tfoot><tr class="sum">${columns.map((column) => html`<td${look(column)}>${column.total}</td>`)}</tr></tfoot>`
  }
</table>`;
}

/** The CSS of A4 documents. */
export const a4Style = `
@page { size: A4; margin: 8mm 6mm 14mm; @bottom-right { content: counter(page) " / " counter(pages); color: #555; font: 10px Arial, sans-serif; } }
* { box-sizing: border-box; }
html { background: #fff; }
body { margin: 0; padding: 4mm 6mm 0; color: #000; font: 11px/1.4 Peso, Inter, Arial, sans-serif; font-variant-numeric: tabular-nums; print-color-adjust: exact; -webkit-print-color-adjust: exact; }
header { display: flex; justify-content: space-between; align-items: flex-start; gap: 24px; margin-bottom: 12px; padding-bottom: 8px; border-bottom: 2px solid #000; }
header > :last-child { flex: none; max-width: 110mm; text-align: right; }
h1 { margin: 0; font-size: 17px; line-height: 1.25; }
h2, h3 { break-after: avoid; }
h2 { margin: 18px 0 2px; padding-bottom: 4px; border-bottom: 1px solid #000; font-size: 12px; }
h2 small { font-weight: 400; }
p { margin: 0; }
small, .quiet { color: #555; font-size: 10px; }
table { width: 100%; border-collapse: collapse; }
tfoot { display: table-row-group; break-before: avoid; }
tr { break-inside: avoid; }
th { padding: 4px 10px 4px 0; border-bottom: 1px solid #000; font-size: 10px; text-align: left; white-space: nowrap; }
td { padding: 3.5px 10px 3.5px 0; border-bottom: 1px solid #d4d4d4; vertical-align: baseline; }
th:last-child, td:last-child { padding-right: 0; }
.n { text-align: right; white-space: nowrap; }
.in td:first-child { padding-left: 14px; }
.sum td { border-top: 1.5px solid #000; border-bottom: 0; font-weight: 700; }
.most td { padding-top: 6px; border-top: 2px solid #000; border-bottom: 0; font-size: 14px; font-weight: 700; }
.red { color: #a31515; }
.good { color: #1a6641; }
.two { display: grid; grid-template-columns: 1fr 1fr; gap: 0 28px; align-items: start; break-inside: avoid; }
.figures { display: grid; grid-template-columns: repeat(4, 1fr); border: 1px solid #999; border-radius: 4px; }
.figures div { padding: 7px 10px; border-left: 1px solid #d4d4d4; }
.figures div:first-child { border-left: 0; }
.figures b { display: block; font-size: 15px; line-height: 1.3; }
.facts { display: grid; grid-template-columns: auto 1fr; gap: 3px 14px; align-content: start; }
.facts dt { color: #555; }
.facts dd { margin: 0; font-weight: 600; }
.facts .badge { padding: 1px 6px; border: 1px solid #000; border-radius: 3px; }
.totals { width: 260px; margin: 8px 0 0 auto; break-inside: avoid; }
.totals td { border-bottom: 0; }
.note { margin-top: 14px; padding: 6px 12px; border-left: 3px solid #000; background: #f2f2f2; break-inside: avoid; }
.signs { display: grid; grid-template-columns: 1fr 1fr; gap: 12%; margin-top: 62px; color: #555; text-align: center; break-inside: avoid; }
.signs div { padding-top: 4px; border-top: 1px solid #000; }
footer { margin-top: 18px; color: #555; font-size: 10px; }
`;
