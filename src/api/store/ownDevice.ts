import { and, eq } from 'drizzle-orm';
import { branchesTable, deviceBranchAssignmentsTable as t } from '../../database/schema/index.ts';
import type { DeviceBranchLock } from '../../domain/store/devices.ts';
import { ofAccount } from '../frame/changes.ts';
import { deviceIdOf } from '../frame/guards.ts';
import { Router } from '../frame/router.ts';

/** What an administrator has set for the device that asks. */
export const ownDevice = Router();

ownDevice.get('/my-branch-lock', async (req, res) => {
  const lock = await req.db
    .select({ branchId: t.branchId, branchName: branchesTable.name })
    .from(t)
    .innerJoin(branchesTable, and(eq(branchesTable.id, t.branchId), ofAccount(req, branchesTable)))
    .where(and(ofAccount(req, t), eq(t.deviceId, deviceIdOf(req) ?? '')))
    .get();
  res.json<DeviceBranchLock>(lock ?? { branchId: null, branchName: null });
});
