import { useState } from 'react';
import type { Supplier } from '../../../domain/catalog/catalog.ts';
import { refresh } from '../../shell/queries.ts';
import {
  actionsColumn,
  Button,
  CloseButton,
  type Column,
  ConfirmDialog,
  Dialog,
  Empty,
  Field,
  FormDialog,
  Input,
  Loaded,
  latestOf,
  look,
  NumberField,
  Table,
  TextArea,
  unfinishedForms,
  useFormDraft,
} from '../../ui/index.ts';
import { createSupplier, deleteSupplier, listSuppliers, updateSupplier, useSuppliers } from '../api.ts';

/** The companies that the shop buys from. */
export function SuppliersDialog({ onClose }: { onClose: () => void }) {
  const suppliers = useSuppliers();
  const [editor, setEditor] = useState<{ supplier?: Supplier }>();
  const [deleting, setDeleting] = useState<Supplier>();
  const actions = actionsColumn<Supplier>({
    width: '6.5rem',
    phone: 'line',
    cell: (supplier) => (
      <>
        <Button kind="quiet" size="row" onClick={() => setEditor({ supplier })}>
          Edit
        </Button>
        <Button kind="quiet" size="row" className={look.rowDelete} onClick={() => setDeleting(supplier)}>
          Del
        </Button>
      </>
    ),
  });
  return (
    <Dialog
      title={`Suppliers (${suppliers.data?.length ?? 0})`}
      beside={
        <>
          <Button kind="main" size="small" onClick={() => setEditor({})}>
            + Add Supplier
          </Button>
          <CloseButton onClick={onClose} />
        </>
      }
      onClose={onClose}
      className="max-w-4xl!"
    >
      <Loaded query={suppliers} failed="Couldn't load the suppliers">
        {(list) => (
          <Table
            label="Suppliers"
            rows={list}
            rowKey={({ id }) => id}
            columns={[...facts, actions]}
            className="wide:max-h-[60vh]! phone:mx-0!"
            empty={<Empty title={'No suppliers yet. Click "+ Add Supplier" to get started.'} />}
          />
        )}
      </Loaded>
      {editor && <SupplierEditor supplier={editor.supplier} onClose={() => setEditor(undefined)} />}
      {deleting && (
        <ConfirmDialog
          title={`Delete supplier "${deleting.companyName}"?`}
          act="Delete"
          doing="Deleting…"
          over
          onConfirm={async () => {
            await deleteSupplier(deleting.id);
            await refresh('suppliers');
          }}
          onClose={() => setDeleting(undefined)}
        />
      )}
    </Dialog>
  );
}

const facts: Column<Supplier>[] = [
  {
    name: 'Company Name',
    width: 'minmax(10rem, 1.2fr)',
    names: true,
    className: 'font-semibold',
    cell: ({ companyName }) => companyName,
  },
  {
    name: 'Contact Person',
    width: 'minmax(8rem, 1fr)',
    phone: 'below',
    cell: ({ contactPerson }) => contactPerson || '—',
  },
  {
    name: 'Contact Details',
    width: 'minmax(9rem, 1.4fr)',
    phone: 'below',
    cell: ({ contactDetails }) => contactDetails || '—',
  },
];

const unfinished = unfinishedForms<ReturnType<typeof textsOf>>();

const textsOf = (supplier?: Supplier) => ({
  companyName: supplier?.companyName ?? '',
  contactPerson: supplier?.contactPerson ?? '',
  contactDetails: supplier?.contactDetails ?? '',
  leadTimeDays: String(supplier?.leadTimeDays ?? ''),
});

const formOf = ({ companyName, contactPerson, contactDetails, leadTimeDays }: ReturnType<typeof textsOf>) => ({
  companyName: companyName.trim(),
  contactPerson: contactPerson.trim() || null,
  contactDetails: contactDetails.trim() || null,
  leadTimeDays: leadTimeDays ? Number(leadTimeDays) : null,
});

function SupplierEditor({ supplier, onClose }: { supplier?: Supplier; onClose: () => void }) {
  const suppliers = useSuppliers();
  const draft = useFormDraft(unfinished, supplier?.id, textsOf(latestOf(supplier, suppliers.data)));
  const { companyName, contactPerson, contactDetails, leadTimeDays } = draft.values;

  async function save(syncId: string) {
    if (!supplier) await createSupplier({ ...formOf(draft.values), syncId });
    else {
      // Read the supplier again, because the route clears fields that are left out.
      const latest = latestOf(supplier, await listSuppliers());
      await updateSupplier(supplier.id, formOf(draft.over(textsOf(latest))));
    }
    await refresh('suppliers');
  }

  return (
    <FormDialog
      title={supplier ? 'Edit Supplier' : 'Add Supplier'}
      over
      act={supplier ? 'Update' : 'Create'}
      obstacle={!companyName.trim() && 'Enter the name of the supplier.'}
      draft={draft}
      save={save}
      onClose={onClose}
    >
      <div className="space-y-4">
        <Field required label="Company Name">
          <Input
            autoFocus
            placeholder="e.g. ABC Trading Co."
            value={companyName}
            onChange={(companyName) => draft.set({ companyName })}
          />
        </Field>
        <Field label="Contact Person">
          <Input
            placeholder="Agent or person in contact"
            value={contactPerson}
            onChange={(contactPerson) => draft.set({ contactPerson })}
          />
        </Field>
        <Field label="Contact Details">
          <TextArea
            placeholder="Phone, email, address…"
            value={contactDetails}
            onChange={(contactDetails) => draft.set({ contactDetails })}
          />
        </Field>
        <Field
          label="Lead Time (days)"
          hint="Used by Reorder Suggestions to flag products before they run out. Leave blank to use the store default."
        >
          <NumberField
            allowDecimal={false}
            placeholder="e.g. 7 — how long a typical order takes to arrive"
            value={leadTimeDays}
            onChange={(leadTimeDays) => draft.set({ leadTimeDays })}
          />
        </Field>
      </div>
    </FormDialog>
  );
}
