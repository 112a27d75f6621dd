/** The lines that can be read on the paper; a bold one begins with "*". */
export function readPaper(document: string): string[] {
  const body = document.slice(document.indexOf('<body>'));
  const rows = body.replace(/\n/g, '').split(/<\/(?:h1|p|tr|div)>/);
  return rows
    .map(
      (row) =>
        (/<b>|class="(strong|total)/.test(row) ? '*' : '') +
        row
          .replace(/<\/td>/g, ' ')
          .replace(/<[^>]*>/g, '')
          .trim(),
    )
    .filter((row) => row.length > 1);
}
