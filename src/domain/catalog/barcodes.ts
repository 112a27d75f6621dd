/**
 * What a scanner has typed can be told by its length alone: amounts have a point, names a space. A shorter barcode
 * could as well be a number that somebody types, and has to be known.
 */
export const isLikeBarcode = (text: string): boolean => /^[^\s.]{6,}$/.test(text);

/** Zeros in front tell no two barcodes apart, for many scanners leave them out. Of a short number they are a part. */
export const withoutZeros = (code: string): string => code.replace(/^0+(?=\d{6,}$)/, '');

/** The same for every way to write and to scan a barcode. */
export const barcodeKey = (code: string): string => withoutZeros(code.trim().toLowerCase());

/** Some scanners lose the first digit or leave out the last one. A shorter part could be any product's of a maker. */
const LEAST_PART = 10;

/**
 * Finds what has a barcode, or the only one in which a number begins or ends with it: scanners lose digits, and imports leave
 * two barcodes on a line, or a word beside one. Made once for each list: no scan waits for a long one.
 */
export function indexBarcodes<Item>(
  items: readonly Item[],
  barcodesOf: (item: Item) => readonly string[],
): (code: string) => readonly Item[] {
  const found = new Map<string, Item[]>();
  for (const item of items) {
    for (const barcode of barcodesOf(item)) {
      // One that is stored as a number must not keep the others from being found.
      const key = typeof barcode === 'string' && barcodeKey(barcode);
      if (!key) continue;
      const same = found.get(key);
      if (!same) found.set(key, [item]);
      else if (!same.includes(item)) same.push(item);
    }
  }
  const onlyWith = indexParts([...found.keys()]);
  return (code) => {
    const key = barcodeKey(code);
    return found.get(key) ?? found.get(onlyWith(key)) ?? [];
  };
}

/** One text of 10,000 barcodes is searched in 0.1 ms. To sort them by their parts takes a hundred times as long. */
function indexParts(barcodes: readonly string[]): (part: string) => string {
  const all = `\0${barcodes.join('\0')}\0`;
  return (part) => {
    if (part.replace(/^0+/, '').length < LEAST_PART) return '';
    let only = '';
    for (let at = all.indexOf(part); at >= 0; at = all.indexOf(part, at + 1)) {
      // The number of a carton has that of a piece in its middle.
      if (/\w\w/.test(`${all[at - 1]}${all[at + part.length]}`)) continue;
      const barcode = all.slice(all.lastIndexOf('\0', at) + 1, all.indexOf('\0', at));
      if (only && only !== barcode) return '';
      only = barcode;
    }
    return only;
  };
}
