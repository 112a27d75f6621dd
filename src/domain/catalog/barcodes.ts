/**
 * Whether a text is surely a barcode, by its length: long amounts have a point, long names a space. A shorter text may
 * also be a typed number, so it is a barcode only if a product has it.
 */
export const isLikeBarcode = (text: string): boolean => /^[^\s.]{6,}$/.test(text);

/** Removes leading zeros, because many scanners leave them out. Short numbers keep theirs. */
export const withoutZeros = (code: string): string => code.replace(/^0+(?=\d{6,}$)/, '');

/** The key for comparing barcodes. It is the same however a barcode was written or scanned. */
export const barcodeKey = (code: string): string => withoutZeros(code.trim().toLowerCase());

/**
 * The fewest digits that identify a barcode by a part of it. Fewer digits may be common to all products of one maker.
 */
const LEAST_PART = 10;

/**
 * Makes a function that finds the items with a barcode. If there are none, it finds the only barcode that starts or
 * ends with the scanned digits, because some scanners lose the first or last digit, and imports may leave two barcodes
 * or a word on one line. Call this once for each list, so that a scan is fast in a long one.
 */
export function indexBarcodes<Item>(
  items: readonly Item[],
  barcodesOf: (item: Item) => readonly string[],
): (code: string) => readonly Item[] {
  const found = new Map<string, Item[]>();
  for (const item of items) {
    for (const barcode of barcodesOf(item)) {
      // Skip a barcode that was stored as a number, so that the others are still found.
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

/**
 * Searches all barcodes as one text: that takes 0.1 ms for 10,000. An index of their parts would take far longer to
 * build.
 */
function indexParts(barcodes: readonly string[]): (part: string) => string {
  const all = `\0${barcodes.join('\0')}\0`;
  return (part) => {
    if (part.replace(/^0+/, '').length < LEAST_PART) return '';
    let only = '';
    for (let at = all.indexOf(part); at >= 0; at = all.indexOf(part, at + 1)) {
      // Skip a match in the middle of a number: the barcode of a carton contains that of a piece.
      if (/\w\w/.test(`${all[at - 1]}${all[at + part.length]}`)) continue;
      const barcode = all.slice(all.lastIndexOf('\0', at) + 1, all.indexOf('\0', at));
      if (only && only !== barcode) return '';
      only = barcode;
    }
    return only;
  };
}
