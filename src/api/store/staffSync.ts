import {
  branchesTable,
  departmentsTable,
  type leaveLedgerTable,
  type payPeriodAdjustmentsTable,
  type payrollPaymentsTable,
  positionsTable,
  type userPayAdjustmentsTable,
  type userScheduleOverridesTable,
  type userSchedulesTable,
  usersTable,
} from '../../database/schema/index.ts';
import { loadParentSyncId, type SyncOptions } from '../frame/changes.ts';
import type { Work } from '../frame/work.ts';

/**
 * How a staff member who is new or has a new password is sent to other devices: with the hash of the password, so that
 * they can sign in there.
 */
export function staffWithPasswordSync(work: Work): SyncOptions<typeof usersTable> {
  return { payload: async (user) => ({ ...user, ...(await parentSyncIds(work, user)) }) };
}

/**
 * How a changed staff member is sent to other devices: with the hash of their password as `firstPasswordHash`. The
 * store server ignores this hash for a person whom it knows, so it never replaces a newer password.
 */
export function changedStaffSync(work: Work): SyncOptions<typeof usersTable> {
  return {
    payload: async ({ passwordHash: firstPasswordHash, ...user }) => ({
      ...user,
      firstPasswordHash,
      ...(await parentSyncIds(work, user)),
    }),
  };
}

/** How a row that belongs to a person is sent to other devices: with the sync id of that person. */
export function withPersonSyncId(work: Work): SyncOptions<TableOfPeople> {
  return { payload: async (row) => ({ ...row, userSyncId: await loadParentSyncId(work, usersTable, row.userId) }) };
}

type TableOfPeople =
  | typeof leaveLedgerTable
  | typeof payPeriodAdjustmentsTable
  | typeof payrollPaymentsTable
  | typeof userPayAdjustmentsTable
  | typeof userScheduleOverridesTable
  | typeof userSchedulesTable;

async function parentSyncIds(
  work: Work,
  user: Pick<typeof usersTable.$inferSelect, 'branchId' | 'positionId' | 'departmentId'>,
) {
  return {
    branchSyncId: await loadParentSyncId(work, branchesTable, user.branchId),
    positionSyncId: await loadParentSyncId(work, positionsTable, user.positionId),
    departmentSyncId: await loadParentSyncId(work, departmentsTable, user.departmentId),
  };
}
