import { type attendanceRequestsTable, usersTable } from '../../database/schema/index.ts';
import { loadParentSyncId, type SyncOptions } from '../frame/changes.ts';
import type { Work } from '../frame/work.ts';

export type StoredRequest = typeof attendanceRequestsTable.$inferSelect;

/** How a request is sent to other devices: with the sync ids of the up to three people whom it names. */
export function withPeopleSyncIds(work: Work): SyncOptions<typeof attendanceRequestsTable> {
  return {
    payload: async (request) => ({
      ...request,
      requesterUserSyncId: await loadParentSyncId(work, usersTable, request.requesterUserId),
      swapWithUserSyncId: await loadParentSyncId(work, usersTable, request.swapWithUserId),
      approvedByUserSyncId: await loadParentSyncId(work, usersTable, request.approvedByUserId),
    }),
  };
}

/**
 * How a cancelled request is sent to other devices: with its status, because the store server may have got an approval
 * in the meantime.
 */
export const cancelledRequestSync: SyncOptions<typeof attendanceRequestsTable> = {
  payload: ({ status }) => ({ status }),
};
