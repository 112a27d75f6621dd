import { useState } from 'react';
import { countOf } from '../../../domain/numbers.ts';
import { storesItsData } from '../../shell/platform.ts';
import { refresh } from '../../shell/queries.ts';
import { Button, Dialog, Field, FormDialog, Input, Notice, PasswordInput, Segments } from '../../ui/index.ts';
import { deleteCatalogue } from '../api.ts';

const CONFIRMATION = 'DELETE';

const heading = {
  title: <span className="text-danger">⚠ Delete ALL Inventory</span>,
  className: 'max-w-lg!',
};

/**
 * Deletes the whole catalogue. A phone's engine deletes only its own copy. First somebody types "DELETE", then the
 * owner or two admins enter their passwords.
 */
export function DeleteAllInventoryDialog({ productCount, onClose }: { productCount: number; onClose: () => void }) {
  const [typed, setTyped] = useState('');
  const [isWarned, setWarned] = useState(false);
  if (isWarned) return <Authority onBack={() => setWarned(false)} onClose={onClose} />;
  const obstacle = typed.trim().toUpperCase() !== CONFIRMATION && 'Type DELETE to continue.';
  return (
    <Dialog
      {...heading}
      onClose={onClose}
      onEnter={() => setWarned(true)}
      obstacle={obstacle}
      foot={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button kind="danger" obstacle={obstacle} onClick={() => setWarned(true)}>
            Continue
          </Button>
        </>
      }
    >
      <div className="space-y-3 text-sm">
        <Permanent />
        <div>
          This will permanently delete:
          <ul className="mt-1 list-disc pl-5">
            <li>
              <b className="font-semibold">{countOf(productCount, 'product', 'products')}</b> (including all stock
              counts)
            </li>
            <li>Every category and supplier</li>
            <li>Every promotion</li>
          </ul>
        </div>
        <p>
          {storesItsData()
            ? 'This device starts over with an empty catalog; the store server and the other devices keep theirs. Sales history keeps its receipts.'
            : 'The deletion syncs to all terminals and phones. Sales history keeps its receipts, but the catalog will be empty everywhere.'}
        </p>
        <Field label="Type DELETE to continue.">
          <Input autoFocus autoComplete="off" placeholder={'Type "DELETE"'} value={typed} onChange={setTyped} />
        </Field>
      </div>
    </Dialog>
  );
}

function Permanent() {
  // A phone that deletes its catalogue doesn't tell other devices.
  const where = storesItsData() ? 'this device' : 'every device in your store';
  return <Notice tone="Danger">Permanent. No undo. Applies to {where}.</Notice>;
}

const modes = [
  { value: 'owner', label: 'Owner password' },
  { value: 'admins', label: 'Two admin approvals' },
] as const;

function Authority({ onBack, onClose }: { onBack: () => void; onClose: () => void }) {
  const [mode, setMode] = useState<(typeof modes)[number]['value']>('owner');
  const [ownerPassword, setOwnerPassword] = useState('');
  const [admins, setAdmins] = useState([
    { username: '', password: '' },
    { username: '', password: '' },
  ]);
  const adminApprovals = admins.map(({ username, password }) => ({ username: username.trim(), password }));
  const [one, other] = adminApprovals;
  const areSame = !!one?.username && one.username === other?.username;
  const isComplete =
    mode === 'owner' ? ownerPassword !== '' : adminApprovals.every(({ username, password }) => username && password);
  const missing = mode === 'owner' ? 'Enter the owner password.' : 'Enter the usernames and passwords of two admins.';

  return (
    <FormDialog
      key={mode}
      {...heading}
      kind="danger"
      act="Permanently Delete Everything"
      doing="Deleting…"
      byEnter
      obstacle={(!isComplete && missing) || (mode === 'admins' && areSame && SAME_ADMIN)}
      save={async () => {
        await deleteCatalogue(mode === 'owner' ? { ownerPassword } : { adminApprovals });
        await refresh('products', 'categories', 'suppliers', 'promotions');
      }}
      actions={<Button onClick={onBack}>Back</Button>}
      onClose={onClose}
    >
      <div className="space-y-3 text-sm">
        <Permanent />
        <p>Final step — this action needs the owner's password, or approval from two different admin accounts.</p>
        <Segments label="Approved by" options={modes} chosen={mode} onChange={setMode} />
        {mode === 'owner' ? (
          <Field
            label="Owner password"
            hint="The password used to sign in to your Orvek cloud account — not a cashier/admin PIN."
          >
            <PasswordInput
              hiddenFromBrowser
              autoFocus
              placeholder="Orvek account (owner) password"
              value={ownerPassword}
              onChange={setOwnerPassword}
            />
          </Field>
        ) : (
          <>
            {admins.map((admin, at) => (
              <Admin
                // biome-ignore lint/suspicious/noArrayIndexKey: there are always two, which never change places
                key={at}
                title={at === 0 ? 'First admin' : 'Second admin'}
                admin={admin}
                onChange={(changed) => setAdmins(admins.with(at, changed))}
              />
            ))}
            {areSame && <p className="text-danger">{SAME_ADMIN}</p>}
          </>
        )}
      </div>
    </FormDialog>
  );
}

const SAME_ADMIN = 'The two approvals must be different admin accounts.';

interface Login {
  username: string;
  password: string;
}

function Admin({ title, admin, onChange }: { title: string; admin: Login; onChange: (admin: Login) => void }) {
  return (
    <fieldset className="grid grid-cols-2 gap-3">
      <legend className="mb-1.5 font-semibold">{title}</legend>
      <Field label="Username">
        <Input autoComplete="off" value={admin.username} onChange={(username) => onChange({ ...admin, username })} />
      </Field>
      <Field label="Password">
        <PasswordInput
          hiddenFromBrowser
          value={admin.password}
          onChange={(password) => onChange({ ...admin, password })}
        />
      </Field>
    </fieldset>
  );
}
