/*
 * Shows staff members fifty at a time, as a table or, on the phone, as compact blocks. The rows
 * come from the caller in the order given, and nothing here sorts, filters or changes them. Edit
 * and Del hand the whole person back through onEdit and onDelete, so the caller decides what
 * happens next. The state kept here is the chosen page number, and the rows and page buttons are
 * worked out from it on each render. The isOfDismissed flag switches the same list to former
 * staff, with another label and date column and no Del button.
 */
import { useMemo, useState } from 'react';
import { formatDateTime } from '../../../domain/dates.ts';
import type { Role } from '../../../domain/people.ts';
import { EMPLOYMENT_STATUS_LABELS, type EmploymentStatus, type StaffUser } from '../../../domain/store/staff.ts';
import { useAuth } from '../../shell/auth.ts';
import { actionsColumn, Badge, Button, type Column, cx, Empty, look, Table, type Tone } from '../../ui/index.ts';

const PAGE_SIZE = 50;

/**
 * Being a full Record, this stops compiling when a role is added without a tone.
 */
const ROLE_TONES: Record<Role, Tone> = {
  admin: 'Amber',
  manager: 'Good',
  multibranch: 'Neutral',
  cashier: 'Neutral',
  staff: 'Neutral',
};
const STATUS_TONES: Record<EmploymentStatus, Tone> = {
  active: 'Good',
  paid_leave: 'Info',
  unpaid_leave: 'Amber',
  terminated: 'Danger',
};

/** The list of staff, in pages of fifty. */
export function UserList({
  users,
  isOfDismissed,
  empty,
  onEdit,
  onDelete,
}: {
  users: readonly StaffUser[];
  /**
   * True for the list of former staff. The caller must pass matching users, because the flag
   * itself filters nothing.
   */
  isOfDismissed: boolean;
  empty: string;
  onEdit: (user: StaffUser) => void;
  onDelete: (user: StaffUser) => void;
}) {
  const { user: me } = useAuth();
  // The page last asked for, which may lie past the end once the list gets shorter. Use page below
  // for anything shown.
  const [chosen, setPage] = useState(1);
  // An empty list still counts as one page, so that the page number never falls to 0.
  const pages = Math.max(1, Math.ceil(users.length / PAGE_SIZE));
  // With 120 people there are 3 pages. If 20 of them go while page 3 is open, pages becomes 2 and
  // page 2 is shown, without an effect to correct the state.
  const page = Math.min(chosen, pages);
  // Page 3 of 120 people takes indexes 100 to 149, and slice stops at the end, which leaves 20
  // rows.
  const shown = useMemo(() => users.slice((page - 1) * PAGE_SIZE, page * PAGE_SIZE), [users, page]);
  const columns: Column<StaffUser>[] = [
    {
      name: 'Username',
      width: 'minmax(7rem, 1fr)',
      names: true,
      className: 'font-semibold',
      cell: ({ id, username }) => (
        <span className="block truncate">
          {username} {id === me?.id && <You />}
        </span>
      ),
    },
    { name: 'Full Name', width: 'minmax(8rem, 1.3fr)', cell: ({ fullName }) => fullName },
    {
      name: 'Position',
      width: 'minmax(6rem, 1fr)',
      cell: ({ role, isMainAdmin }) => (
        <span className="flex min-w-0 gap-1">
          <Badge tone={ROLE_TONES[role]}>{role}</Badge>
          {isMainAdmin && (
            <Badge
              tone="Amber"
              className="block! min-w-0 truncate leading-5"
              title="This account's role, deactivation, and deletion are permanently locked — username/password can still be edited."
            >
              Main Admin
            </Badge>
          )}
        </span>
      ),
    },
    {
      name: 'Department',
      spare: true,
      width: 'minmax(6rem, 1fr)',
      className: 'text-ink-2',
      // The id stands in when there is no name: department 7 reads “Dept 7”. A dash means that no
      // department is set.
      cell: ({ departmentId, departmentName }) => departmentName ?? (departmentId ? `Dept ${departmentId}` : '—'),
    },
    {
      name: 'Branch',
      spare: true,
      width: 'minmax(6rem, 1fr)',
      className: 'text-ink-2',
      // No branch is not a gap in the data: it means no restriction, as in the “All branches”
      // choice of the editor.
      cell: ({ branchId, branchName }) => branchName ?? (branchId ? `Branch ${branchId}` : 'All branches'),
    },
    {
      name: 'Status',
      width: '7rem',
      cell: ({ employmentStatus: status }) => (
        <Badge tone={STATUS_TONES[status]}>{EMPLOYMENT_STATUS_LABELS[status]}</Badge>
      ),
    },
    {
      name: isOfDismissed ? 'Terminated' : 'Created',
      spare: true,
      width: '11rem',
      className: 'money text-ink-2',
      // A former member without a termination date gets the creation time, so the cell isn't left
      // without a date.
      cell: ({ createdAt, terminatedAt }) => formatDateTime((isOfDismissed && terminatedAt) || createdAt),
    },
    actionsColumn({
      width: '7rem',
      // The main admin and the signed-in person can't be deleted from here. In the list of former
      // staff the button is left out for everybody, so no space needs keeping.
      cell: (user) => (
        <>
          <EditButton user={user} onEdit={onEdit} />
          {!isOfDismissed && (
            <Button
              kind="quiet"
              size="small"
              // Keep the space of the hidden button, so that the other buttons stay aligned.
              className={cx(look.rowDelete, (user.isMainAdmin || user.id === me?.id) && 'invisible')}
              aria-label={`Delete ${user.username}`}
              onClick={() => onDelete(user)}
            >
              Del
            </Button>
          )}
        </>
      ),
    }),
  ];
  return (
    <>
      <Table
        label={isOfDismissed ? 'Former staff' : 'Staff'}
        rows={shown}
        rowKey={({ id }) => id}
        columns={columns}
        searchedFor={page}
        phone={(user) => <Block user={user} isMe={user.id === me?.id} onEdit={onEdit} />}
        empty={<Empty title={empty} />}
      />
      {pages > 1 && (
        <nav aria-label="Pages" className="flex items-center justify-center gap-3 border-t border-line p-2">
          <Button size="small" disabled={page === 1} onClick={() => setPage(page - 1)}>
            ← Prev
          </Button>
          <span className="money text-sm text-ink-2">
            Page {page} of {pages}
          </span>
          <Button size="small" disabled={page === pages} onClick={() => setPage(page + 1)}>
            Next →
          </Button>
        </nav>
      )}
    </>
  );
}

