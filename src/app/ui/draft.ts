import { useMemo, useState } from 'react';

/** What a form holds: the record as it is saved, and what was typed over it. */
export interface Draft<Values extends object> {
  values: Values;
  set(values: Partial<Values>): void;
  /** Only what differs from the saved record. */
  changes: Partial<Values>;
  /** The same in words. */
  changed: string[];
  /**
   * What to send to a route that keeps what is left out: the fields that were changed here, and nothing that somebody
   * else has saved meanwhile. `sent` makes of the fields what the route reads.
   */
  changesOf<Sent extends object>(sent: (values: Values) => Sent): Partial<Sent>;
  /** All fields, over a record that was just read: for a route that clears what is left out. */
  over(latest: Values): Values;
  /** Puts everything back as it is saved, or only what still is as it was sent. */
  forget(sent?: Partial<Values>): void;
}

/**
 * A record as it is being changed. Somebody else is always editing it too: when it is read again, only what nobody has
 * touched here changes. So `saved` is made of the record as it is now, never of a copy from when the form opened.
 *
 *     const form = useDraft(settings, { storeName: 'Store Name', currencySymbol: 'Currency' });
 *     <Input value={form.values.storeName} onChange={(storeName) => form.set({ storeName })} />
 *     <SaveBar act="Save Settings" form={form} save={saveSettings} />
 *
 * In a dialog on a row of a list:
 *
 *     const draft = useDraft(fieldsOf(latestOf(branch, useBranches().data)));
 *     save={() => updateBranch(branch.id, draft.changesOf(formOf))}
 */
export function useDraft<Values extends object>(
  saved: Values,
  labels: Partial<Record<keyof Values, string>> = {},
  typedBefore: Typed<Values> = {},
): Draft<Values> {
  const [typed, setTyped] = useState(typedBefore);
  const values = useMemo(() => laidOver(saved, typed), [saved, typed]);
  const changes = useMemo(() => differences(saved, values), [saved, values]);
  return {
    values,
    set: (values) => setTyped((typed) => typedOver(saved, typed, values)),
    changes,
    changed: [...new Set(keysOf(changes).map((key) => labels[key] ?? String(key)))],
    changesOf: (sent) => changesToSend(saved, typed, sent),
    over: (latest) => laidOver(latest, typed),
    forget: (sent) => setTyped((now) => (sent ? typedSince(now, typed, sent) : {})),
  };
}

/** A record as it is now, of the list that the screen reads anew; as it was opened while the list doesn't have it. */
export function latestOf<Row extends { id: number }>(opened: Row, list: readonly Row[] | undefined): Row;
export function latestOf<Row extends { id: number }>(
  opened: Row | undefined,
  list: readonly Row[] | undefined,
): Row | undefined;
/** Of rows without an id, those are the same that `keyOf` gives one name. */
export function latestOf<Row>(opened: Row, list: readonly Row[] | undefined, keyOf: (row: Row) => string): Row;
export function latestOf<Row extends { id?: number }>(
  opened: Row | undefined,
  list: readonly Row[] | undefined,
  keyOf: (row: Row) => unknown = ({ id }) => id,
): Row | undefined {
  return (opened && list?.find((row) => keyOf(row) === keyOf(opened))) ?? opened;
}

/**
 * What was typed into each field, and what it was made of. A list shows at once what others add to it, so that is the
 * saved one of the last change. A text never changes under who is typing it: that is the saved one of the first.
 */
type Typed<Values extends object> = { [Key in keyof Values]?: { before: Values[Key]; now: Values[Key] } };

/** What is put back as it is saved was not typed. */
export function typedOver<Values extends object>(
  saved: Values,
  typed: Typed<Values>,
  values: Partial<Values>,
): Typed<Values> {
  const next = { ...typed };
  for (const key of keysOf(values)) {
    const now = { ...saved, ...values }[key];
    const before = now instanceof Object ? saved[key] : (typed[key] ?? { before: saved[key] }).before;
    if (isSame(saved[key], now)) delete next[key];
    else next[key] = { before, now };
  }
  return next;
}

