/*
 * Collects a typed phrase and a password, sends the purge, and then hands over to the parent to
 * show the outcome. Both texts live only in this component's state, so they are gone once the
 * dialog is removed. The save runs in a fixed order: purge first, then the refresh, then
 * `onDeleted`.
 */
import { TriangleAlert } from 'lucide-react';
import { useState } from 'react';
import { refreshEverything } from '../../shell/queries.ts';
import { DialogMessage, Field, FormDialog, Input, look, PasswordInput } from '../../ui/index.ts';
import { purgeBusinessData } from '../api.ts';

/**
 * One constant serves the comparison, the hint and the placeholder, so what the user is told to
 * type can't drift from what is accepted. The match is exact: lower case or a trailing space keeps
 * the button blocked.
 */
const CONFIRMATION = 'DELETE ALL DATA';

/**
 * Asks for a typed phrase and the admin's password, because deleting can't be undone. `onDeleted` shows the result in
 * place of the dialog.
 */
export function DeleteDataDialog({ onDeleted, onClose }: { onDeleted: () => void; onClose: () => void }) {
  const [typed, setTyped] = useState('');
  const [password, setPassword] = useState('');
  return (
    <FormDialog
      mustDecide
      before={<TriangleAlert className="size-6 shrink-0 text-danger" aria-hidden="true" />}
      title={<span className="text-danger">Delete Business Data</span>}
      kind="danger"
      size="large"
      act="Delete Data"
      doing="Deleting…"
      obstacle={
        (typed !== CONFIRMATION && `Type exactly "${CONFIRMATION}" to confirm.`) ||
        (!password && 'Please enter your password.')
      }
      byEnter
      save={async () => {
        // When this call rejects, the lines below don't run, so no success message appears for a
        // failed purge.
        await purgeBusinessData(password);
        // Not awaited, so the result shows at once instead of waiting for every query to reload.
        void refreshEverything();
        onDeleted();
        // In `HeadActions`, `onClose` clears the same state that `onDeleted` has just set. Closing
        // after a success would therefore take the result message away, and this `false` sets the
        // save apart from those that return nothing.
        return false;
      }}
      onClose={onClose}
    >
      <DialogMessage className="text-ink-2 [&_b]:font-semibold [&_b]:text-ink">
        This will permanently delete{' '}
        <b>remittance, purchase orders, pay in/out, credit ledger, and cash fund records</b>. Inventory (products,
        categories, suppliers) and customer profiles are preserved. <b>Your sales history is not affected</b> — orders,
        order items, and closing reports are never deleted by this action, so your records stay intact. This action{' '}
        <b>cannot be undone</b> for the data listed above.
      </DialogMessage>
      <div className="mt-4 space-y-4">
        <div>
          <label htmlFor="purge-phrase" className={look.label}>
            Type <span className="font-mono font-semibold text-danger">{CONFIRMATION}</span> to confirm
          </label>
          <Input
            id="purge-phrase"
            placeholder={CONFIRMATION}
            autoComplete="off"
            className="font-mono"
            value={typed}
            onChange={setTyped}
          />
        </div>
        <Field label="Enter your own account password">
          <PasswordInput
            placeholder="Your password"
            autoComplete="current-password"
            value={password}
            onChange={setPassword}
          />
        </Field>
      </div>
    </FormDialog>
  );
}
