import { useState } from 'react';
import { type Draft, type Typed, typedOver, useDraft } from './draft.ts';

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

/** What was typed into the dialogs of one kind, by the record that each was about, until the next person comes. */
type Unfinished<Values extends object> = Map<number | string | undefined, Typed<Values>>;

export function unfinishedForms<Values extends object>(): Unfinished<Values> {
  const unfinished: Unfinished<Values> = new Map();
  everythingUnfinished.push(unfinished);
  return unfinished;
}

const everythingUnfinished: { clear(): void }[] = [];

/** For the next person at this screen. */
export function forgetUnfinishedForms() {
  for (const unfinished of everythingUnfinished) unfinished.clear();
}
