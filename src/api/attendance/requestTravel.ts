import { type attendanceRequestsTable, usersTable } from '../../database/schema/index.ts';
import { loadParentSyncId, type Travel } from '../frame/changes.ts';
import type { Work } from '../frame/work.ts';

export type StoredRequest = typeof attendanceRequestsTable.$inferSelect;

/** A request names up to three people by the ids that they have on all devices. */
export function ofPeople(work: Work): Travel<typeof attendanceRequestsTable> {
  return {
    payload: async (request) => ({
      ...request,
      requesterUserSyncId: await loadParentSyncId(work, usersTable, request.requesterUserId),
      swapWithUserSyncId: await loadParentSyncId(work, usersTable, request.swapWithUserId),
      approvedByUserSyncId: await loadParentSyncId(work, usersTable, request.approvedByUserId),
    }),
  };
}

/** The store server has to know whether a request was still open when it was cancelled: it may have been approved since. */
export const whatWasCancelled: Travel<typeof attendanceRequestsTable> = { payload: ({ status }) => ({ status }) };
