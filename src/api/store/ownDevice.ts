import { and, eq } from 'drizzle-orm';
import {
  branchesTable,
  deviceBranchAssignmentsTable as t,
  birTerminalsTable as terminals,
} from '../../database/schema/index.ts';
import { dayOf } from '../../domain/dates.ts';
import type { DeviceBranchLock, InvoiceTerminal } from '../../domain/store/devices.ts';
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

ownDevice.get('/my-bir-terminal', async (req, res) => {
  const { birMin, birPtuNumber, birSerial, birValidUntil, active } = terminals;
  const terminal = await req.db
    .select({ birMin, birPtuNumber, birSerial, birValidUntil, active })
    .from(terminals)
    .where(and(ofAccount(req, terminals), eq(terminals.deviceId, deviceIdOf(req) ?? '')))
    .get();
  if (terminal) return res.json<InvoiceTerminal>({ ...terminal, birValidUntil: dayOf(terminal.birValidUntil) });
  return res.json<InvoiceTerminal>({
    birMin: null,
    birPtuNumber: null,
    birSerial: null,
    birValidUntil: null,
    active: false,
  });
});
