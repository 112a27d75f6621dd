import bcrypt from 'bcryptjs';
import { expect, test } from 'vitest';
import { customerLedgerTable, usersTable } from '../../database/schema/index.ts';
import { type CustomerStatementEntry, openDebts } from '../../domain/customers/customers.ts';
import { startOfDay } from '../../domain/dates.ts';
import { insertRow, updateRow } from '../frame/changes.ts';
import { startTestDevice, type TestDevice } from '../testing.ts';

type Entry = Pick<typeof customerLedgerTable.$inferInsert, 'type' | 'orderId'> & { amount: number; due?: string };

async function openAccount(device: TestDevice, entries: Entry[] = []): Promise<number> {
  const { body } = await device.ask('POST', '/customers', { name: 'Maria Cruz', phone: '0917' });
  await device.write(async (work) => {
    for (const [at, { amount, due, ...entry }] of entries.entries()) {
      const createdAt = startOfDay(2026, 0, 1 + at);
      const values = { ...entry, customerId: body.id, amount: String(amount), createdAt };
      await insertRow(work, customerLedgerTable, { ...values, dueDate: due ? new Date(due) : null });
    }
  });
  return body.id;
}

const [JAN, FEB, MAR] = ['2026-01-31T00:00:00.000Z', '2026-02-28T00:00:00.000Z', '2026-03-31T00:00:00.000Z'];

test.each<[string, Entry[], number, string | null]>([
  ['nothing', [], 0, null],
  ['a charge', [{ type: 'charge', amount: 100, due: JAN }], 100, JAN],
  [
    'a payment covers the oldest debts first',
    [
      { type: 'charge', amount: 100, due: JAN },
      { type: 'charge', amount: 50, due: FEB },
      { type: 'payment', amount: 120 },
      { type: 'charge', amount: 10, due: MAR },
    ],
    40,
    FEB,
  ],
  [
    'a later sale is due sooner',
    [
      { type: 'charge', amount: 100, due: MAR },
      { type: 'charge', amount: 50, due: FEB },
    ],
    150,
    FEB,
  ],
  [
    'a void cancels the debt of its own sale, not the oldest debt',
    [
      { type: 'charge', amount: 100, due: JAN, orderId: 1 },
      { type: 'charge', amount: 100, due: FEB, orderId: 2 },
      { type: 'void', amount: 100, orderId: 2 },
    ],
    100,
    JAN,
  ],
  [
    'a sale that was half paid was refunded before the next',
    [
      { type: 'charge', amount: 100, due: JAN, orderId: 1 },
      { type: 'payment', amount: 50 },
      { type: 'refund', amount: 50, orderId: 1 },
      { type: 'charge', amount: 70, due: FEB, orderId: 2 },
    ],
    70,
    FEB,
  ],
  [
    'a part was refunded, and the rest is owed',
    [
      { type: 'charge', amount: 100, due: JAN, orderId: 1 },
      { type: 'refund', amount: 60, orderId: 1 },
    ],
    40,
    JAN,
  ],
  [
    'a double refund was charged again',
    [
      { type: 'charge', amount: 100, due: JAN },
      { type: 'payment', amount: 100 },
      { type: 'charge', amount: 100, due: JAN, orderId: 1 },
      { type: 'refund', amount: 100, orderId: 1 },
      { type: 'refund', amount: 100, orderId: 1 },
      { type: 'adjustment', amount: 100, orderId: 1 },
      { type: 'charge', amount: 70, due: FEB, orderId: 2 },
    ],
    70,
    FEB,
  ],
  [
    'paid to the centavo',
    [
      { type: 'charge', amount: 0.1, due: JAN },
      { type: 'charge', amount: 0.2, due: JAN },
      { type: 'payment', amount: 0.3 },
    ],
    0,
    null,
  ],
  [
    'the balance was paid as shown, half a centavo more than the sale',
    [
      { type: 'charge', amount: 1.125, due: JAN },
      { type: 'payment', amount: 1.13 },
    ],
    0,
    null,
  ],
  [
    'more was paid than owed',
    [
      { type: 'charge', amount: 10, due: JAN },
      { type: 'payment', amount: 30 },
    ],
    -20,
    null,
  ],
])('what a customer owes: %s', async (_, entries, balance, nextDueDate) => {
  const device = await startTestDevice();
  await device.database.run(
    `INSERT INTO orders (id, sync_id, orvek_account_id, branch_id, ref_number, total, subtotal, payment_method)
     VALUES (1, 'a', 2, 2, 'A', '1', '1', 'credit'), (2, 'b', 2, 2, 'B', '1', '1', 'credit')`,
  );
  const id = await openAccount(device, entries);
  expect((await device.ask('GET', `/customers/${id}`)).body).toMatchObject({ balance, nextDueDate });
  expect((await device.ask('GET', '/customers')).body).toMatchObject([{ id, balance, nextDueDate }]);
  const ledger: CustomerStatementEntry[] = (await device.ask('GET', `/customers/${id}/ledger`)).body;
  expect(ledger).toHaveLength(entries.length);
  const due = openDebts(ledger).flatMap(({ dueDate }) => dueDate ?? []);
  expect(due.sort()[0] ?? null).toBe(nextDueDate);
  expect((await device.ask('DELETE', `/customers/${id}`)).status).toBe(balance > 0 ? 409 : 204);
});

