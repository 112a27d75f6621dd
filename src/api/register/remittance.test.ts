import { beforeEach, expect, test } from 'vitest';
import { remittanceReferenceIndexTable } from '../../database/schema/index.ts';
import { insertRow } from '../frame/changes.ts';
import { startTestDevice, type TestDevice } from '../testing.ts';

let device: TestDevice;
const sale = { platform: 'GCash', recipientAccount: '0917', amount: 1000, serviceFee: 15 };
const record = (changes: object = {}) => device.ask('POST', '/remittance', { ...sale, ...changes });

beforeEach(async () => {
  device = await startTestDevice();
});

const openRegister = (...accounts: string[]) =>
  device.ask('POST', '/cash-funds/open', {
    openAmount: 0,
    ewalletOpenings: accounts.map((accountId) => ({ accountId, openAmount: 0 })),
  });

test('a reference can be used only once, even if its transaction is deleted', async () => {
  await openRegister('A');
  const first = await record({ referenceNumber: ' 123 ', feePaymentMethod: 'card', cashierName: 'Somebody' });
  expect([first.status, first.body]).toEqual([
    201,
    expect.objectContaining({
      referenceNumber: '123',
      feePaymentMethod: 'cash',
      cashierName: 'Ana Reyes',
      amount: 1000,
    }),
  ]);
  expect(first.body.txnNumber).toMatch(/^RMT-\d{6}-\d{6}$/);
  expect(
    device
      .takeOutbox()
      .map(({ tableName }) => tableName)
      .slice(-2),
  ).toEqual(['remittance_transactions', 'remittance_reference_index']);
  expect(await record({ referenceNumber: '123', amount: 5 })).toEqual({ status: 200, body: first.body });
  const { txnNumber, id } = first.body;
  expect((await device.ask('GET', '/remittance/check-ref?ref=123')).body).toEqual({ exists: true, txnNumber });
  expect((await device.ask('GET', `/remittance/check-ref?ref=123&excludeId=${id}`)).body).toEqual({ exists: false });
  expect((await device.ask('GET', '/remittance?from=2026-01-01')).body).toEqual([first.body]);

  expect((await device.ask('DELETE', `/remittance/${id}`)).status).toBe(204);
  expect(await record({ referenceNumber: '123' })).toMatchObject({
    status: 409,
    body: { error: expect.stringContaining(`already used in transaction ${txnNumber}`) },
  });
});

test('a reference typed with other spaces is the reference of the stored transaction', async () => {
  await openRegister('A');
  const { body } = await record({ referenceNumber: '5021 234 567890' });
  expect((await device.ask('GET', '/remittance/check-ref?ref=5021234567890')).body).toMatchObject({ exists: true });
  expect(await record({ referenceNumber: '5021234567890' })).toEqual({ status: 200, body });

  // An older version has accepted both.
  const other = { referenceNumber: '5021234567890', txnNumber: 'RMT-1', createdAt: new Date() };
  await device.write((work) => insertRow(work, remittanceReferenceIndexTable, other));
  const check = `/remittance/check-ref?excludeId=${body.id}&ref=`;
  expect((await device.ask('GET', `${check}5021 234 567890`)).body).toEqual({ exists: false });
  expect((await device.ask('GET', `${check}502 1234567890`)).body).toMatchObject({ exists: true });
});

test.each([
  [['A'], undefined, 'A'],
  [['A', 'B'], 'B', 'B'],
  [['A', 'B'], 'C', 'A'],
])(
  'with the accounts %j open, a remittance for account %s uses account %s',
  async (held, ewalletAccountSyncId, used) => {
    await openRegister(...held);
    expect((await record({ ewalletAccountSyncId })).body).toMatchObject({ ewalletAccountSyncId: used });
  },
);

test.each([
  [{ amount: 'much' }, 'Amount must be greater than 0.'],
  [{ amount: null }, 'Amount must be greater than 0.'],
  [{ serviceFee: -1 }, 'Service fee must be a number.'],
  [{ platform: ' ' }, 'platform is required.'],
])('%j is refused, but a used reference is reported first', async (wrong, error) => {
  await openRegister('A');
  expect(await record(wrong)).toEqual({ status: 400, body: { error } });
  await device.write((work) =>
    insertRow(work, remittanceReferenceIndexTable, { referenceNumber: '9', txnNumber: 'RMT-1', createdAt: new Date() }),
  );
  expect((await record({ ...wrong, referenceNumber: '9' })).status).toBe(409);
});

test('a remittance needs an open e-wallet account', async () => {
  expect((await record()).status).toBe(403);
  await openRegister();
  expect((await record()).body.error).toMatch(/^No e-wallet account is open for this shift/);
});
