import { type KeyboardEvent, useState } from 'react';
import { randomId } from '../../shell/api.ts';
import { Button, Field, Input, Select, useAct } from '../../ui/index.ts';

/** A category or supplier of the list; one that is missing is made on the spot. */
export function ChooseOrCreate({
  label,
  choices,
  chosen,
  onChange,
  createLabel,
  placeholder,
  create,
}: {
  label: string;
  choices: readonly { id: number; name: string }[];
  chosen: number | null;
  onChange: (id: number | null) => void;
  createLabel: string;
  placeholder: string;
  create: (name: string, syncId: string) => Promise<{ id: number }>;
}) {
  // Undefined until the field for a new name has been opened once.
  const [isNew, setIsNew] = useState<boolean>();
  const [name, setName] = useState('');
  const [syncId, setSyncId] = useState(randomId);
  const { isBusy, error, act, forgetError } = useAct();

  function close() {
    setIsNew(false);
    setName('');
    setSyncId(randomId());
    forgetError();
  }

  async function save() {
    if (!name.trim()) return;
    await act(async () => {
      onChange((await create(name.trim(), syncId)).id);
      close();
    });
  }

  function onKeyDown({ key, nativeEvent }: KeyboardEvent) {
    if (nativeEvent.isComposing) return;
    if (key === 'Enter') void save();
    if (key === 'Escape') close();
  }

  if (isNew) {
    return (
      <Field label={label} error={error && `Couldn't create ${label.toLowerCase()}: ${error}`}>
        <div className="flex gap-2">
          <Input
            data-takes-escape
            autoFocus
            value={name}
            placeholder={placeholder}
            onChange={setName}
            onKeyDown={onKeyDown}
          />
          <Button kind="soft" busy={isBusy && '…'} disabled={!name.trim()} onClick={save}>
            Save
          </Button>
          <Button kind="quiet" onClick={close}>
            Cancel
          </Button>
        </div>
      </Field>
    );
  }
  return (
    <Field label={label}>
      <Select
        autoFocus={isNew === false}
        value={String(chosen ?? '')}
        options={[
          { value: '', label: '— None —' },
          ...choices.map((choice) => ({ value: String(choice.id), label: choice.name })),
          { value: CREATE, label: createLabel },
        ]}
        onChange={(value) => (value === CREATE ? setIsNew(true) : onChange(value ? Number(value) : null))}
      />
    </Field>
  );
}

const CREATE = 'create';
