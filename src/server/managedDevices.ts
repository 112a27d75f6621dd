import { and, desc, eq, getTableColumns, isNull, sql } from 'drizzle-orm';
import { integer, sqliteTable, text as textColumn } from 'drizzle-orm/sqlite-core';
import { writeAuditLog } from '../api/frame/auditLog.ts';
import {
  belongsToAccount,
  broadcast,
  deleteRows,
  findRow,
  insertRow,
  updateRow,
  updateRows,
} from '../api/frame/changes.ts';
import { clearable, readFields, textField } from '../api/frame/fields.ts';
import { requireRight } from '../api/frame/guards.ts';
import { queryText, type RouteRequest } from '../api/frame/request.ts';
import { refuse } from '../api/frame/response.ts';
import { Router, type RouterShim } from '../api/frame/router.ts';
import type { Work } from '../api/frame/work.ts';
import { lastInvoiceNumber } from '../api/store/invoiceNumbers.ts';
import { changeSettings, readSettings, settingsRow } from '../api/store/settingsRecord.ts';
import {
  branchesTable,
  deviceBranchAssignmentsTable as locks,
  cashFundsTable as registers,
  birTerminalsTable as terminals,
} from '../database/schema/index.ts';
import { utcDay } from '../domain/dates.ts';
import { MOST_LABEL_CHARS, type PairedDevice } from '../domain/store/devices.ts';
import { newDeviceName } from '../domain/store/settings.ts';
import type { Sessions } from './sessions.ts';

const t = sqliteTable('paired_devices', {
  id: integer('number').primaryKey(),
  orvekAccountId: integer('orvek_account_id').notNull(),
  deviceId: textColumn('device_id').notNull(),
  platform: textColumn('platform'),
  firstSeenAt: integer('first_seen_at', { mode: 'timestamp_ms' }).notNull(),
  lastSeenAt: integer('last_seen_at', { mode: 'timestamp_ms' }).notNull(),
  revokedAt: integer('revoked_at', { mode: 'timestamp_ms' }),
});

