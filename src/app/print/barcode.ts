import JsBarcode from 'jsbarcode';
import { html, type Markup } from '../../domain/html.ts';
import { rolls } from './paper.ts';
import { shopRoll } from './shopRoll.ts';

const DOTS_PER_MM = 8;
/** The white margin that scanners need on both sides, in bar widths. */
const QUIET_ZONE = 10;

/**
 * Draws a text as a CODE128 barcode. Empty if the code can't express the text, or the paper is too narrow. Each bar is
 * a whole number of printer dots wide, because scanners refuse uneven bars.
 */
export function code128Svg(text: string, roll = shopRoll()): Markup {
  const bars = encode(text);
  const dots = Math.min(3, Math.floor((rolls[roll].body * DOTS_PER_MM) / (bars.length + 2 * QUIET_ZONE)));
  if (!bars || dots < 1) return html``;
  const path = Array.from(bars.matchAll(/1+/g), ({ 0: bar, index }) => `M${index} 0h${bar.length}v1h-${bar.length}z`);
  return html`<svg class="barcode" viewBox="0 0 ${bars.length} 1" preserveAspectRatio="none" shape-rendering="crispEdges" style="width:${(bars.length * dots) / DOTS_PER_MM}mm;height:32px" aria-hidden="true"><path d="${path}" fill="#000"/></svg>`;
}

/** The bars as "1101…", where 1 is black. */
function encode(text: string): string {
  const drawn: { encodings?: { data: string }[] } = {};
  try {
    JsBarcode(drawn, text, { format: 'CODE128' });
  } catch {
    return '';
  }
  return (drawn.encodings ?? []).map(({ data }) => data).join('');
}
