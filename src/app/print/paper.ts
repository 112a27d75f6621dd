import { html, Markup } from '../../domain/html.ts';
import { currencySymbol, toCentavos } from '../../domain/money.ts';
import peso400 from '../fonts/peso-400.otf?inline';
import peso600 from '../fonts/peso-600.otf?inline';
import { emojiPattern } from './emojiFont.ts';
import { shopRoll } from './shopRoll.ts';

interface PaperDocument {
  title: string;
  style: string;
  body: Markup;
  /** The width of the paper in millimetres, if it is a roll. */
  roll?: Roll;
}

/** A complete HTML document for the printer. It loads nothing and runs no scripts. */
export function paperDocument({ title, style, body, roll }: PaperDocument): string {
  return html`<!doctype html>
<html lang="en" ${roll && html`data-roll="${roll}"`}>
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; font-src data:; img-src data:">
<title>${title}</title>
<style>${new Markup(pesoFont + style)}</style>
</head>
<body>${body}</body>
</html>`.toString();
}

// In bold Arial at 7 pt the peso sign prints as a blot, so documents include the font of the screens for it.
const pesoFont = [
  [400, peso400],
  [700, peso600],
]
  .map(
    ([weight, file]) =>
      `@font-face { font-family: Peso; font-weight: ${weight}; src: url(${file}); unicode-range: U+20B1; }\n`,
  )
  .join('');

/** The widths of receipt paper in millimetres. */
export type Roll = 58 | 80;

/** The sizes for each paper width: `body` in millimetres, font sizes in points. */
export const rolls = {
  58: { body: 46, text: 7, head: 9, small: 6.5, ref: 6 },
  80: { body: 72, text: 8.5, head: 11, small: 8, ref: 7.5 },
};

/** A document on receipt paper. `style` adds further CSS. */
export function rollDocument(title: string, body: Markup, roll = shopRoll(), style = ''): string {
  const drawn = body.toString().replace(emojiPattern, '<span class="pictogram">$&</span>');
  return paperDocument({ title, body: new Markup(drawn), roll, style: rollStyle(roll) + style });
}

/**
 * The CSS for receipt paper. Thermal printers only print black: use no grey, no thinner lines than one dot, and weight
 * and space rather than size.
 */
function rollStyle(roll: Roll): string {
  const { body, text, head, small, ref } = rolls[roll];
  return `
@page { margin: 0; }
* { color: #000 !important; font-family: Peso, Arial, Helvetica, sans-serif !important; box-sizing: border-box; }
html { background: #fff; }
body { width: ${body}mm; margin: 0; font-size: ${text}pt; line-height: 1.2; overflow-wrap: anywhere; print-color-adjust: exact; -webkit-print-color-adjust: exact; }
/* In a row, the amount takes the width that it needs and ends on the edge, and the label has the rest.
   A name or note in place of the amount wraps when it leaves the label too little. */
table, tbody { display: block; }
tr { display: flex; justify-content: space-between; }
td { padding: 1px 0; }
td:first-child { flex: 1; min-width: 30%; }
td:last-child:not(:first-child) { padding-left: 2mm; text-align: right; }
.long { flex-wrap: wrap; }
.long td:first-child { flex: 1 0 100%; }
.long td:last-child { margin-left: auto; }
h1 { margin: 0; font-size: ${head}pt; line-height: 1.15; text-align: center; }
h2 { margin: 0; padding: 2px 0 1px; font-size: 8pt; text-transform: uppercase; }
p { margin: 0; text-align: center; }
b, .strong td { font-weight: 700; }
.title { font-weight: 700; letter-spacing: 1px; }
.small { font-size: ${small}pt; }
.in { padding-left: 4mm; font-size: ${small}pt; }
.star { padding-left: 4mm; font-size: 6pt; }
.ref { font-size: ${ref}pt; }
.rule, .solid { padding: 3px 0; }
.rule::before, .solid::before { content: ""; display: block; border-top: 1px dashed #000; }
.solid::before { border-top-style: solid; }
.total td { font-size: ${text + 1}pt; font-weight: 700; }
.total td:last-child { font-size: ${text + 3}pt; line-height: 1; }
.box { margin: 3px 0; padding: 2px; border: 1px solid #000; text-align: center; }
.heading { font-size: ${head}pt; font-weight: 700; letter-spacing: 1px; }
.stamp { margin: 4px 0; padding: 3px 4px; border: 2px solid #000; font-size: 11pt; font-weight: 700; letter-spacing: 3px; text-align: center; }
.pictogram { display: inline-block; filter: brightness(0); }
.dashed { border-style: dashed; }
.apart { margin: 4px 0; }
.sign { margin-top: 22px; padding-top: 2px; border-top: 1px solid #000; }
.barcode { display: block; margin: 3px auto 1px; }
`;
}

/** "strong" is bold, "total" is also larger, and "long" allows a long amount to go below its label. */
type RowLook = 'strong' | 'total' | 'long';

export function receiptRowHtml(label: string | Markup, value: string | Markup, look?: RowLook): Markup {
  return html`<tr ${look && html`class="${look}"`}><td>${label}</td><td>${value}</td></tr>`;
}

/** A row with a text and no amount. */
export function receiptLineHtml(content: string | Markup, look = ''): Markup {
  return html`<tr><td colspan="2" class="${look}">${content}</td></tr>`;
}

/** The heading of a section in a report. */
export function receiptHeadingRowHtml(title: string): Markup {
  return receiptLineHtml(html`<h2>${title}</h2>`);
}

export function receiptDividerRowHtml(look: 'rule' | 'solid' = 'rule'): Markup {
  return receiptLineHtml('', look);
}

/** "₱1234.50", "-₱12.00" */
export function receiptMoneyHtml(amount: number, symbol = currencySymbol()): Markup {
  return html`${toCentavos(amount) < 0 && '-'}${symbol}${Math.abs(amount).toFixed(2)}`;
}
