/*
 * Lists a person's standing pay adjustments and lets the user add, change, pause and delete them.
 * Every action goes to the server on its own through useListActions, which then refreshes the
 * list, so the rows show what the server holds and the Update button of the dialog plays no part.
 * Name and amount are typed into a draft and wait for the row's Save, while kind, amount type and
 * the active checkbox are sent at once. One busy state and one error are shared by all rows and
 * the quick-add chips.
 */
import { useState } from 'react';
import { currencySymbol } from '../../../domain/money.ts';
import { readNumber } from '../../../domain/numbers.ts';
import {
  MAX_ADJUSTMENT_NAME,
  MAX_PER_USER,
  missingPresets,
  type UserPayAdjustment,
  type UserPayAdjustmentForm,
} from '../../../domain/payroll/payAdjustments.ts';
import {
  createUserPayAdjustment,
  deleteUserPayAdjustment,
  updateUserPayAdjustment,
  useUserPayAdjustments,
} from '../../payroll/api.ts';
import {
  Button,
  Checkbox,
  Chip,
  cx,
  ErrorLine,
  Input,
  intoSight,
  Loaded,
  NumberField,
  partKeyHandler,
  Select,
  useDraft,
  useReportUnsaved,
} from '../../ui/index.ts';
import { useListActions, type Waiting } from './ownSaves.ts';

/**
 * The starting values of an item without a preset. Pass this very object to add, which recognises
 * it by identity: an equal copy would be treated as a preset and get no focus.
 */
const CUSTOM = { name: 'Custom', kind: 'deduction', amountType: 'fixed' } as const;

/** The standing pay adjustments of a person. Each is saved separately. */
export function UserPayAdjustmentsEditor({ userId }: { userId: number }) {
  const adjustments = useUserPayAdjustments(userId);
  const { waiting, error, act } = useListActions('user-pay-adjustments');
  // The custom item added last, whose name field should take the focus.
  const [newId, setNewId] = useState<number>();
  // Includes paused items. It serves as the number in the heading, the check against the limit and
  // the place of the next item.
  const count = adjustments.data?.length ?? 0;

  async function add(item: Pick<UserPayAdjustmentForm, 'name' | 'kind' | 'amountType'>) {
    const { name, kind, amountType } = item;
    // The amount starts at 0 and is filled in afterwards in the row. With three items in the list,
    // the new one gets sortOrder 3.
    const form = { userId, name, kind, amountType, amount: 0, active: true, sortOrder: count };
    await act(async (syncId) => {
      // Include the name in the id: somebody who chooses another item after a lost answer wants both.
      const added = await createUserPayAdjustment({ ...form, syncId: `${syncId} ${name}` });
      // This runs inside the task, before useListActions refreshes the list. The id is thus known
      // when the new row first appears, which matters because autoFocus works only on mounting.
      // Adding a preset clears the id.
      setNewId(item === CUSTOM ? added.id : undefined);
    }, 'Failed to add adjustment');
  }

  // Custom follows the missing presets, so there is a chip to press even when every preset is in
  // use. At the limit, a line of text takes the place of the chips.
  return (
    <section className="col-span-full">
      <h4 className="font-medium">
        Pay Adjustments ({count}/{MAX_PER_USER})
      </h4>
      <p className="mt-0.5 mb-3 text-xs text-ink-3">
        Per-employee deductions + additions — statutory contributions, tax, allowances, bonuses, or anything custom.
        Percentage uses gross salary as the base. Each is applied on every payday. For a monthly amount, enter only the
        part for one payday. Pay that is already marked as paid stays as it is.
      </p>
      {error && (
        <div ref={intoSight} className="mb-3">
          <ErrorLine>{error}</ErrorLine>
        </div>
      )}
      <Loaded query={adjustments} failed="Couldn't load the pay adjustments">
        {(items) => (
          <>
            <div className="space-y-2">
              {items.map((item) => (
                <PayAdjustmentRow
                  key={item.id}
                  item={item}
                  isNew={item.id === newId}
                  waiting={waiting}
                  onChange={(changes) =>
                    act(() => updateUserPayAdjustment(item.id, changes), 'Failed to update adjustment')
                  }
                  onDelete={() => act(() => deleteUserPayAdjustment(item.id), 'Failed to delete adjustment')}
                />
              ))}
            </div>
            {count < MAX_PER_USER ? (
              <div className="mt-3 flex flex-wrap items-center gap-1.5 text-sm text-ink-2">
                Quick-add common items:
                {[...missingPresets(items), CUSTOM].map((item) => (
                  <Chip key={item.name} {...waiting} onClick={() => add(item)}>
                    + {item.name}
                  </Chip>
                ))}
              </div>
            ) : (
              <p className="mt-3 text-sm text-ink-2">
                One person can have up to {MAX_PER_USER}, including paused ones. Delete one to add another.
              </p>
            )}
          </>
        )}
      </Loaded>
    </section>
  );
}

