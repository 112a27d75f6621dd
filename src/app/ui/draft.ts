import { useMemo, useState } from 'react';

/** What a form holds: the record as it is saved, and what was typed over it. */
export interface Draft<Values extends object> {
  values: Values;
  set(values: Partial<Values>): void;
  /** Only what differs from the saved record. */
  changes: Partial<Values>;
  /** The same in words. */
  changed: string[];
  /** Puts everything back as it is saved, or only what still is as it was sent. */
  forget(sent?: Partial<Values>): void;
}

/**
 * A record as it is being changed. When it is read again, for another device has changed it too, only what nobody has
 * touched here changes.
 *
 *     const form = useDraft(settings, { storeName: 'Store Name', currencySymbol: 'Currency' });
 *     <Input value={form.values.storeName} onChange={(storeName) => form.set({ storeName })} />
 *     <SaveBar act="Save Settings" form={form} save={saveSettings} />
 */
export function useDraft<Values extends object>(
  saved: Values,
  labels: Partial<Record<keyof Values, string>> = {},
): Draft<Values> {
  const [typed, setTyped] = useState<Partial<Values>>({});
  const changes = useMemo(() => differences(saved, typed), [saved, typed]);
  return {
    values: { ...saved, ...changes },
    set: (values) => setTyped((typed) => ({ ...typed, ...values })),
    changes,
    changed: [...new Set(keysOf(changes).map((key) => labels[key] ?? String(key)))],
    forget: (sent) => setTyped((typed) => (sent ? differences({ ...typed, ...sent }, typed) : {})),
  };
}

/** What was typed and put back again is no change, nor is what has been saved since. */
export function differences<Values extends object>(saved: Values, typed: Partial<Values>): Partial<Values> {
  const changes = { ...typed };
  for (const key of keysOf(typed)) {
    if (JSON.stringify(typed[key]) === JSON.stringify(saved[key])) delete changes[key];
  }
  return changes;
}

function keysOf<Values extends object>(values: Values): (keyof Values)[] {
  const keys: (keyof Values)[] = [];
  for (const key in values) keys.push(key);
  return keys;
}
