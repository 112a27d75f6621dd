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
  return content === false || content === null || content === undefined ? '' : htmlEscape(String(content));
}

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

export function htmlEscape(text: string): string {
  return text.replace(/[&<>"']/g, (sign) => entities[sign] ?? sign);
}
