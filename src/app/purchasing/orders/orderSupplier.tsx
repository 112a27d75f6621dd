/*
 * Draws the supplier part of an order form: a select, a contact input and a small panel that
 * creates a supplier without leaving the order. The draft belongs to the parent, and the part
 * hands up partial changes through `change`. Its own state is whether the panel is open and what
 * is typed there. Saving in the panel creates the supplier, waits for the refresh of the supplier
 * list and then passes name and contact up, which also closes the panel.
 */
import { useState } from 'react';
import { createSupplier, useSuppliers } from '../../catalog/api.ts';
import { refresh } from '../../shell/queries.ts';
import { Button, ErrorLine, Field, Input, NotLoaded, Select, useAct, useReportUnsaved } from '../../ui/index.ts';
import type { OrderPartProps } from './orderParts.tsx';

/**
 * Marks the "add" entry among the real names in the select. It stays out of the draft, because
 * `choose` returns before `change` when it gets this value.
 */
const NEW = '__new__';

/** The supplier of the order. A new supplier can be added on the spot. */
export function OrderSupplier({ draft: { supplier, supplierContact }, change }: OrderPartProps) {
  const { data, error, refetch } = useSuppliers();
  const suppliers = data ?? [];
  const [isAdding, setAdding] = useState(false);
  const names = suppliers.map(({ companyName }) => companyName);

  // A choice replaces the contact too, so that the contact of the previous supplier does not stay
  // with the new one. A name that is not in the list, such as that of a deleted supplier, empties
  // it.
  function choose(chosen: string) {
    // Choosing a real supplier while the panel is open closes the panel.
    setAdding(chosen === NEW);
    if (chosen === NEW) return;
    const contact = suppliers.find(({ companyName }) => companyName === chosen)?.contactDetails;
    change({ supplier: chosen, supplierContact: contact ?? '' });
  }

  return (
    <>
      <Field required label="Supplier">
        <Select
          options={[
            { value: '', label: '— Select supplier —' },
            // An order keeps the name of its supplier, even if the supplier was renamed or deleted since.
            ...(supplier && !names.includes(supplier) ? [supplier] : []),
            ...names,
            { value: NEW, label: '+ Add new supplier…' },
          ]}
          value={isAdding ? NEW : supplier}
          onChange={choose}
        />
      </Field>
      <Field label="Contact / Phone">
        <Input
          placeholder="e.g. 0917-123-4567"
          value={supplierContact}
          onChange={(supplierContact) => change({ supplierContact })}
        />
      </Field>
      {!data && error && (
        <NotLoaded
          line
          className="col-span-full"
          title="Couldn't load the suppliers."
          error={error}
          again={() => refetch()}
        />
      )}
      {isAdding && (
        <NewSupplier
          onAdded={(supplier, supplierContact) => {
            // Name and contact go up in one change, as in `choose`. The panel must close as well,
            // because the select shows the "add" entry as long as `isAdding` is true.
            change({ supplier, supplierContact });
            setAdding(false);
          }}
          onCancel={() => setAdding(false)}
        />
      )}
    </>
  );
}

function NewSupplier({
  onAdded,
  onCancel,
}: {
  onAdded: (name: string, contact: string) => void;
  onCancel: () => void;
}) {
  const [name, setName] = useState('');
  const [contact, setContact] = useState('');
  const { isBusy, error, act } = useAct();
  // Reports the typed name while the panel is mounted, and `false` when the name is blank. A
  // contact without a name is not reported.
  useReportUnsaved(name.trim() !== '' && `Supplier "${name.trim()}" is not saved yet: press Save & Select.`);

  async function save(syncId: string) {
    // A contact of spaces is sent as undefined, not as an empty text.
    const form = { companyName: name.trim(), contactDetails: contact.trim() || undefined };
    const supplier = await createSupplier({ ...form, syncId });
    await refresh('suppliers');
    // Takes the name from the answer, not from the input, so that the order carries the name as it
    // was stored.
    onAdded(supplier.companyName, supplier.contactDetails ?? '');
  }

  return (
    <section
      aria-label="New Supplier"
      className="col-span-full grid grid-cols-2 gap-x-5 gap-y-3 rounded-md bg-surface-2 p-4 phone:grid-cols-1"
    >
      <h4 className="col-span-full font-semibold">New Supplier</h4>
      <Field required label="Company Name">
        <Input autoFocus placeholder="e.g. Bean Origin Co." value={name} onChange={setName} />
      </Field>
      <Field label="Contact / Phone">
        <Input placeholder="e.g. 0917-123-4567" value={contact} onChange={setContact} />
      </Field>
      <div className="col-span-full flex flex-wrap items-center justify-end gap-2">
        {error && <ErrorLine className="mr-auto">{error}</ErrorLine>}
        <Button onClick={onCancel}>Cancel</Button>
        <Button
          kind="soft"
          busy={isBusy && 'Saving…'}
          obstacle={!name.trim() && 'Enter the company name.'}
          onClick={() => act(save)}
        >
          Save & Select
        </Button>
      </div>
    </section>
  );
}
