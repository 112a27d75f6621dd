import { and, eq } from 'drizzle-orm';
import { birTerminalsTable as terminals } from '../../database/schema/index.ts';
import { utcDay } from '../../domain/dates.ts';
import type { DeviceBranchLock, DeviceTaxRegistration } from '../../domain/store/devices.ts';
import { findDeviceLock } from '../frame/branchScope.ts';
import { belongsToAccount } from '../frame/changes.ts';
import { deviceIdOf } from '../frame/guards.ts';
import { Router } from '../frame/router.ts';

/** Routes for what an administrator has set for the calling device. */
export const ownDevice = Router();

ownDevice.get('/my-branch-lock', async (req, res) => {
  const lock = await findDeviceLock(req);
  res.json<DeviceBranchLock>(lock ?? { branchId: null, branchName: null });
});

ownDevice.get('/my-bir-terminal', async (req, res) => {
  const { birMin, birPtuNumber, birSerial, birValidUntil, active } = terminals;
  const terminal = await req.db
    .select({ birMin, birPtuNumber, birSerial, birValidUntil, active })
    .from(terminals)
    .where(and(belongsToAccount(req, terminals), eq(terminals.deviceId, deviceIdOf(req) ?? '')))
    .get();
  if (terminal) return res.json<DeviceTaxRegistration>({ ...terminal, birValidUntil: utcDay(terminal.birValidUntil) });
  return res.json<DeviceTaxRegistration>({
    birMin: null,
    birPtuNumber: null,
    birSerial: null,
    birValidUntil: null,
    active: false,
  });
});
