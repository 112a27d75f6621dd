/** "Manager" for "manager". */
export const capitalized = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);

const names = new Intl.Collator('en-PH', { numeric: true, sensitivity: 'base' });

/** Sorts by name, without regard to accents and case, and numbers by value: "Álcohol", "item 2", "Item 10". */
export function compareNames(a: { name: string }, b: { name: string }): number {
  return names.compare(a.name, b.name);
}