test('a payment needs the password of the person who takes it, and a retry adds no second one', async () => {
  const device = await startTestDevice();
  const passwordHash = bcrypt.hashSync('secret', 4);
  await device.write((work) => updateRow(work, usersTable, 2, { passwordHash }));
  const id = await openAccount(device, [{ type: 'charge', amount: 100.5 }]);
  const payment = { amount: 100.5, paymentMethod: 'cash', acceptedByCashierId: 2, cashierPassword: 'secret' };
  const pay = async (changes: object) => {
    const { status, body } = await device.ask('POST', `/customers/${id}/payments`, { ...payment, ...changes });
    return body.error ?? status;
  };

  for (const amount of [0, -5, 'ten', '1e999', [5], null]) {
    expect(await pay({ amount })).toBe('Amount must be greater than 0.');
  }
  expect(await pay({ amount: 4800016123456 })).toMatch(/too large/);
  expect(await pay({ paymentMethod: 'card' })).toBe("Payment method must be 'cash' or 'ewallet'.");
  expect(await pay({ cashierPassword: '' })).toBe('Cashier accepting the payment and their password are required.');
  expect(await pay({ cashierPassword: 'wrong' })).toBe('Invalid cashier or password.');
  expect(await pay({ acceptedByCashierId: 3 })).toBe('Invalid cashier or password.');

  device.takeOutbox();
  for (const _ of ['sent', 'sent again']) expect(await pay({ syncId: 'payment-1', deviceId: 'till' })).toBe(201);
  expect(device.takeOutbox()).toMatchObject([{ tableName: 'customer_ledger', op: 'insert', syncId: 'payment-1' }]);
  expect((await device.ask('GET', `/customers/${id}`)).body.balance).toBe(0);
  const taken = await device.ask('GET', '/customers/ledger/all?deviceId=till&cashierId=2');
  expect(taken.body).toMatchObject([{ type: 'payment', amount: 100.5, cashierName: 'Ana Reyes' }]);
  expect((await device.ask('GET', '/customers/ledger/all?deviceId=another')).body).toMatchObject([{ type: 'charge' }]);
});

test('a retry adds no second customer, and saves what was corrected', async () => {
  const { ask } = await startTestDevice();
  const sent = { syncId: 'ben', name: 'Ben', phone: '1' };
  const first = await ask('POST', '/customers', sent);
  expect(await ask('POST', '/customers', sent)).toEqual(first);
  await ask('POST', '/customers', { ...sent, phone: '2' });
  expect((await ask('GET', '/customers')).body).toMatchObject([{ ...first.body, phone: '2' }]);
});

test('a referral code belongs to only one customer', async () => {
  const { ask } = await startTestDevice();
  const { body: ana } = await ask('POST', '/customers', { name: 'Ana María 2', phone: '1', referralCode: ' ana-1 ' });
  expect((await ask('GET', '/customers/by-code/ana-1')).body).toMatchObject({ id: ana.id, referralCode: 'ANA-1' });
  expect(await ask('POST', '/customers', { name: 'Ben', phone: '2', referralCode: 'ANA-1' })).toEqual({
    status: 409,
    body: { error: 'This referral code is taken.' },
  });
  const { body: ben } = await ask('POST', '/customers', { name: 'Ben 7', phone: '2', referredByCustomerId: ana.id });
  expect(ben.referralCode).toMatch(/^BEN-[A-HJ-KM-NP-TV-Z2-9]{4}$/);
  const edited = await ask('PUT', `/customers/${ben.id}`, { notes: ' Pays on Fridays ', referralCode: 'NEW' });
  expect(edited.body).toEqual({ ...ben, notes: 'Pays on Fridays' });
});
