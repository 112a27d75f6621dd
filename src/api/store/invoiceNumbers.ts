import { and, eq, isNotNull, isNull, lt, max, notInArray, or, sql } from 'drizzle-orm';
import { ordersTable as o, posSettingsTable as settings, birTerminalsTable as t } from '../../database/schema/index.ts';
import { timeOfChange } from '../../database/writes.ts';
import type { InvoiceNumber } from '../../domain/store/devices.ts';
import { belongsToAccount, insertRow, publishChange, updateRows } from '../frame/changes.ts';
import { deviceIdOf } from '../frame/guards.ts';
import type { RouteRequest } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import type { Handler } from '../frame/router.ts';
import type { Work } from '../frame/work.ts';

/** Gives the calling device the next number for its own tax invoices. */
export const drawInvoiceNumber: Handler = async (req, res) => {
  res.json<InvoiceNumber>(await takeInvoiceNumber(req));
};

export async function takeInvoiceNumber(req: RouteRequest): Promise<InvoiceNumber> {
  const deviceId =
    deviceIdOf(req) ?? refuse(400, "This terminal isn't sending a device identity — reload the app and try again.");
  const terminal = (await countUp(req, deviceId)) ?? (await adoptFirstRegistration(req, deviceId));
  const { birReceiptCounter: counter, birMin: min, birPtuNumber: ptuNumber, birSerial: serial } = terminal ?? {};
  if (!counter || !min || !ptuNumber || !serial) return refuse(400, NOT_REGISTERED);
  return { counter, min, ptuNumber, serial };
}

const NOT_REGISTERED =
  'This terminal is not registered for BIR receipt issuance. An admin must assign it a Machine Identification Number (MIN) in Settings → Devices before it can print Sales Invoices. If this PC was previously registered, it may have a new device identity (cleared browser data, re-paired) — contact your admin to re-link it.';

type Terminal = typeof t.$inferSelect;

/**
 * Takes the next number. If the request is refused later, the number is not used up, because the whole request is
 * undone.
 */
async function countUp(work: Work, deviceId: string): Promise<Terminal | undefined> {
  const [terminal] = await work.silent
    .update(t)
    .set({ birReceiptCounter: sql`${t.birReceiptCounter} + 1`, updatedAt: timeOfChange(t.updatedAt) })
    .where(and(belongsToAccount(work, t), eq(t.deviceId, deviceId)))
    .returning();
  if (!terminal) return undefined;
  if (!terminal.active) refuse(400, NOT_REGISTERED);
  await publishChange(work, t, 'update', terminal, {
    payload: ({ syncId, orvekAccountId, birReceiptCounter, updatedAt }) => {
      return { __birTerminalKind: 'counter', syncId, orvekAccountId, deviceId, birReceiptCounter, updatedAt };
    },
  });
  return terminal;
}

/** Older versions had one registration for the whole shop. This device takes it over, if it is complete and free. */
async function adoptFirstRegistration(work: Work, deviceId: string): Promise<Terminal | undefined> {
  const first = await takeFirstRegistration(work);
  if (!first?.birMin || !first.birPtuNumber || !first.birSerial) return undefined;
  const { birMin, birPtuNumber, birSerial, birValidUntil } = first;
  return insertRow(work, t, {
    deviceId,
    birMin,
    birPtuNumber,
    birSerial,
    birValidUntil,
    birReceiptCounter: (await lastInvoiceNumber(work, birMin)) + 1,
    configUpdatedAt: new Date(),
  });
}

/**
 * Marks the registration from older versions as taken, and returns it. Undefined if it is marked already, or if a
 * device is registered with its machine number (MIN).
 */
export async function takeFirstRegistration(work: Work): Promise<typeof settings.$inferSelect | undefined> {
  const registered = work.db
    .select({ min: t.birMin })
    .from(t)
    .where(and(belongsToAccount(work, t), isNotNull(t.birMin)));
  const isFree = or(isNull(settings.birMin), notInArray(settings.birMin, registered));
  const [first] = await work.silent
    .update(settings)
    .set({ birTerminalsMigratedAt: new Date() })
    .where(and(belongsToAccount(work, settings), isNull(settings.birTerminalsMigratedAt), isFree))
    .returning();
  return first;
}

/**
 * The last known invoice number under a machine identification number (MIN), on whichever device. A till whose browser
 * data was cleared is a new device. Once it gets the MIN of the old one, it continues the old one's numbers.
 */
export async function lastInvoiceNumber(work: Work, min: string): Promise<number> {
  const counters = await Promise.all([
    work.db
      .select({ last: max(t.birReceiptCounter) })
      .from(t)
      .where(and(belongsToAccount(work, t), eq(t.birMin, min)))
      .get(),
    work.db
      .select({ last: settings.birReceiptCounter })
      .from(settings)
      .where(and(belongsToAccount(work, settings), eq(settings.birMin, min)))
      .get(),
    work.db
      .select({ last: max(o.siNumber) })
      .from(o)
      .where(and(belongsToAccount(work, o), eq(o.birMin, min)))
      .get(),
  ]);
  return Math.max(...counters.map((found) => found?.last ?? 0));
}

/**
 * Raises the invoice counters of a machine to the number of a sale that this server had lost, so that no till issues
 * that number again. The machine decides, not the device of the sale, because another till may have printed the
 * invoice.
 */
export async function skipRestoredNumber(
  work: Work,
  { birMin, siNumber }: Pick<typeof o.$inferSelect, 'birMin' | 'siNumber'>,
): Promise<void> {
  if (!birMin || !siNumber) return;
  await updateRows(work, t, and(eq(t.birMin, birMin), lt(t.birReceiptCounter, siNumber)), {
    birReceiptCounter: siNumber,
  });
}
