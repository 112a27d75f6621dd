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
  typedBefore: Partial<Values> = {},
): Draft<Values> {
  const [typed, setTyped] = useState(typedBefore);
  const changes = useMemo(() => differences(saved, typed), [saved, typed]);
  return {
    values: { ...saved, ...changes },
    set: (values) => setTyped((typed) => ({ ...typed, ...values })),
    changes,
    changed: [...new Set(keysOf(changes).map((key) => labels[key] ?? String(key)))],
    forget: (sent) => setTyped((typed) => (sent ? differences({ ...typed, ...sent }, typed) : {})),
  };
}

/** What was typed into the dialogs of one kind that closed before it was saved, by the record that each was about. */
type Unfinished<Values> = Map<number | string | undefined, Partial<Values>>;

const everyUnfinished: { clear(): void }[] = [];

export function unfinishedForms<Values>(): Unfinished<Values> {
  const unfinished: Unfinished<Values> = new Map();
  everyUnfinished.push(unfinished);
  return unfinished;
}

/** For the next person at this screen. */
export function forgetUnfinishedForms() {
  for (const unfinished of everyUnfinished) unfinished.clear();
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
  unfinished: Unfinished<Values>,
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
      const kept = { ...unfinished.get(about), ...values };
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
