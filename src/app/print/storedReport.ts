import { formatPrintedDateTime } from '../../domain/dates.ts';
import { html, Markup } from '../../domain/html.ts';
import type { PosSettings } from '../../domain/store/settings.ts';
import { rollDocument } from './paper.ts';

/**
 * A stored report of a register as a complete document. Reports of take-over closes are stored without the head of the
 * shop, so it is added here. The oldest have their times in UTC, which are converted.
 */
export function storedReport(kept: string, settings?: Pick<PosSettings, 'storeName' | 'storeTin'>): string {
  if (/<(!doctype|html)[\s>]/i.test(kept)) return kept;
  const report = kept.replace(INSTANT, (instant) => formatPrintedDateTime(instant));
  const body = html`
<h1>${settings?.storeName || 'Orvek POS'}</h1>
${settings?.storeTin && html`<p>${settings.storeTin}</p>`}
<div class="rule"></div>
${new Markup(report)}
<div class="rule"></div>`;
  return rollDocument('Closing Report', body, undefined, style);
}

const INSTANT = /\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d(\.\d+)?Z/g;

const style = `
h2 { padding: 0 0 3px; font-size: inherit; text-align: center; }
p { text-align: left; }
h1 + p { text-align: center; }
table { margin: 4px 0; }
`;
