import type { Branch, BranchForm } from '../../../domain/store/branches.ts';
import { refresh } from '../../shell/queries.ts';
import { Checkbox, EmojiText, Field, FormDialog, Input, latestOf, useDraft } from '../../ui/index.ts';
import { createBranch, updateBranch, useBranches } from '../api.ts';

/** The dialog to add or edit a branch. */
export function BranchEditor({ branch, onClose }: { branch?: Branch; onClose: () => void }) {
  const { data: branches } = useBranches();
  const draft = useDraft(formOf(latestOf(branch, branches)));
  const { values: form, set } = draft;

  async function save(syncId: string) {
    await (branch ? updateBranch(branch.id, draft.changes) : createBranch({ ...form, syncId }));
    await refresh('branches');
  }

  return (
    <FormDialog
      title={branch ? 'Edit Branch' : 'Add Branch'}
      act={branch ? 'Save' : 'Add Branch'}
      obstacle={form.name.trim() ? undefined : 'Enter a name for the branch.'}
      byEnter
      save={save}
      onClose={onClose}
    >
      <div className="grid grid-cols-2 gap-x-3 gap-y-4 phone:grid-cols-1">
        <Field label="Branch Name" required className="col-span-full">
          <Input placeholder="Main Branch, Second Branch…" value={form.name} onChange={(name) => set({ name })} />
        </Field>
        <Field label="Address" className="col-span-full">
          <Input placeholder="Street, City, Province" value={form.address} onChange={(address) => set({ address })} />
        </Field>
        <Field label="Contact">
          <Input placeholder="+63 xxx xxx xxxx" value={form.contact} onChange={(contact) => set({ contact })} />
        </Field>
        <Field label="TIN (optional)">
          <Input placeholder="000-000-000-000" value={form.tin} onChange={(tin) => set({ tin })} />
        </Field>
        {!branch?.isMain && (
          <div className="col-span-full space-y-3">
            <Checkbox checked={form.isWarehouse} onChange={(isWarehouse) => set({ isWarehouse })} className={tick}>
              <EmojiText>
                📦 Warehouse (holds stock, but no one opens a register here — hidden from the Sell branch picker)
              </EmojiText>
            </Checkbox>
            {branch && (
              <Checkbox checked={form.active} onChange={(active) => set({ active })} className={tick}>
                Active (cashiers can open a register here)
              </Checkbox>
            )}
          </div>
        )}
      </div>
    </FormDialog>
  );
}

const formOf = (branch?: Branch): BranchForm => ({
  name: branch?.name ?? '',
  address: branch?.address ?? '',
  contact: branch?.contact ?? '',
  tin: branch?.tin ?? '',
  active: branch?.active ?? true,
  isWarehouse: branch?.isWarehouse ?? false,
});

const tick = 'items-start! phone:py-1.5 [&>input]:mt-0.5';
