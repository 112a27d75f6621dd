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

/** Sends a new staff member to other devices with the hash of their password, so that they can sign in there. */
export function newStaffSync(work: Work): SyncOptions<typeof usersTable> {
  return { payload: async (user) => ({ ...user, ...(await parentSyncIds(work, user)) }) };
}

/**
 * Sends a changed staff member to other devices. Their password was not changed, so it must not replace a newer one. It
 * is used only where the person is not known yet, because somebody there already had their old username.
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

/** Sends a row that belongs to a person to other devices, with the sync id of the person. */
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
