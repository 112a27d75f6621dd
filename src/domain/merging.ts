/**
 * What two people have made of the same: of a record each field, of a list each entry. Where both have changed one, it
 * is as `mine`.
 */
export function merged<Value>(before: Value, mine: Value, theirs: Value): Value;
export function merged(before: unknown, mine: unknown, theirs: unknown): unknown {
  if (isSame(mine, before)) return theirs;
  if (isSame(theirs, before)) return mine;
  if (Array.isArray(before) && Array.isArray(mine) && Array.isArray(theirs)) return mergedLists(before, mine, theirs);
  if (!isRecord(before) || !isRecord(mine) || !isRecord(theirs)) return mine;
  const fields = Object.keys({ ...theirs, ...mine });
  return Object.fromEntries(fields.map((field) => [field, merged(before[field], mine[field], theirs[field])]));
}

function mergedLists(before: unknown[], mine: unknown[], theirs: unknown[]): unknown[] {
  const [was, here, there] = [before, mine, theirs].map(
    (list) => new Map(list.map((entry) => [nameOf(entry), entry] as const)),
  );
  const areNamed = was?.size === before.length && here?.size === mine.length && there?.size === theirs.length;
  // Of two entries with one name nobody can tell which was changed.
  if (!areNamed) return mine;
  const kept = mine.flatMap((entry) => {
    const name = nameOf(entry);
    if (there.has(name)) return [merged(was.get(name), entry, there.get(name))];
    return was.has(name) && isSame(entry, was.get(name)) ? [] : [entry];
  });
  return [...kept, ...theirs.filter((entry) => !was.has(nameOf(entry)) && !here.has(nameOf(entry)))];
}

/** By which an entry of a list is known when it has changed; what has no such field is its own name. */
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
