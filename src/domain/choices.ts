import { indexBarcodes, withoutLeadingZeros } from './catalog/barcodes.ts';
import { findLoosely, plain } from './search.ts';

/** The texts by which an entry of a list is found. */
interface Searchable {
  name: string;
  note?: string;
  codes?: readonly string[];
  /** Whether a part of a code also finds the entry, because people may type some of the digits below a barcode. */
  findsPartOfCode?: boolean;
}

type Entry<Item, Found> = Found & { item: Item; words: string; codeText: string };

export interface ChoiceIndex<Item, Found> {
  entries: Entry<Item, Found>[];
  withCode: (code: string) => readonly Entry<Item, Found>[];
}

/** Prepares a list for `findChoices`. Call it once for each list, not at each key press, because it is slow. */
export function indexChoices<Item, Found extends Searchable>(
  items: readonly Item[],
  choice: (item: Item) => Found,
): ChoiceIndex<Item, Found> {
  const entries = items.map((item) => {
    const found = choice(item);
    const codeText = found.findsPartOfCode ? plain(found.codes?.join('\n') ?? '') : '';
    return { ...found, item, words: plain(`${found.name} ${found.note ?? ''}`), codeText };
  });
  return { entries, withCode: indexBarcodes(entries, ({ codes = [] }) => codes) };
}

/**
 * Finds entries by the typed words. Those whose name begins with the text come first. A whole barcode finds only one
 * entry.
 */
export function findChoices<Item, Found extends Searchable>(
  { entries, withCode }: ChoiceIndex<Item, Found>,
  text: string,
) {
  const [scanned] = withCode(text);
  if (scanned) return [scanned];
  const wanted = plain(text.trim());
  if (!wanted) return entries;
  const typed = withoutLeadingZeros(wanted);
  const words = typed.split(/\s+/);
  const found = entries.filter(
    ({ words: known, codeText }) => words.every((word) => known.includes(word)) || codeText.includes(typed),
  );
  if (found.length === 0) return findLoosely(entries, wanted, (entry) => entry.words);
  return [
    ...found.filter((entry) => entry.words.startsWith(typed)),
    ...found.filter((entry) => !entry.words.startsWith(typed)),
  ];
}

/** The first 30 names that contain the typed text, without duplicates. An empty text matches every name. */
export function suggestionsFor(names: readonly string[], typed: string): string[] {
  const wanted = plain(typed.trim());
  const all = [...new Set(names)];
  const found = all.filter((name) => name && plain(name).includes(wanted));
  return (found.length > 0 ? found : findLoosely(all, wanted, plain)).slice(0, 30);
}

/** Whether one of the texts contains the search text. An empty search matches everything. */
export function matchesSearch(search: string, ...texts: (string | null | undefined)[]): boolean {
  const wanted = plain(search.trim());
  return !wanted || texts.some((text) => text && plain(text).includes(wanted));
}

/** The choices for filtering a list: its texts without duplicates, sorted. */
export function distinctTexts(texts: readonly (string | null | undefined)[]): string[] {
  return [...new Set(texts)].filter((text): text is string => !!text).sort((one, other) => one.localeCompare(other));
}
