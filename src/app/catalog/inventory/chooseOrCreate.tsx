import { type KeyboardEvent, useState } from 'react';
import { Button, Field, Input, Select, useAct, useReportUnsaved } from '../../ui/index.ts';

interface NewChoice {
  label: string;
  placeholder: string;
  create: (name: string, syncId: string) => Promise<{ id: number }>;
}

/** Chooses a category or supplier from the list, or creates a new one on the spot. */
export function ChooseOrCreate({
  label,
  choices,
  chosen,
  onChange,
  createLabel,
  ...rest
}: NewChoice & {
  choices: readonly { id: number; name: string }[];
  chosen: number | null;
  onChange: (id: number | null) => void;
  createLabel: string;
}) {
  // Undefined until the field for a new name has been opened once.
  const [isNew, setIsNew] = useState<boolean>();
  if (isNew) return <NewName label={label} {...rest} onCreated={onChange} onClose={() => setIsNew(false)} />;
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

function NewName({
  label,
  placeholder,
  create,
  onCreated,
  onClose,
}: NewChoice & { onCreated: (id: number) => void; onClose: () => void }) {
  const [name, setName] = useState('');
  const { isBusy, error, act } = useAct();
  useReportUnsaved(name.trim() !== '' && `${label} "${name.trim()}" is not saved yet: press Save beside it.`);

  async function save() {
    if (!name.trim()) return;
    await act(async (syncId) => {
      onCreated((await create(name.trim(), syncId)).id);
      onClose();
    });
  }

  function onKeyDown({ key, nativeEvent }: KeyboardEvent) {
    if (nativeEvent.isComposing) return;
    if (key === 'Enter') void save();
    if (key === 'Escape') onClose();
  }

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
        <Button kind="quiet" onClick={onClose}>
          Cancel
        </Button>
      </div>
    </Field>
  );
}
