/*
 * Edits the list of expense categories inside the shared settings form. Adding, renaming and
 * removing each build a new array and pass it through `change`, which also clears the last
 * message. The text of the new category and the message are local to the card, while the list
 * itself belongs to the form. At least one category must remain, so the last one can't be removed.
 */
import { X } from 'lucide-react';
import { useState } from 'react';
import { Button, cx, ErrorLine, FormCard, Input, isConfirming, look } from '../../ui/index.ts';
import type { SettingsForm } from './settingsForm.ts';

export function ExpenseCategories({ form: { values, set } }: { form: SettingsForm }) {
  const [added, setAdded] = useState('');
  const [error, setError] = useState('');
  const categories = values.expenseCategories;

  // The shared way for changes to the list. Clearing the message here means that a complaint about
  // an earlier attempt disappears as soon as the list changes.
  function change(expenseCategories: string[]) {
    setError('');
    set({ expenseCategories });
  }

  function add() {
    const name = added.trim();
    // Pressing Enter or Add with nothing but spaces does nothing and shows no message.
    if (!name) return;
    // Compares without regard to case, after the trim above: with "Rent" in the list, " rent " is
    // refused. The typed text stays in the input, so that it can be corrected.
    if (categories.some((category) => category.toLowerCase() === name.toLowerCase())) {
      return setError('That category already exists.');
    }
    change([...categories, name]);
    setAdded('');
  }

  // Works by position, as the rows do, because a name can change while it is typed. `toSpliced`
  // returns a copy, so the array held by the form isn't altered in place.
  function remove(at: number) {
    if (categories.length > 1) change(categories.toSpliced(at, 1));
    else setError('Keep at least one category — the Sell page needs something to show in the dropdown.');
  }

  return (
    <FormCard
      name="Expense Categories"
      help="Used in the ➖ Expense modal on the Sell page. Add, rename, or remove categories to fit how your store tracks spend. Removing a category does not affect past expenses already logged under it."
    >
      <ul className="mb-3 flex flex-wrap gap-2">
        {categories.map((category, at) => (
          <li
            // biome-ignore lint/suspicious/noArrayIndexKey: the name changes while it is typed
            key={at}
            className="inline-flex h-9 max-w-full items-center rounded-full border border-line-strong pr-1 pl-3.5 phone:h-11 finger:h-11"
          >
            <input
              aria-label="Category"
              size={Math.max(3, category.length)}
              className="field-sizing-content h-full min-w-8 bg-transparent text-sm font-medium phone:text-base"
              value={category}
              onChange={({ target }) => change(categories.with(at, target.value))}
            />
            <button
              type="button"
              title="Remove this category"
              aria-label={`Remove ${category}`}
              className={cx(look.button, look.quiet, 'size-7 rounded-full! phone:size-9 finger:size-9')}
              onClick={() => remove(at)}
            >
              <X className="size-4" aria-hidden="true" />
            </button>
          </li>
        ))}
      </ul>
      <div className="flex gap-2">
        <Input
          aria-label="New category"
          placeholder="Add a new category (e.g. Rent, Wages)…"
          className="min-w-0 flex-1"
          value={added}
          onChange={setAdded}
          onKeyDown={({ nativeEvent }) => isConfirming(nativeEvent) && add()}
        />
        <Button onClick={add}>+ Add</Button>
      </div>
      {error && <ErrorLine className="mt-2">{error}</ErrorLine>}
    </FormCard>
  );
}
