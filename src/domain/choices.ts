import { indexBarcodes, withoutZeros } from './catalog/barcodes.ts';

/** What a list to pick from can be searched by. */
interface Searchable {
  name: string;
  note?: string;
  codes?: readonly string[];
  /** A part of a code finds it as well: for who types the digits under the bars. */
  findsPartOfCode?: boolean;
}

type Entry<Item, Found> = Found & { item: Item; words: string };

export interface ChoiceIndex<Item, Found> {
  entries: Entry<Item, Found>[];
  withCode: (code: string) => readonly Entry<Item, Found>[];
}

/** Made once for a list, so that each key only compares texts. */
export function indexChoices<Item, Found extends Searchable>(
  items: readonly Item[],
  choice: (item: Item) => Found,
): ChoiceIndex<Item, Found> {
  const entries = items.map((item) => {
    const found = choice(item);
    return { ...found, item, words: plain(`${found.name} ${found.note ?? ''}`) };
  });
  return { entries, withCode: indexBarcodes(entries, ({ codes = [] }) => codes) };
}

/** All that have every typed word somewhere; those whose name begins with the text come first. */
export function findChoices<Item, Found extends Searchable>(
  { entries, withCode }: ChoiceIndex<Item, Found>,
  text: string,
) {
  const [scanned] = withCode(text);
  if (scanned) return [scanned];
  const typed = withoutZeros(plain(text.trim()));
  if (!typed) return entries;
  const words = typed.split(/\s+/);
  const found = entries.filter(
    ({ words: known, findsPartOfCode, codes = [] }) =>
      words.every((word) => known.includes(word)) || (findsPartOfCode && codes.some((code) => code.includes(typed))),
  );
  return [
    ...found.filter((entry) => entry.words.startsWith(typed)),
    ...found.filter((entry) => !entry.words.startsWith(typed)),
  ];
}

/** The first 30 names that have the typed text in them, each once; all of them while nothing is typed. */
export function suggestionsFor(names: readonly string[], typed: string): string[] {
  const wanted = plain(typed.trim());
  return [...new Set(names)].filter((name) => name && plain(name).includes(wanted)).slice(0, 30);
}

/** Whether one of the texts has in it what is searched for; nothing searched for is in all. */
export function isFound(search: string, ...texts: (string | null | undefined)[]): boolean {
  const wanted = plain(search.trim());
  return !wanted || texts.some((text) => text && plain(text).includes(wanted));
}

/** What a list can be narrowed to: each text that is in it once, in order. */
export function textsIn(texts: readonly (string | null | undefined)[]): string[] {
  return [...new Set(texts)].filter((text): text is string => !!text).sort((one, other) => one.localeCompare(other));
}

/** "Peña" is found by "pena". */
function plain(text: string): string {
  // Few texts have an accent, and lists are long.
  const letters = /[^ -~]/.test(text) ? text.normalize('NFD').replace(/\p{M}/gu, '') : text;
  return letters.toLowerCase();
}