const You = () => <span className="font-normal text-ink-3">(you)</span>;

function EditButton({ user, onEdit }: { user: StaffUser; onEdit: (user: StaffUser) => void }) {
  return (
    <Button kind="quiet" size="small" aria-label={`Edit ${user.username}`} onClick={() => onEdit(user)}>
      Edit
    </Button>
  );
}

/**
 * Roles not named here get no class and keep the colour of the line around them.
 */
const ROLE_INK: Partial<Record<Role, string>> = { admin: 'text-amber', manager: 'text-good' };
/**
 * Both kinds of leave have the same colour, so the dot's label and title are what tells them
 * apart.
 */
const DOTS: Record<EmploymentStatus, string> = {
  active: 'text-good',
  paid_leave: 'text-amber',
  unpaid_leave: 'text-amber',
  terminated: 'text-danger',
};

/** A staff member in the list on the phone. */
function Block({ user, isMe, onEdit }: { user: StaffUser; isMe: boolean; onEdit: (user: StaffUser) => void }) {
  const { username, fullName, role, employmentStatus: status } = user;
  const label = EMPLOYMENT_STATUS_LABELS[status];
  return (
    <div className="flex items-center gap-3">
      <div className="min-w-0 flex-1">
        <div className="truncate font-semibold">{fullName}</div>
        <div className="truncate text-xs text-ink-2">
          {username} {isMe && <You />} · <span className={ROLE_INK[role]}>{role}</span>
        </div>
      </div>
      <span role="img" aria-label={label} title={label} className={cx('text-sm', DOTS[status])}>
        ●
      </span>
      <EditButton user={user} onEdit={onEdit} />
    </div>
  );
}