/** The phones, computers and browsers that are signed in to the account, for its administrators. */
export function managedDevices(sessions: Sessions): RouterShim {
  const devices = Router();

  devices.get('/', requireRight('runTheStore'), async (req, res) => {
    // A device that is asked for by its id is returned even if it was removed.
    const asked = queryText(req, 'deviceId');
    const { orvekAccountId, revokedAt, ...device } = getTableColumns(t);
    const { birMin, birPtuNumber, birSerial, birValidUntil, birReceiptCounter, active: birActive } = terminals;
    const registration = { birMin, birPtuNumber, birSerial, birValidUntil, birActive, birReceiptCounter };
    const lastCashier = sql<string | null>`(SELECT ${registers.userName} FROM ${registers}
      WHERE ${registers.orvekAccountId} = ${t.orvekAccountId} AND ${registers.deviceId} = ${t.deviceId}
      ORDER BY ${registers.openTime} DESC LIMIT 1)`;
    const rows = await req.db
      .select({ ...device, lastCashier, branchId: locks.branchId, branchName: branchesTable.name, ...registration })
      .from(t)
      .leftJoin(locks, and(belongsToAccount(req, locks), eq(locks.deviceId, t.deviceId)))
      .leftJoin(branchesTable, and(eq(branchesTable.id, locks.branchId), belongsToAccount(req, branchesTable)))
      .leftJoin(terminals, and(belongsToAccount(req, terminals), eq(terminals.deviceId, t.deviceId)))
      .where(and(belongsToAccount(req, t), asked ? eq(t.deviceId, asked) : isNull(t.revokedAt)))
      .orderBy(desc(t.lastSeenAt), desc(t.id));
    const { knownDevices } = await readSettings(req, 'knownDevices');
    const labelOf = (deviceId: string) =>
      knownDevices.find(({ id, name }) => id === deviceId && name !== newDeviceName(id))?.name ?? null;
    res.json<PairedDevice[]>(
      rows.map((row) => ({ ...row, label: labelOf(row.deviceId), birValidUntil: utcDay(row.birValidUntil) })),
    );
  });

  devices.delete('/:id', requireRight('runTheStore'), async (req, res) => {
    const { id, deviceId } = await findDevice(req);
    await req.silent.update(t).set({ revokedAt: new Date() }).where(eq(t.id, id));
    req.afterCommit(() => void sessions.unbindDevice(req.orvekAccountId, deviceId));
    res.json({ ok: true });
  });

  devices.put('/:id/label', requireRight('runTheStore'), async (req, res) => {
    const { deviceId } = await findDevice(req);
    const { label: typed } = req.body;
    if (typed !== null && typeof typed !== 'string') refuse(400, 'label must be a string');
    const label = typed?.trim().slice(0, MOST_LABEL_CHARS).trim() || null;
    await nameDevice(req, deviceId, label);
    res.json<unknown>({ ok: true, label });
  });

  devices.put('/:id/branch', requireRight('runTheStore'), async (req, res) => {
    const { deviceId } = await findDevice(req);
    const { branchId = null } = req.body;
    const ofDevice = eq(locks.deviceId, deviceId);
    if (branchId === null) {
      await deleteRows(req, locks, ofDevice);
      return res.json<unknown>({ ok: true, branchId });
    }
    const branch = Number.isInteger(branchId) ? await findRow(req, branchesTable, Number(branchId)) : undefined;
    const place = branch ? { branchId: branch.id, branchSyncId: branch.syncId } : refuse(400, 'Branch not found');
    const [lock] = await updateRows(req, locks, ofDevice, place);
    if (!lock) await insertRow(req, locks, { deviceId, ...place });
    return res.json<unknown>({ ok: true, branchId: place.branchId });
  });

  devices.put('/:id/bir', requireRight('runTheStore'), async (req, res) => {
    const { deviceId } = await findDevice(req);
    const fields = readFields(req.body, registrationFields);
    const ofDevice = and(belongsToAccount(req, terminals), eq(terminals.deviceId, deviceId));
    const before = await req.db.select().from(terminals).where(ofDevice).get();
    const { birMin } = { ...before, ...fields };
    const birReceiptCounter = Math.max(
      before?.birReceiptCounter ?? 0,
      birMin ? await lastInvoiceNumber(req, birMin) : 0,
    );
    const changes = { ...fields, birReceiptCounter, configUpdatedAt: new Date() };
    const terminal = before
      ? (await updateRow(req, terminals, before.id, changes))!
      : await insertRow(req, terminals, { deviceId, ...changes });
    broadcast(req, 'sync:settings');
    await writeAuditLog(req, {
      action: 'bir_settings_change',
      entityType: 'birTerminals',
      entityId: terminal.id,
      beforeValue: before ? registrationOf(before) : null,
      afterValue: registrationOf(terminal),
    });
    res.json<unknown>({ ok: true, terminal: { ...terminal, birValidUntil: utcDay(terminal.birValidUntil) } });
  });

  return devices;
}

async function findDevice(req: RouteRequest): Promise<typeof t.$inferSelect> {
  const { id = '' } = req.params;
  if (!/^\d+$/.test(id)) refuse(400, 'Invalid device id');
  const device = await req.db
    .select()
    .from(t)
    .where(and(belongsToAccount(req, t), eq(t.id, Number(id))))
    .get();
  return device ?? refuse(404, 'Device not found');
}

/**
 * Names a device. The names are in the settings, which all devices have, because staff choose by name to which device
 * they send a cart.
 */
async function nameDevice(work: Work, id: string, label: string | null): Promise<void> {
  const before = await settingsRow(work);
  const device = { id, name: label ?? newDeviceName(id) };
  const isKnown = before.knownDevices.some((known) => known.id === id);
  const knownDevices = isKnown
    ? before.knownDevices.map((known) => (known.id === id ? device : known))
    : [...before.knownDevices, device];
  await changeSettings(work, before, { knownDevices });
}

const shortText = (length: number) =>
  clearable((value, key) => textField(value, key).trim().slice(0, length).trim() || null);

const registrationFields = {
  birMin: shortText(32),
  birPtuNumber: shortText(64),
  birSerial: shortText(64),
  birValidUntil: clearable((value) => {
    const time = Date.parse(String(value));
    return Number.isNaN(time) ? refuse(400, 'birValidUntil must be a valid date.') : time;
  }),
  active: Boolean,
};

type Registration = Partial<Pick<typeof terminals.$inferSelect, keyof typeof registrationFields>>;

function registrationOf({ birMin, birPtuNumber, birSerial, birValidUntil, active }: Registration) {
  return { birMin, birPtuNumber, birSerial, birValidUntil: utcDay(birValidUntil ?? null), active };
}