export function laidOver<Values extends object>(saved: Values, typed: Typed<Values>): Values {
  const values = { ...saved };
  for (const key of keysOf(typed)) {
    const field = typed[key];
    if (field) values[key] = field.now instanceof Object ? merged(field.before, field.now, saved[key]) : field.now;
  }
  return values;
}

export function changesToSend<Values extends object, Sent extends object>(
  saved: Values,
  typed: Typed<Values>,
  sent: (values: Values) => Sent,
): Partial<Sent> {
  const before = { ...saved };
  for (const key of keysOf(typed)) {
    const field = typed[key];
    if (field) before[key] = field.before;
  }
  const [was, mine, latest] = [sent(before), { ...sent(laidOver(saved, typed)) }, sent(saved)];
  // A text may be a list to the route, and is merged as one.
  for (const key of keysOf(mine)) {
    if (Array.isArray(mine[key])) mine[key] = merged(was[key], mine[key], latest[key]);
  }
  return differences(latest, mine);
}

function typedSince<Values extends object>(now: Typed<Values>, then: Typed<Values>, sent: Partial<Values>) {
  const since = { ...now };
  for (const key of keysOf(sent)) if (now[key] === then[key]) delete since[key];
  return since;
}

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

function isSame(one: unknown, other: unknown): boolean {
  if (one === other) return true;
  return one instanceof Object && other instanceof Object && JSON.stringify(one) === JSON.stringify(other);
}

const everythingUnfinished: { clear(): void }[] = [];

/** For the next person at this screen. */
export function forgetUnfinishedForms() {
  for (const unfinished of everythingUnfinished) unfinished.clear();
}

/** What was typed into the dialogs of one kind, by the record that each was about, until the next person comes. */
export function unfinishedForms<Values extends object>(): Map<number | string | undefined, Typed<Values>> {
  const unfinished = new Map<number | string | undefined, Typed<Values>>();
  everythingUnfinished.push(unfinished);
  return unfinished;
}

export interface FormDraft<Values extends object> extends Draft<Values> {
  /** Whether the form began with what was typed before. */
  isBack: boolean;
}

/**
 * The draft of a dialog with much to type. Escape and a click beside it close the dialog, and what was typed is there
 * when it opens again; only "Cancel" forgets it.
 *
 *     const unfinished = unfinishedForms<ProductDraft>();
 *     const draft = useFormDraft(unfinished, product?.id, saved);
 *     <FormDialog draft={draft} …><Input value={draft.values.name} onChange={(name) => draft.set({ name })} /></FormDialog>
 */
export function useFormDraft<Values extends object>(
  unfinished: Map<number | string | undefined, Typed<Values>>,
  about: number | string | undefined,
  saved: Values,
  /** A field that is not kept: a password. */
  secret?: keyof Values,
): FormDraft<Values> {
  const draft = useDraft(saved, {}, unfinished.get(about));
  const [isBack, setBack] = useState(() => draft.changed.length > 0);
  return {
    ...draft,
    isBack,
    set(values) {
      const kept = typedOver(saved, unfinished.get(about) ?? {}, values);
      if (secret) delete kept[secret];
      unfinished.set(about, kept);
      draft.set(values);
    },
    forget(sent) {
      unfinished.delete(about);
      draft.forget(sent);
      setBack(false);
    },
  };
}

function differences<Values extends object>(saved: Values, values: Values): Partial<Values> {
  const changes: Partial<Values> = {};
  for (const key of keysOf({ ...saved, ...values })) if (!isSame(saved[key], values[key])) changes[key] = values[key];
  return changes;
}

function keysOf<Values extends object>(values: Values): (keyof Values)[] {
  const keys: (keyof Values)[] = [];
  for (const key in values) keys.push(key);
  return keys;
}
