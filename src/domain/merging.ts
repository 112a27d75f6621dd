/**
 * Merges the changes that two people made to the same value: records by field, lists by entry. If both people changed
 * the same field or entry, `mine` wins.
 */
export function mergeChanges<Value>(before: Value, mine: Value, theirs: Value): Value;
export function mergeChanges(before: unknown, mine: unknown, theirs: unknown): unknown {
  if (isSame(mine, before)) return theirs;
  if (isSame(theirs, before)) return mine;
  if (Array.isArray(before) && Array.isArray(mine) && Array.isArray(theirs)) return mergedLists(before, mine, theirs);
  if (!isRecord(before) || !isRecord(mine) || !isRecord(theirs)) return mine;
  const fields = Object.keys({ ...theirs, ...mine });
  return Object.fromEntries(fields.map((field) => [field, mergeChanges(before[field], mine[field], theirs[field])]));
}

function mergedLists(before: unknown[], mine: unknown[], theirs: unknown[]): unknown[] {
  const [was, here, there] = [before, mine, theirs].map(
    (list) => new Map(list.map((entry) => [nameOf(entry), entry] as const)),
  );
  const areNamed = was?.size === before.length && here?.size === mine.length && there?.size === theirs.length;
  // If two entries share an identifier, it doesn't tell which one was changed.
  if (!areNamed) return mine;
  const kept = mine.flatMap((entry) => {
    const name = nameOf(entry);
    if (there.has(name)) return [mergeChanges(was.get(name), entry, there.get(name))];
    return was.has(name) && isSame(entry, was.get(name)) ? [] : [entry];
  });
  return [...kept, ...theirs.filter((entry) => !was.has(nameOf(entry)) && !here.has(nameOf(entry)))];
}

/** What identifies an entry of a list: an id, label, name or type, or else the whole entry. */
function nameOf(entry: unknown): unknown {
  if (!isRecord(entry)) return entry;
  const field = Object.keys(entry).find((field) => /^(id|label|name|type)$|Id$/.test(field));
  return field ? entry[field] : JSON.stringify(entry);
}

const isRecord = (value: unknown): value is Record<string, unknown> => value instanceof Object && !Array.isArray(value);

export function isSame(one: unknown, other: unknown): boolean {
  if (one === other) return true;
  return one instanceof Object && other instanceof Object && JSON.stringify(one) === JSON.stringify(other);
}
