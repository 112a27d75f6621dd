import { useState } from 'react';
import { addTyped, type Draft, type Typed, useDraft } from './draft.ts';

export interface FormDraft<Values extends object> extends Draft<Values> {
  /** Whether the form opened with values that were typed earlier and not saved. */
  isBack: boolean;
}

/**
 * The state of a long form in a dialog. If Escape or a click beside it closes the dialog, the typed values are there
 * when it opens again. "Cancel" discards them.
 *
 *     const unfinished = unfinishedForms<ProductDraft>();
 *     const draft = useFormDraft(unfinished, product?.id, saved);
 *     <FormDialog draft={draft} …><Input value={draft.values.name} onChange={(name) => draft.set({ name })} /></FormDialog>
 */
export function useFormDraft<Values extends object>(
  unfinished: Unfinished<Values>,
  about: number | string | undefined,
  saved: Values,
  /** A field whose value is not kept, such as a password. */
  secret?: keyof Values,
): FormDraft<Values> {
  const draft = useDraft(saved, {}, unfinished.get(about));
  const [isBack, setBack] = useState(() => draft.changed.length > 0);
  return {
    ...draft,
    isBack,
    set(values) {
      const kept = addTyped(saved, unfinished.get(about) ?? {}, values);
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

/**
 * The typed values of unfinished forms of one kind, by the id of their record. They are deleted at the next sign-in.
 */
type Unfinished<Values extends object> = Map<number | string | undefined, Typed<Values>>;

export function unfinishedForms<Values extends object>(): Unfinished<Values> {
  const unfinished: Unfinished<Values> = new Map();
  everythingUnfinished.push(unfinished);
  return unfinished;
}

const everythingUnfinished: { clear(): void }[] = [];

/** Deletes the unfinished forms of `useFormDraft`. Call this before the next person uses the screen. */
export function forgetUnfinishedForms() {
  for (const unfinished of everythingUnfinished) unfinished.clear();
}
