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
import { loadParentSyncId, type Travel } from '../frame/changes.ts';
import type { Work } from '../frame/work.ts';

/** A new staff member travels with the password, or nobody could sign in with it elsewhere. */
export function newStaff(work: Work): Travel<typeof usersTable> {
  return { payload: async (user) => ({ ...user, ...(await parentSyncIds(work, user)) }) };
}

/**
 * An unchanged password must not undo a newer one. It counts only where the person is not known yet, because the username
 * was taken there before it was changed.
 */
export function changedStaff(work: Work): Travel<typeof usersTable> {
  return {
    payload: async ({ passwordHash: firstPasswordHash, ...user }) => ({
      ...user,
      firstPasswordHash,
      ...(await parentSyncIds(work, user)),
    }),
  };
}

/** What belongs to a person names them by the id that they have on all devices. */
export function ofPerson(work: Work): Travel<TableOfPeople> {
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
