/** Text that may stand in a document as it is. */
export class Markup {
  constructor(private readonly text: string) {}
  toString() {
    return this.text;
  }
}

type Content = string | number | Markup | Content[] | false | null | undefined;

/** Whatever a document says goes through here, so nothing gets in unescaped: html`<p>${customer.name}</p>`. */
export function html(parts: TemplateStringsArray, ...contents: Content[]): Markup {
  return new Markup(String.raw({ raw: parts }, ...contents.map(write)));
}

function write(content: Content): string {
  if (content instanceof Markup) return content.toString();
  if (Array.isArray(content)) return content.map(write).join('');
  return content === false || content === null || content === undefined ? '' : htmlEscape(keptApart(String(content)));
}

/**
 * A name that runs from right to left, as Arabic does, changes places with the numbers beside it. Between these signs,
 * which nobody sees, it keeps its own.
 */
export function keptApart(text: string): string {
  return FROM_RIGHT_TO_LEFT.test(text) ? `\u2068${text}\u2069` : text;
}

/** Such a letter, unless its name is kept apart already. */
const FROM_RIGHT_TO_LEFT = /^[^\u2068]*[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFC]/;

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

export function htmlEscape(text: string): string {
  return text.replace(/[&<>"']/g, (sign) => entities[sign] ?? sign);
}