/**
 * Combines two ways of saving: choose sends a selection immediately, and save sends the typed name
 * and amount.
 */
function PayAdjustmentRow({
  item,
  isNew,
  waiting,
  onChange,
  onDelete,
}: {
  item: UserPayAdjustment;
  /** Whether this is a new custom item without its own name yet. */
  isNew: boolean;
  /**
   * Spread on the selects, the checkbox and the buttons, but not on the two text fields, so typing
   * can go on during a request.
   */
  waiting: Waiting;
  /**
   * Must give a truthy result on success, because save keeps the draft otherwise.
   */
  onChange: (changes: Partial<UserPayAdjustmentForm>) => Promise<unknown>;
  onDelete: () => void;
}) {
  // The amount stays text while it is edited. Going through Number drops trailing zeros, so
  // '150.00' is shown as 150.
  const draft = useDraft({ name: item.name, amount: String(Number(item.amount)) });
  const { name, amount } = draft.values;
  // Show a choice at once, and the old one again if the server refuses.
  const [chosen, setChosen] = useState<Partial<UserPayAdjustmentForm>>({});
  // A default applies only to undefined, so a chosen active of false is kept and doesn't fall back
  // to the item's true.
  const { kind = item.kind, amountType = item.amountType, active = item.active } = chosen;
  // The amount is sent as a number, and 0 is sent when readNumber finds none in the text.
  const changes = draft.changesOf(({ name, amount }) => ({ name, amount: readNumber(amount) ?? 0 }));
  const isChanged = Object.keys(changes).length > 0;
  // Uses the saved name when the field has been emptied, so that the message still says which item
  // is meant.
  useReportUnsaved(isChanged && `${name || item.name} is not saved yet: press Save beside it.`);

  async function choose(changes: Partial<UserPayAdjustmentForm>) {
    setChosen(changes);
    // Wait for the answer and the refresh that follows before clearing the choice. Cleared
    // earlier, the control would jump back to the old value for a moment.
    await onChange(changes);
    setChosen({});
  }

  async function save() {
    // After a refusal the typed text stays, so the person can correct it and press Save again.
    if (await onChange(changes)) draft.forget(draft.values);
  }

  // The group is labelled with the saved name, so its label doesn't change during typing. Enter
  // saves only when something has changed. The fading of a paused item is put on the children,
  // since a wrapper with display: contents has no box to fade. The checkbox and the buttons stay
  // outside it and keep their full strength.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring its own layout
    <div
      role="group"
      aria-label={item.name}
      className="flex items-center gap-2 phone:flex-wrap phone:border-b phone:border-line phone:pb-3"
      onKeyDown={partKeyHandler({ onEnter: isChanged && save })}
    >
      <div className={cx('contents', !active && '*:opacity-60')}>
        <Input
          aria-label="Name"
          placeholder="Name (e.g. SSS)"
          maxLength={MAX_ADJUSTMENT_NAME}
          autoFocus={isNew}
          className="w-auto! min-w-0 flex-1 phone:basis-full"
          value={name}
          onChange={(name) => draft.set({ name })}
          // Select the default name of a custom item, so that the typed one replaces it.
          onFocus={({ currentTarget }) => currentTarget.value === CUSTOM.name && currentTarget.select()}
        />
        <Select
          aria-label="Kind"
          className="w-32 phone:flex-[1_1_40%]"
          {...waiting}
          options={KINDS}
          value={kind}
          onChange={(kind) => choose({ kind })}
        />
        <Select
          aria-label="Amount type"
          className="w-36 phone:flex-[1_1_40%]"
          {...waiting}
          options={[
            { value: 'percentage', label: 'Percentage' },
            { value: 'fixed', label: `Fixed (${currencySymbol()})` },
          ]}
          value={amountType}
          onChange={(amountType) => choose({ amountType })}
        />
        <NumberField
          aria-label="Amount"
          className="w-24! phone:min-w-24 phone:flex-1"
          value={amount}
          onChange={(amount) => draft.set({ amount })}
        />
      </div>
      <Checkbox
        aria-label="Active"
        title="Active — uncheck to pause without losing the config"
        className="mx-2"
        {...waiting}
        checked={active}
        onChange={(active) => choose({ active })}
      />
      {isChanged && (
        <Button kind="soft" size="small" {...waiting} onClick={save}>
          Save
        </Button>
      )}
      <Button kind="dangerQuiet" size="small" className="phone:ml-auto" {...waiting} onClick={onDelete}>
        Delete
      </Button>
    </div>
  );
}

/**
 * The const assertion keeps the values as literal types, so onChange gives a valid kind and not
 * just a string. The amount types can't be a constant like this, because their label needs the
 * currency symbol at the time of rendering.
 */
const KINDS = [
  { value: 'deduction', label: 'Deduction' },
  { value: 'addition', label: 'Addition' },
] as const;
