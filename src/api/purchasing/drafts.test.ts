/*
 * Tests payments to a supplier that create a draft order and a register entry in one request. They
 * follow both sides: the order, the entry in the cash or e-wallet list, and the outbox of changes.
 * Later corrections and refused input are covered too.
 */
import { beforeEach, expect, test } from 'vitest';
import { todayLocalDate } from '../../domain/dates.ts';
import type { CashFund } from '../../domain/register/register.ts';
import { startTestDevice, type TestDevice } from '../testing.ts';

let device: TestDevice;
let fundId: number;
// Opens a register with 1000 for each test. Emptying the outbox afterwards removes the changes
// made by opening it, so the tests see only their own.
beforeEach(async () => {
  device = await startTestDevice();
  fundId = (await device.ask('POST', '/cash-funds/open', { openAmount: 1000 })).body.id;
  device.takeOutbox();
});

const pay = (body: object) => device.ask('POST', '/purchase-orders/draft', body);
const register = async (): Promise<CashFund> => (await device.ask('GET', `/cash-funds/${fundId}`)).body;

test('a payment from the register to a supplier makes one order without lines', async () => {
  // The input is untidy on purpose: the amount is text, the supplier has spaces around it, and the
  // note is blank. The order must show a number, a trimmed name and the default note.
  const draft = { syncId: 'tray', amount: '1500', supplier: ' Hilltop Farm ', paymentType: 'cheque', note: ' ' };
  const { status, body } = await pay(draft);
  // The number contains the day without its century: 2024-03-05 gives PO-240305-0001.
  const poNumber = `PO-${todayLocalDate().slice(2).replaceAll('-', '')}-0001`;
  expect(status).toBe(201);
  expect(body).toMatchObject({
    poNumber,
    branchId: (await register()).branchId,
    supplier: 'Hilltop Farm',
    status: 'draft',
    paymentStatus: 'paid',
    paymentType: 'cheque',
    items: [],
    totalCost: 1500,
    amountPaid: 1500,
    notes: 'Draft PO — line items to be added.',
  });
  // Exactly one order and one change of the register are queued, with the order first.
  expect(device.takeOutbox().map(({ tableName, op }) => `${tableName} ${op}`)).toEqual([
    'purchase_orders insert',
    'cash_funds update',
  ]);
  // Sending the same `syncId` again answers 200 instead of 201, with the same order. The single
  // register entry below shows that the money was not taken twice.
  expect(await pay(draft)).toEqual({ status: 200, body });
  // An expense is stored as a negative amount. The 1500 is more than the 1000 in the register at
  // opening and is accepted all the same.
  expect((await register()).adjustments).toEqual([
    {
      time: expect.any(String),
      type: 'expense',
      amount: -1500,
      category: 'Inventory',
      reason: `PO #${poNumber} · Hilltop Farm (draft)`,
      salesInvoiceNumber: poNumber,
      recipient: 'Hilltop Farm',
      confirmed: true,
      convertedToPoId: body.id,
      convertedToPoNumber: poNumber,
      poPaymentLink: true,
    },
  ]);
  // The next number is 0002, so the retry above used up none.
  expect((await pay({ amount: 5, supplier: 'Mill' })).body.poNumber).toMatch(/-0002$/);
});

test('a transfer to a supplier leaves the e-wallet', async () => {
  const transfer = { amount: 300, supplier: 'Mill', paymentType: 'online_transfer' };
  await pay({ ...transfer, referenceNumber: ' 9014 ', ewalletAccountSyncId: 'A' });
  const { adjustments, ewalletAdjustments } = await register();
  // An online transfer leaves the cash list empty and goes to the e-wallet's own list, with its
  // reference trimmed.
  expect(adjustments).toEqual([]);
  expect(ewalletAdjustments).toMatchObject([{ amount: -300, referenceNumber: '9014', ewalletAccountSyncId: 'A' }]);
});

test('correcting the register entry also corrects the cost of its order, unless that has lines', async () => {
  const { id } = (await pay({ amount: 1500, supplier: 'Mill' })).body;
  // Changes the first register entry, found by its time, and returns the figures of the order. The
  // new amount is sent as a positive number although entries are stored as negative ones.
  const correct = async (amount: number) => {
    const [entry] = (await register()).adjustments;
    await device.ask('PUT', `/cash-funds/${fundId}/adjustments/${encodeURIComponent(entry!.time)}`, { amount });
    const { totalCost, amountPaid, paymentStatus } = (await device.ask('GET', `/purchase-orders?id=${id}`)).body[0];
    return [totalCost, amountPaid, paymentStatus];
  };
  // The order has no lines yet, so its cost follows the payment and it stays fully paid.
  expect(await correct(150)).toEqual([150, 150, 'paid']);
  // Three at 50 make 150, the same as the current cost. From here on the lines set the cost, so
  // lowering the payment to 100 leaves 150 owed in total and the order partly paid.
  const items = [{ productName: 'Rice', quantity: 3, unitCost: 50 }];
  await device.ask('PUT', `/purchase-orders/${id}`, { supplier: 'Mill', items });
  expect(await correct(100)).toEqual([150, 100, 'partial']);
});

// A plain text matches anywhere in the error, while the pattern for the large amount fixes only
// how the message begins.
test.each([
  [{ amount: 0, supplier: 'Mill' }, 'A positive amount is required.'],
  [{ amount: 1e8, supplier: 'Mill' }, /^Purchase amount looks too large/],
  [{ amount: 5, supplier: ' ' }, 'Supplier is required.'],
  [
    { amount: 5, supplier: 'Mill', paymentType: 'online_transfer' },
    'Reference number is required for an online transfer.',
  ],
])('%o is refused and leaves nothing behind', async (draft, error) => {
  const { status, body } = await pay(draft);
  expect(status).toBe(400);
  expect(body.error).toMatch(error);
  // Neither the register nor the outbox may have changed, so a refusal must come before anything
  // is written or must undo it.
  expect((await register()).adjustments).toEqual([]);
  expect(device.takeOutbox()).toEqual([]);
});
