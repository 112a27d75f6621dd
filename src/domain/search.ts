/**
 * Returns a text in lower case and without accents, so that "pena" finds "Peña". Convert both the typed text and the
 * names or barcodes, or neither, because a barcode may contain an "ñ", too. In a long list, convert the typed text once,
 * not for each row.
 */
export function plain(text: string): string {
  // Removing accents is slow, lists are long, and few texts have one.
  const letters = /[\u0080-\uffff]/.test(text) ? text.normalize('NFD').replace(/\p{M}/gu, '') : text;
  return letters.toLowerCase();
}
