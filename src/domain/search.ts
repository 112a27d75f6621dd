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
 * "1.5 L". For a phone number, it compares the last ten digits: "0918…" finds "+63 918…".
 * Call `findLoosely` only if a search finds nothing, so that all other searches keep their results. The names and the
 * typed text must be `plain`. Always pass the same `nameOf` for a list, because the names are cached.
 */
export function findLoosely<Item>(items: readonly Item[], typed: string, nameOf: (item: Item) => string): Item[] {
  // A stuck key types thousands of letters, and a pattern of that length throws an error.
  if (typed.length > 200) return [];
  const digits = typed.replace(/[\s()+.-]/g, '');
  const words = /^\d{10,}$/.test(digits) ? [phonePattern(digits)] : wordsOf(typed).map(beginningWith);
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
 * Sorts found items by relevance, because Enter takes the first one. The item of exactly this name comes first, then
 * names that begin with the typed words ("egg": "Eggs"), then names that begin with the text ("Eggplant"). The others
 * are sorted by how many of the typed words begin a word or a number in them. Over a thousand items are only sorted by
 * whether they begin with the text. The names and the typed text must be `plain`.
 */
export function sortFound<Item>(found: Item[], typed: string, nameOf: (item: Item) => string): Item[] {
  if (found.length < 2) return found;
  if (found.length > 1000) {
    const [first, others]: [Item[], Item[]] = [[], []];
    for (const item of found) {
      (nameOf(item).startsWith(typed) ? first : others).push(item);
      // Sorting thousands of names would delay the key, and people type on.
      if (first.length > 1000) return found;
    }
    return [...sortFound(first, typed, nameOf), ...others];
  }
  const words = wordsOf(typed);
  const text = `^${words.map(patternOf).join('[^a-z\\d]+')}`;
  // "captopril 5" is whole in "Captopril 5mg", but not in "Captopril 50mg".
  const end = /\d$/.test(typed) ? '(?![.,/]?\\d)' : '(?:e?s)?(?![a-z\\d])';
  // A name that matches a pattern also matches those after it.
  const beginnings = [`${text}$`, text + end, text].map((pattern) => new RegExp(pattern));
  const patterns = [...beginnings, ...words.map(beginningWith)];
  const ranks = Array.from({ length: patterns.length + 1 }, (): Item[] => []);
  for (const item of found) ranks[patterns.filter((pattern) => !pattern.test(nameOf(item))).length]?.push(item);
  return ranks.flat();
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

/** Matches names in which a word or number begins with the typed word. */
function beginningWith(word: string): RegExp {
  const start = /^\d+\//.test(word) ? FRACTION_START : /^\d/.test(word) ? NUMBER_START : WORD_START;
  return new RegExp(start + patternOf(word), 'm');
}

/**
 * The pattern of a typed word. Digits must stand together, because "15" is not "1.5". Only a number of seven digits or
 * more may be split, as people write phone numbers.
 */
function patternOf(word: string): string {
  const parts = word.match(/\d+(?:[\s.,/-]\d+)*|[^'’-]/g) ?? [];
  const patterns = parts.map((part) => {
    const digits = part.replace(/\D/g, '');
    if (digits.length >= 7) return [...digits].join(GAP);
    return part.replace(/[.*+?^${}()|[\]\\]/g, '\\$&').replace(/[\s-]/g, '[\\s-]');
  });
  return patterns.join(GAP);
}

/** Matches a number with the same last ten digits. People write the country code, spaces and brackets differently. */
const phonePattern = (digits: string) => new RegExp([...digits.slice(-10)].join('\\D{0,3}'));

/** What a name may have between two typed characters. */
const GAP = "\\.?[\\s'’-]*";

// Older iPhones can't read a lookbehind, so these patterns match the character before the word, too.
const WORD_START = '(?:^|[^a-z\\d])';
/** No number begins at the "5" of "2.5". */
const NUMBER_START = '(?:^|[^\\d.,/])';
/** No number begins at the "1/2" of "1 1/2". But "90 1/2" has two numbers: the angle of a pipe and its size. */
const FRACTION_START = '(?:^|[^\\d.,/\\s-]|(?:^|\\D|\\d\\d)[\\s-])';
