/**
 * What a scanner has typed can be told by its length alone: amounts have a point, names a space. A shorter barcode
 * could as well be a number that somebody types, and has to be known.
 */
export const isLikeBarcode = (text: string): boolean => /^[^\s.]{6,}$/.test(text);

/** Zeros in front tell no two barcodes apart, for many scanners leave them out. Of a short number they are a part. */
export const withoutZeros = (code: string): string => code.replace(/^0+(?=\d{6,}$)/, '');

/** The same for every way to write and to scan a barcode. */
export const barcodeKey = (code: string): string => withoutZeros(code.trim().toLowerCase());

/** Finds what has a barcode. Made once for each list: no scan waits for a long one. */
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
  return (code) => found.get(barcodeKey(code)) ?? [];
}
