import { useMemo, useState } from 'react';
import { isSame, merged } from '../../domain/merging.ts';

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
   * else has saved meanwhile. `sent` makes of the fields what the route reads. A list is sent as a whole: where there is
   * one, `latest` is the record as it was read just before, with what others have added in the last seconds.
   */
  changesOf<Sent extends object>(sent: (values: Values) => Sent, latest?: Values): Partial<Sent>;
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
    changesOf: (sent, latest = saved) => changesToSend(latest, typed, sent),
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
export type Typed<Values extends object> = { [Key in keyof Values]?: { before: Values[Key]; now: Values[Key] } };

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
