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

/**
 * Finds names by the beginnings of their words, and ignores their spaces, hyphens, apostrophes and dots: "1.5l" finds
 * "1.5 L".
 * Call `findLoosely` only if a search finds nothing, so that all other searches keep their results. The names and the
 * typed text must be `plain`. Always pass the same `nameOf` for a list, because the names are cached.
 */
export function findLoosely<Item>(items: readonly Item[], typed: string, nameOf: (item: Item) => string): Item[] {
  // A stuck key types thousands of letters, and a pattern of that length throws an error.
  if (typed.length > 200) return [];
  const words = wordsOf(typed).map(beginningWith);
  if (words.length === 0) return [];
  // Search all names as one text first. That is far faster, and mostly there is nothing to find.
  const allNames = joinedNames.get(items) ?? items.map(nameOf).join('\n');
  joinedNames.set(items, allNames);
  if (words.some((word) => !word.test(allNames))) return [];
  return items.filter((item) => {
    const name = nameOf(item);
    return words.every((word) => word.test(name));
  });
}

/** Caches the names of each list for the next key. */
const joinedNames = new WeakMap<readonly unknown[], string>();

/**
 * Moves items to the front if the typed size begins a number in their names, because "5mg" is also a part of "2.5mg", and
 * Enter takes the first item. A size alone moves nothing, nor do digits without a word, because they may belong to a
 * barcode. Nor does a text that finds over a thousand items, because each key would take longer, and people type on. The
 * names and the typed text must be `plain`.
 */
export function withSizeFirst<Item>(
  found: readonly Item[],
  typed: string,
  nameOf: (item: Item) => string,
): readonly Item[] {
  if (found.length > 1000) return found;
  const words = wordsOf(typed);
  const sizes = words.filter((word) => /^\d/.test(word));
  if (sizes.length === 0 || words.length === 1 || !/[a-z]/.test(typed)) return found;
  const numbers = sizes.map(beginningWith);
  const [first, others]: [Item[], Item[]] = [[], []];
  for (const item of found) {
    const name = nameOf(item);
    (numbers.every((number) => number.test(name)) ? first : others).push(item);
  }
  return [...first, ...others];
}

/**
 * The words of a typed text. "5 mg" and "1 1/2" are one word each, or "5 mg" would also find 50 mg. Signs that
 * `beginningWith` ignores, such as a lone "-", are none.
 */
const wordsOf = (typed: string): string[] =>
  typed
    .replace(/(\d)\s+(?=([km]?g|mcg|m?l|oz|gal)\b)/g, '$1')
    .match(/(?:\b\d\s)?\d+\/\d\S*|\S+/g)
    ?.filter((word) => /[^'’-]/.test(word)) ?? [];

/**
 * Matches names in which a word or number begins with the typed word. Digits must stand together, because "15" is not
 * "1.5". Only a number of seven digits or more may be split, as people write phone numbers.
 */
function beginningWith(word: string): RegExp {
  const parts = word.match(/\d+(?:[\s.,/-]\d+)*|[^'’-]/g) ?? [];
  const patterns = parts.map((part) => {
    const digits = part.replace(/\D/g, '');
    if (digits.length >= 7) return [...digits].join(GAP);
    return part.replace(/[.*+?^${}()|[\]\\]/g, '\\$&').replace(/[\s-]/g, '[\\s-]');
  });
  const start = /^\d+\//.test(word) ? FRACTION_START : /^\d/.test(word) ? NUMBER_START : WORD_START;
  return new RegExp(start + patterns.join(GAP), 'm');
}

/** What a name may have between two typed characters. */
const GAP = "\\.?[\\s'’-]*";

// Older iPhones can't read a lookbehind, so these patterns match the character before the word, too.
const WORD_START = '(?:^|[^a-z\\d])';
/** No number begins at the "5" of "2.5". */
const NUMBER_START = '(?:^|[^\\d.,/])';
/** No number begins at the "1/2" of "1 1/2". But "90 1/2" has two numbers: the angle of a pipe and its size. */
const FRACTION_START = '(?:^|[^\\d.,/\\s-]|(?:^|\\D|\\d\\d)[\\s-])';
