/** Groups the entries of a list by a key. Each group keeps the order of the list. */
export function groupedBy<T, Key>(list: readonly T[], keyOf: (entry: T) => Key): Map<Key, T[]> {
  const grouped = new Map<Key, T[]>();
  for (const entry of list) {
    const key = keyOf(entry);
    const same = grouped.get(key);
    if (same) same.push(entry);
    else grouped.set(key, [entry]);
  }
  return grouped;
}
