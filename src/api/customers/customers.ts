import { and, asc, desc, eq, gte, isNull, or } from 'drizzle-orm';
import { customerLedgerTable as l, ordersTable as o, customersTable as t } from '../../database/schema/index.ts';
import type { Customer, CustomerLedgerEntry, CustomerStatementEntry } from '../../domain/customers/customers.ts';
import {
  belongsToAccount,
  deleteRow,
  deleteRows,
  findBySyncId,
  findRow,
  insertRow,
  updateRow,
} from '../frame/changes.ts';
import { withoutTransaction } from '../frame/dispatcher.ts';
import { optionalInstant, optionalText } from '../frame/fields.ts';
import { requireRight } from '../frame/guards.ts';
import { BEGINNING, readHistory } from '../frame/history.ts';
import { timeZoneOf } from '../frame/localDays.ts';
import { longRead, tillRead } from '../frame/longRead.ts';
import { queryNumber, queryText, type RouteRequest } from '../frame/request.ts';
import { type RouteResponse, refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import { keepPaymentsAsEntries } from '../register/moneyBack.ts';
import { findByReferralCode, readCustomerForm, referralCodeFor } from './customerForm.ts';
import { customerRecord, ledgerRecord } from './customerRecords.ts';
import { readDebt, readDebts } from './debts.ts';
import { takePayment } from './payments.ts';

/** Routes for customers, and what they owe. */
export const customers = Router();

const NOT_FOUND = 'Customer not found';
const MAX_ROWS = 5000;

customers.get('/by-code/:code', async (req, res) => {
  const code = (req.params.code ?? '').trim().toUpperCase() || refuse(400, 'Referral code required.');
  const customer = (await findByReferralCode(req, code)) ?? refuse(404, 'No customer with that referral code.');
  res.json<Customer>(customerRecord(customer));
});

customers.get('/', tillRead, async (req, res) => {
  const debts = await readDebts(req);
  const rows = await req.db.select().from(t).where(belongsToAccount(req, t)).orderBy(asc(t.name), asc(t.id));
  res.json<Customer[]>(rows.map((customer) => customerRecord(customer, debts.get(customer.id))));
});

customers.get('/:id', async (req, res) => {
  const customer = (await findRow(req, t, req.params.id)) ?? refuse(404, NOT_FOUND);
  res.json<Customer>(customerRecord(customer, await readDebt(req, customer.id)));
});

customers.post('/', async (req, res) => {
  const { name, phone, referralCode } = req.body;
  if (!name || !phone) refuse(400, 'Name and phone are required.');
  const syncId = optionalText(req.body.syncId) ?? undefined;
  const form = readCustomerForm(req.body);
  const sent = await findBySyncId(req, t, syncId);
  // A retry also saves what was corrected since the first try.
  const customer =
    (sent && (await updateRow(req, t, sent.id, form))) ??
    (await insertRow(req, t, {
      ...form,
      syncId,
      name: form.name ?? '',
      phone: form.phone ?? '',
      active: req.body.active !== false,
      referralCode: await referralCodeFor(req, String(name), referralCode),
    }));
  res.status(201).json<Customer>(customerRecord(customer));
});

customers.put('/:id', async (req, res) => {
  const customer = (await updateRow(req, t, req.params.id, readCustomerForm(req.body))) ?? refuse(404, NOT_FOUND);
  const { balance } = await readDebt(req, customer.id);
  res.json<Customer>(customerRecord(customer, { balance, nextDueDate: null }));
});

customers.delete('/all', requireRight('runTheStore'), async (req, res) => {
  const debts = await readDebts(req);
  await keepPaymentsAsEntries(req, undefined);
  // Sends what each customer owes on this device. If a customer owes more on the store server, the server keeps them.
  await deleteRows(req, t, undefined, { payload: ({ id }) => ({ owed: debts.get(id)?.balance }) });
  res.status(204).end();
});

customers.delete('/:id', requireRight('supervise'), async (req, res) => {
  const id = Number.parseInt(req.params.id ?? '', 10);
  if ((await readDebt(req, id)).balance > 0) refuse(409, 'Customer still has an outstanding balance.');
  await keepPaymentsAsEntries(req, eq(l.customerId, id));
  await deleteRow(req, t, id);
  res.status(204).end();
});

/** The latest ledger entries of all customers. What a register has taken comes from `readShift`. */
customers.get('/ledger/all', longRead, async (req, res) => {
  const cashierId = queryNumber(req, 'cashierId');
  const deviceId = queryText(req, 'deviceId');
  const since = queryText(req, 'from');
  const { data } = await readHistory(req, res, {
    path: '/api/sync/customer-ledger',
    query: { from: since, cashierId: cashierId?.toString(), deviceId },
    tz: timeZoneOf(req),
    since: since ?? BEGINNING,
  });
  if (data !== undefined) return res.json<unknown>(data);
  const from = optionalInstant(since);
  const rows = await req.db
    .select()
    .from(l)
    .where(
      and(
        belongsToAccount(req, l),
        from ? gte(l.createdAt, from) : undefined,
        cashierId === undefined ? undefined : eq(l.cashierId, cashierId),
        // Refunds and voids have no device id.
        deviceId ? or(eq(l.deviceId, deviceId), isNull(l.deviceId), eq(l.deviceId, '')) : undefined,
      ),
    )
    .orderBy(desc(l.createdAt), desc(l.id))
    .limit(MAX_ROWS);
  res.json<CustomerLedgerEntry[]>(rows.map(ledgerRecord));
});

customers.get('/:id/ledger', async (req, res) => {
  const rows = await req.db
    .select({ entry: l, orderRefNumber: o.refNumber, orderVoidedAt: o.voidedAt })
    .from(l)
    .leftJoin(o, and(eq(o.id, l.orderId), belongsToAccount(req, o)))
    .where(and(belongsToAccount(req, l), eq(l.customerId, Number.parseInt(req.params.id ?? '', 10))))
    .orderBy(desc(l.createdAt), desc(l.id));
  const entries = rows.map(({ entry, ...order }) => ({ ...ledgerRecord(entry), ...order }));
  const sales = await olderSales(req, res, entries);
  res.json<CustomerStatementEntry[]>(entries.map((entry) => ({ ...entry, ...sales.get(entry.id) })));
});

type SaleOfEntry = Pick<CustomerStatementEntry, 'orderId' | 'orderRefNumber' | 'orderVoidedAt'>;

/**
 * Finds the sales to which older debts belong. A phone has old debts but may lack their sales, so it asks the store
 * server.
 */
async function olderSales(
  req: RouteRequest,
  res: RouteResponse,
  entries: { type: string; orderRefNumber: string | null; createdAt: Date }[],
): Promise<Map<number, SaleOfEntry>> {
  const oldest = entries.findLast(({ type, orderRefNumber }) => type !== 'payment' && !orderRefNumber);
  if (!oldest) return new Map();
  const { data } = await readHistory(req, res, {
    path: `/api/sync/customers/${Number(req.params.id)}/ledger`,
    tz: timeZoneOf(req),
    since: oldest.createdAt.toISOString(),
  });
  const known: CustomerStatementEntry[] = Array.isArray(data) ? data : [];
  return new Map(
    known.map(({ id, orderId, orderRefNumber, orderVoidedAt }) => [id, { orderId, orderRefNumber, orderVoidedAt }]),
  );
}

customers.post(
  '/:id/payments',
  withoutTransaction(async (req, res) => {
    res.status(201).json<CustomerStatementEntry>(await takePayment(req, req.params.id));
  }),
);
