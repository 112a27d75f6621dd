/*
 * Collects the name, branch, category and notes of a new stock take, creates it and opens its
 * page. The branch isn't simply the state of its field: it is derived on each redraw from the
 * device's lock, the user's choice and a proposal, so it follows data that loads after the dialog
 * has opened.
 */
import { useState } from 'react';
import { useLocation } from 'wouter';
import { shopFormat } from '../../../domain/dates.ts';
import { useDeviceBranchLock } from '../../register/api.ts';
import { refresh } from '../../shell/queries.ts';
import { useBranches } from '../../store/api.ts';
import { Field, FormDialog, Input, Select, TextArea } from '../../ui/index.ts';
import { startStockTake, useCategories } from '../api.ts';
import { LOCKED_TO_BRANCH, useUsualBranch } from '../stockPlace.ts';

export function StartStockTakeModal({ onClose }: { onClose: () => void }) {
  const { data: categories = [] } = useCategories();
  const branches = useBranches().data?.filter(({ active }) => active) ?? [];
  const { data: lock } = useDeviceBranchLock();
  const usual = useUsualBranch();
  // The function runs only on the first draw, so later redraws don't overwrite a name that
  // somebody has edited.
  const [name, setName] = useState(() => `${thisMonth.format(new Date())} count`);
  const [categoryId, setCategoryId] = useState('');
  const [chosenBranch, setBranch] = useState('');
  const [notes, setNotes] = useState('');
  const [, navigate] = useLocation();
  // An inactive usual branch isn't among the options, so the first active one replaces it.
  const proposed = usual?.active === false ? branches[0] : usual;
  // The lock wins over the choice, and the choice over the proposal. With '3' chosen and no lock
  // this is 3, and with a lock to branch 2 it is 2. An untouched field is '', which Number() turns
  // into 0, so the proposal applies.
  const branchId = lock?.branchId ?? (Number(chosenBranch) || proposed?.id);

  async function start(syncId: string) {
    // "All categories" is sent as null, and notes that contain only spaces are left out.
    const { id } = await startStockTake({
      syncId,
      name: name.trim(),
      categoryId: categoryId ? Number(categoryId) : null,
      notes: notes.trim() || undefined,
      branchId,
    });
    void refresh('stockTakeSessions');
    navigate(`/stock-take/${id}`);
  }

  return (
    <FormDialog
      title="Start Inventory Count Session"
      act="Start Session"
      doing="Starting…"
      size="large"
      byEnter
      obstacle={!name.trim() && 'Enter a name for the session'}
      save={start}
      onClose={onClose}
    >
      <div className="space-y-4">
        <Field label="Session name">
          <Input maxLength={200} value={name} onChange={setName} />
        </Field>
        {branches.length > 1 && (
          <Field
            label="Branch"
            hint={`Your count is compared with this branch's stock. ${lock?.branchId ? LOCKED_TO_BRANCH : ''}`}
          >
            <Select
              disabled={!!lock?.branchId}
              options={branches.map(({ id, name }) => ({ value: String(id), label: name }))}
              value={String(branchId)}
              onChange={setBranch}
            />
          </Field>
        )}
        <Field label="Category scope (optional)" hint="Limit the count to one category, e.g. for partial audits.">
          <Select
            options={[
              { value: '', label: 'All categories' },
              ...categories.map(({ id, name }) => ({ value: String(id), label: name })),
            ]}
            value={categoryId}
            onChange={setCategoryId}
          />
        </Field>
        <Field label="Notes (optional)">
          <TextArea value={notes} onChange={setNotes} />
        </Field>
      </div>
    </FormDialog>
  );
}

/**
 * Created once for the module. It may stand below the component because it is read only when the
 * dialog is drawn.
 */
const thisMonth = shopFormat('en-PH', { month: 'long', year: 'numeric' });
