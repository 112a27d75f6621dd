/**
 * What a scanner has typed can be told by its length alone: amounts have a point, names a space. A shorter barcode
 * could as well be a number that somebody types, and has to be known.
 */
export const isLikeBarcode = (text: string): boolean => /^[^\s.]{6,}$/.test(text);
