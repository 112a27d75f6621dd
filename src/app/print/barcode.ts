import JsBarcode from 'jsbarcode';
import { html, type Markup } from '../../domain/html.ts';
import { rolls } from './paper.ts';
import { shopRoll } from './shopRoll.ts';

const DOTS_PER_MM = 8;
/** Scanners want this many bar widths of white on either side. */
const QUIET_ZONE = 10;

/**
 * The text in CODE128; nothing when the code has no sign for a part of it, or the paper no room.
 * Each bar is a whole number of the printer's dots wide: scanners refuse uneven ones.
 */
export function code128Svg(text: string, roll = shopRoll()): Markup {
  const bars = encode(text);
  const dots = Math.min(3, Math.floor((rolls[roll].body * DOTS_PER_MM) / (bars.length + 2 * QUIET_ZONE)));
  if (!bars || dots < 1) return html``;
  const path = Array.from(bars.matchAll(/1+/g), ({ 0: bar, index }) => `M${index} 0h${bar.length}v1h-${bar.length}z`);
  return html`<svg class="barcode" viewBox="0 0 ${bars.length} 1" preserveAspectRatio="none" shape-rendering="crispEdges" style="width:${(bars.length * dots) / DOTS_PER_MM}mm;height:32px" aria-hidden="true"><path d="${path}" fill="#000"/></svg>`;
}

/** "1101…", with a 1 where it is black. */
function encode(text: string): string {
  const drawn: { encodings?: { data: string }[] } = {};
  try {
    JsBarcode(drawn, text, { format: 'CODE128' });
  } catch {
    return '';
  }
  return (drawn.encodings ?? []).map(({ data }) => data).join('');
}
