import { useMemo, useState } from 'react';
import { isSame, mergeChanges } from '../../domain/merging.ts';

/** The contents of a form: the saved record with the typed changes on top. */
export interface Draft<Values extends object> {
  values: Values;
  set(values: Partial<Values>): void;
  /** The fields that differ from the saved record. */
  changes: Partial<Values>;
  /** The labels of the changed fields. */
  changed: string[];
  /**
   * Returns only the changed fields, for a route that leaves absent fields unchanged. `sent` converts the values of the
   * form to the fields of the request. Lists are sent whole: if the form has one, read the record again just before and
   * pass it as `latest`, so that entries added by others are kept.
   */
  changesOf<Sent extends object>(sent: (values: Values) => Sent, latest?: Values): Partial<Sent>;
  /**
   * Returns all fields, for a route that clears absent ones: the record that was just read, with the typed changes on
   * top.
   */
  over(latest: Values): Values;
  /** Discards all changes. With `sent` it keeps what was typed after these values were sent. */
  forget(sent?: Partial<Values>): void;
}

/**
 * The state of a form that edits a record. Other people may edit the same record: when it is read again, the form
 * updates all fields that were not changed here. So pass the record as it is now as `saved`, never a copy from when the
 * form opened.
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
  const values = useMemo(() => withTyped(saved, typed), [saved, typed]);
  const changes = useMemo(() => differences(saved, values), [saved, values]);
  return {
    values,
    set: (values) => setTyped((typed) => addTyped(saved, typed, values)),
    changes,
    changed: [...new Set(keysOf(changes).map((key) => labels[key] ?? String(key)))],
    changesOf: (sent, latest = saved) => changesToSend(latest, typed, sent),
    over: (latest) => withTyped(latest, typed),
    forget: (sent) => setTyped((now) => (sent ? typedSince(saved, now, typed, sent) : {})),
  };
}

/**
 * Returns the current state of an opened record, from the list that the screen keeps up to date. If the list lacks the
 * record, it returns `opened`.
 */
export function latestOf<Row extends { id: number }>(opened: Row, list: readonly Row[] | undefined): Row;
export function latestOf<Row extends { id: number }>(
  opened: Row | undefined,
  list: readonly Row[] | undefined,
): Row | undefined;
/** Returns the current state of an opened row that has no id. `keyOf` returns what identifies a row. */
export function latestOf<Row>(opened: Row, list: readonly Row[] | undefined, keyOf: (row: Row) => string): Row;
export function latestOf<Row extends { id?: number }>(
  opened: Row | undefined,
  list: readonly Row[] | undefined,
  keyOf: (row: Row) => unknown = ({ id }) => id,
): Row | undefined {
  return (opened && list?.find((row) => keyOf(row) === keyOf(opened))) ?? opened;
}

/**
 * The changed fields of a form: `now` is the typed value, `before` the saved value that it replaces. If somebody else
 * saves another text meanwhile, the field keeps showing the typed one, so `before` is from the first change. A list
 * shows entries added by others at once, so `before` is from the last change.
 */
export type Typed<Values extends object> = { [Key in keyof Values]?: { before: Values[Key]; now: Values[Key] } };

/** Adds typed values. A field that is back at its saved value counts as unchanged. */
export function addTyped<Values extends object>(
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

export function withTyped<Values extends object>(saved: Values, typed: Typed<Values>): Values {
  const values = { ...saved };
  for (const key of keysOf(typed)) {
    const field = typed[key];
    if (field)
      values[key] = field.now instanceof Object ? mergeChanges(field.before, field.now, saved[key]) : field.now;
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
  const [was, mine, latest] = [sent(before), { ...sent(withTyped(saved, typed)) }, sent(saved)];
  // The request may have a list where the form has a text, so merge lists of the request.
  for (const key of keysOf(mine)) {
    if (Array.isArray(mine[key])) mine[key] = mergeChanges(was[key], mine[key], latest[key]);
  }
  return differences(latest, mine);
}

/** Returns what was typed after `sent`. `saved` and `then` are the record and the typed values when it was sent. */
export function typedSince<Values extends object>(
  saved: Values,
  now: Typed<Values>,
  then: Typed<Values>,
  sent: Partial<Values>,
): Typed<Values> {
  const since = { ...now };
  for (const key of keysOf(sent)) {
    const field = then[key];
    if (now[key] === field) delete since[key];
    // The old value was typed back, which counted as unchanged until the new one was saved.
    else if (field) since[key] ??= { before: field.now, now: saved[key] };
  }
  return since;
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
