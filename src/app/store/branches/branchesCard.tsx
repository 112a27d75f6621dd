import { useState } from 'react';
import type { Branch } from '../../../domain/store/branches.ts';
import { refresh } from '../../shell/queries.ts';
import {
  Badge,
  Button,
  ConfirmDialog,
  EmojiText,
  FormCard,
  Loaded,
  Loading,
  Notice,
  PlainTable,
  Td,
  Th,
} from '../../ui/index.ts';
import { deleteBranch, mergeBranches, useBranches, useUsers } from '../api.ts';
import { BranchEditor } from './branchEditor.tsx';

/** The card with all branches of the business. */
export function BranchesCard() {
  const branches = useBranches();
  const [editor, setEditor] = useState<{ branch?: Branch }>();
  const [deleting, setDeleting] = useState<Branch>();
  const [withoutBranch, setWithoutBranch] = useState<string[]>([]);

  return (
    <FormCard
      name="Branches / Stores"
      help="Manage your store locations. Each sale is tagged with the branch where it happened — the Dashboard can be filtered by branch."
      className="settings-branches-card"
    >
      <Loaded query={branches} failed="Couldn't load the branches" loading={<Loading rows={2} />}>
        {(branches) => (
          <>
            <DuplicateMains mains={branches.filter(({ isMain }) => isMain)} onMerged={setWithoutBranch} />
            {withoutBranch.length > 0 && (
              <Notice tone="Amber" className="mb-3">
                <p>
                  {withoutBranch.map((name) => `${name} oversees no branch now.`).join(' ')} Choose their branches under
                  Settings → Users.
                </p>
              </Notice>
            )}
            <PlainTable className="wide:-mt-2">
              <thead className="phone:hidden">
                <tr className="*:static! *:bg-transparent!">
                  <Th className="pl-0!">Name</Th>
                  <Th>Address</Th>
                  <Th>Contact</Th>
                  <Th className="text-right!">Actions</Th>
                </tr>
              </thead>
              <tbody>
                {branches.length === 0 && (
                  <tr>
                    <Td colSpan={4} className="pl-0! text-ink-3">
                      No branches yet.
                    </Td>
                  </tr>
                )}
                {branches.map((branch) => (
                  <BranchRow
                    key={branch.id}
                    branch={branch}
                    onEdit={() => setEditor({ branch })}
                    onDelete={() => setDeleting(branch)}
                  />
                ))}
              </tbody>
            </PlainTable>
          </>
        )}
      </Loaded>
      <Button className="mt-3" onClick={() => setEditor({})}>
        + Add Branch
      </Button>
      {editor && <BranchEditor branch={editor.branch} onClose={() => setEditor(undefined)} />}
      {deleting && (
        <ConfirmDialog
          title={`Delete branch "${deleting.name}"?`}
          act="Delete"
          doing="Deleting…"
          onConfirm={async () => {
            await deleteBranch(deleting.id);
            await refresh('branches');
          }}
          onClose={() => setDeleting(undefined)}
        >
          <p>
            This is only allowed if it has no sales or sessions linked to it.{' '}
            {deleting.active && 'If it has, make it inactive under Edit instead. '}Holidays set only for this branch are
            deleted too.
          </p>
          <OverseersOfOnly branch={deleting} />
        </ConfirmDialog>
      )}
    </FormCard>
  );
}

/** Warns about managers who oversee no other branch. */
function OverseersOfOnly({ branch }: { branch: Branch }) {
  const { data: staff = [] } = useUsers();
  const left = staff.filter(({ active, branchScopeIds: [only, other] }) => active && only === branch.id && !other);
  if (left.length === 0) return null;
  return (
    <p className="mt-3">
      <b className="font-semibold">{left.map(({ fullName }) => `${fullName} oversees no other branch.`).join(' ')}</b>{' '}
      Choose their branches under Settings → Users.
    </p>
  );
}

function BranchRow({ branch, onEdit, onDelete }: { branch: Branch; onEdit: () => void; onDelete: () => void }) {
  const { name, isMain, isWarehouse, active, address, contact } = branch;
  const button = { kind: 'quiet', size: 'small' } as const;
  return (
    <tr>
      <Td className="w-full pl-0! whitespace-normal! wide:min-w-36 phone:max-w-0 phone:py-2">
        <span className="flex min-w-0 flex-wrap items-center gap-x-2 py-1">
          <b className="min-w-0 font-semibold wrap-anywhere">{name}</b>
          {isMain && <Badge tone="Accent">MAIN</Badge>}
          {isWarehouse && (
            <Badge>
              <EmojiText>📦 WAREHOUSE</EmojiText>
            </Badge>
          )}
          {!active && <Badge tone="Amber">INACTIVE</Badge>}
        </span>
        <span className="block text-ink-2 wide:hidden">{[address, contact].filter(Boolean).join(' · ')}</span>
      </Td>
      <Td className="max-w-44 text-ink-2 phone:hidden" title={address ?? undefined}>
        {address || '—'}
      </Td>
      <Td className="money text-ink-2 phone:hidden">{contact || '—'}</Td>
      <Td className="pr-0! text-right">
        <Button {...button} aria-label={`Edit ${name}`} onClick={onEdit}>
          Edit
        </Button>
        {!isMain && (
          <Button {...button} aria-label={`Delete ${name}`} className="hover:text-danger" onClick={onDelete}>
            Delete
          </Button>
        )}
      </Td>
    </tr>
  );
}

/** Offers to merge several main branches. The first in `mains` is the oldest, which is kept. */
function DuplicateMains({
  mains: [kept, ...duplicates],
  onMerged,
}: {
  mains: Branch[];
  /** Called with the names of managers who oversee no branch any more. */
  onMerged: (withoutBranch: string[]) => void;
}) {
  const [merging, setMerging] = useState(false);
  if (!kept || duplicates.length === 0) return null;
  const { length } = duplicates;
  return (
    <Notice tone="Amber" className="mb-3 flex-wrap">
      <p className="min-w-0 flex-1 basis-80">
        <b className="font-semibold">{length + 1} duplicate main branches detected.</b> This usually happens when
        several POS terminals were paired with the same Orvek account before v0.3.60. Click "Merge duplicates" to keep
        the oldest one and reassign every sale + register + closing report to it.
      </p>
      <Button onClick={() => setMerging(true)}>Merge duplicates</Button>
      {merging && (
        <ConfirmDialog
          title={`Merge ${length} duplicate main ${length === 1 ? 'branch' : 'branches'} into "${kept.name}"?`}
          act="Merge duplicates"
          doing="Merging…"
          onConfirm={async () => {
            const merged = await mergeBranches({ keepId: kept.id, mergeIds: duplicates.map(({ id }) => id) });
            onMerged(merged.withoutBranch);
            await refresh('branches');
          }}
          onClose={() => setMerging(false)}
        >
          <p>
            Every sale, register, and closing report tagged with the duplicates will be reassigned to the surviving
            branch. The duplicates will then be deleted.
          </p>
          <p className="mt-3">This cannot be undone.</p>
        </ConfirmDialog>
      )}
    </Notice>
  );
}
