/** Escaped text that can be put into a document unchanged. */
export class Markup {
  constructor(private readonly text: string) {}
  toString() {
    return this.text;
  }
}

type Content = string | number | Markup | Content[] | false | null | undefined;

/** Builds the HTML of a document and escapes inserted text: html`<p>${customer.name}</p>`. */
export function html(parts: TemplateStringsArray, ...contents: Content[]): Markup {
  return new Markup(String.raw({ raw: parts }, ...contents.map(write)));
}

function write(content: Content): string {
  if (content instanceof Markup) return content.toString();
  if (Array.isArray(content)) return content.map(write).join('');
  return content === false || content === null || content === undefined
    ? ''
    : htmlEscape(isolateRightToLeft(String(content)));
}

/**
 * Encloses text that runs from right to left, such as Arabic, in invisible marks. Without them it would change places
 * with the numbers beside it.
 */
export function isolateRightToLeft(text: string): string {
  return FROM_RIGHT_TO_LEFT.test(text) ? `\u2068${text}\u2069` : text;
}

/** Matches a text with a letter of a right-to-left script, unless the text has the marks already. */
const FROM_RIGHT_TO_LEFT = /^[^\u2068]*[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFC]/;

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

export function htmlEscape(text: string): string {
  return text.replace(/[&<>"']/g, (sign) => entities[sign] ?? sign);
}
