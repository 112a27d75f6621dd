/*
 * Shows the staff in two tabs with search and a department filter, and opens the editor or the
 * delete dialog over them. The page component holds which person is being edited or deleted, and
 * the tabs only report the choice through callbacks. Both parts read the staff through the same
 * hook, so the editor gets the whole list and not just the filtered rows.
 */
import { useMemo, useState } from 'react';
import { type StaffUser, searchStaff } from '../../../domain/store/staff.ts';
import { useDepartments } from '../../attendance/api.ts';
import { Page } from '../../shell/page.tsx';
import { refresh } from '../../shell/queries.ts';
import { Button, Card, ConfirmDialog, cx, Loaded, look, PageHead, SearchField, Select, Tabs } from '../../ui/index.ts';
import { deleteUser, useAllStaff } from '../api.ts';
import { UserEditor } from './userEditor.tsx';
import { UserList } from './userList.tsx';

/**
 * The values are literal types, from which the state of the chosen tab takes its type.
 */
const TABS = [
  { value: 'active', label: 'Active Staff' },
  { value: 'terminated', label: 'Terminated' },
] as const;

/** The list of current and former staff, as a page or as a part of another page (`embedded`). */
export default function UsersPage({
  embedded = false,
  onPrintSchedules,
}: {
  embedded?: boolean;
  /**
   * Without this callback, the print button is not shown.
   */
  onPrintSchedules?: () => void;
}) {
  // Undefined means closed, an empty object opens the editor for a new user, and an object with
  // `user` opens it for that person. The wrapping object is what tells "new" from "closed".
  const [editor, setEditor] = useState<{ user?: StaffUser }>();
  const [deleting, setDeleting] = useState<StaffUser>();
  const staff = useAllStaff();
  const actions = (
    <>
      {onPrintSchedules && <Button onClick={onPrintSchedules}>Print Schedules</Button>}
      <Button kind="main" data-first onClick={() => setEditor({})}>
        + Add User
      </Button>
    </>
  );
  // Built once here, so that the embedded card and the full page show the same list with the same
  // callbacks.
  const list = <StaffTabs onEdit={(user) => setEditor({ user })} onDelete={setDeleting} />;
  return (
    <>
      {embedded ? (
        <Card title="Staff" beside={actions}>
          {list}
        </Card>
      ) : (
        <Page>
          <PageHead title="Staff">{actions}</PageHead>
          <section data-card className={cx(look.card, 'overflow-clip')}>
            {list}
          </section>
        </Page>
      )}
      {editor && <UserEditor opened={editor.user} staff={staff.data ?? []} onClose={() => setEditor(undefined)} />}
      {deleting && (
        <ConfirmDialog
          title={`Delete user "${deleting.username}"?`}
          act="Delete"
          doing="Deleting…"
          onConfirm={async () => {
            await deleteUser(deleting.id);
            // Runs only if the deletion succeeded. It is awaited so that the confirmation does not
            // count as finished before the refresh is.
            await refresh('users');
          }}
          onClose={() => setDeleting(undefined)}
        >
          This also deletes their time records and pay, even from past payrolls and the Books. To keep these, edit{' '}
          {deleting.fullName || deleting.username} instead and choose the status "Terminated".
        </ConfirmDialog>
      )}
    </>
  );
}

function StaffTabs({ onEdit, onDelete }: { onEdit: (user: StaffUser) => void; onDelete: (user: StaffUser) => void }) {
  const staff = useAllStaff();
  const departments = useDepartments();
  const [tab, setTab] = useState<(typeof TABS)[number]['value']>('active');
  const [text, setText] = useState('');
  // Kept as text because the options of the select have text values. An empty string stands for
  // all departments.
  const [departmentId, setDepartmentId] = useState('');
  const isOfDismissed = tab === 'terminated';
  // Spaces alone are no search, so they show neither the count nor the message about missing
  // matches.
  const isFiltered = !!(text.trim() || departmentId);
  // Everybody whose status is not "terminated" belongs to the active tab, whatever else the status
  // says. The result is empty until the staff is loaded, and is kept between renders so that the
  // search below is not repeated needlessly.
  const ofTab = useMemo(
    () => staff.data?.filter(({ employmentStatus }) => (employmentStatus === 'terminated') === isOfDismissed) ?? [],
    [staff.data, isOfDismissed],
  );
  // Searches only within the chosen tab. "All departments" becomes 0 here, because `Number('')` is
  // 0, while "7" becomes 7.
  const shown = useMemo(
    () => searchStaff(ofTab, { text, departmentId: Number(departmentId) }),
    [ofTab, text, departmentId],
  );
  // Also used when a filter is set but the tab itself is empty: with 0 people in the tab, blaming
  // the filter would mislead. With 12 people and no match, the message about the filter appears
  // instead.
  const nobody = isOfDismissed ? 'No terminated employees on record.' : 'No active staff yet.';
  return (
    <Tabs
      label="Staff"
      tabs={TABS}
      chosen={tab}
      onChange={setTab}
      className="[&>[role=tablist]]:px-4 phone:[&>[role=tablist]]:px-3"
    >
      <div className="flex flex-wrap items-center gap-2 px-4 py-3 phone:px-3">
        <SearchField
          aria-label="Search staff"
          placeholder="Search name or username…"
          className="w-72 phone:w-full"
          value={text}
          onChange={setText}
        />
        <Select
          aria-label="Department"
          className="w-52 phone:w-full"
          options={[
            { value: '', label: 'All departments' },
            ...(departments.data ?? [])
              .filter(({ isActive }) => isActive)
              .map(({ id, name }) => ({ value: String(id), label: name })),
          ]}
          value={departmentId}
          onChange={setDepartmentId}
        />
        {isFiltered && staff.data && (
          <span role="status" className="money text-sm text-ink-2">
            {shown.length} of {ofTab.length} shown
          </span>
        )}
      </div>
      <Loaded query={staff} failed="Couldn't load the staff">
        {() => (
          <UserList
            // Another tab or search starts on the first page.
            key={`${tab} ${text} ${departmentId}`}
            users={shown}
            isOfDismissed={isOfDismissed}
            empty={isFiltered && ofTab.length > 0 ? 'No staff match your search/filter.' : nobody}
            onEdit={onEdit}
            onDelete={onDelete}
          />
        )}
      </Loaded>
    </Tabs>
  );
}
