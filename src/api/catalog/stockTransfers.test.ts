/*
 * Runs stock transfers through the API of a test device that is started afresh for each test. The
 * setup leaves 19 pieces of Rice at the first branch, and a proposal moves 5 of them to the second
 * unless a test changes it. The helpers take a transfer through its steps, and the tests then
 * compare statuses, items and the stock of both branches.
 */
import { beforeEach, expect, test } from 'vitest';
import { startTestDevice, type TestDevice } from '../testing.ts';

let device: TestDevice;
let productId: number;
beforeEach(async () => {
  device = await startTestDevice();
  productId = (await device.ask('POST', '/products', { name: 'Rice', stock: 20 })).body.id;
  // Leaves 19 at the main branch.
  const count = { productId, deltaQty: -1, reason: 'damage', branchId: device.branchIds[0] };
  await device.ask('POST', '/stock-adjustments', count);
});

/**
 * The changes are spread last, so a test can replace any default field or add new ones.
 */
const propose = (changes: object = {}) => {
  const [fromBranchId, toBranchId] = device.branchIds;
  const items = [{ productId, qtyRequested: 5 }];
  return device.ask('POST', '/stock-transfers', { fromBranchId, toBranchId, items, logisticsName: 'Jun', ...changes });
};
const step = (id: number, name: string, body: object = {}) =>
  device.ask('POST', `/stock-transfers/${id}/${name}`, body);
/**
 * Gives the stock of the first product listed at each branch, in the order of `branchIds`, so
 * index 0 is the sending branch.
 */
const held = async () =>
  Promise.all(
    device.branchIds.map(async (branchId) => (await device.ask('GET', `/branches/${branchId}/stock`)).body[0]?.stock),
  );

/**
 * Checks the approval here, so that a test fails at this point and not at a later step that needs
 * it.
 */
async function approved(changes: object = {}): Promise<number> {
  const { id } = (await propose(changes)).body;
  expect((await step(id, 'approve')).body.status).toBe('approved');
  return id;
}

test('goods leave one branch and arrive at the other only once', async () => {
  const id = await approved();
  expect((await step(id, 'receive')).status).toBe(409);
  // Both requests start together, but only one may take goods: 19 - 5 leaves 14, while a second
  // send would leave 9.
  const sent = await Promise.all([step(id, 'send'), step(id, 'send')]);
  expect(sent.map(({ status }) => status)).toEqual([200, 409]);
  expect((await held())[0]).toBe(14);
  expect((await step(id, 'cancel')).body.error).toMatch(/cannot cancel/);
  const received = await step(id, 'receive', { items: [{ productId, qtyReceived: 3 }] });
  expect(received.body).toMatchObject({ status: 'received', logisticsName: 'Jun', items: [{ qtyReceived: 3 }] });
  // Receiving must not touch the source again, so it still has 14.
  expect((await held())[0]).toBe(14);
  // The two pieces that never arrived are no longer in the shop's stock.
  expect((await device.ask('GET', `/products/${productId}`)).body.stock).toBe(17);
  // The filter drops the damage booked in the setup. The two lost pieces lower the product's stock
  // without a movement of their own in this list.
  const moves = (await device.ask('GET', '/stock-adjustments')).body.filter(
    (move: { transferId: number }) => move.transferId === id,
  );
  expect(moves.map(({ deltaQty, reason }: { deltaQty: number; reason: string }) => [deltaQty, reason])).toEqual([
    [3, 'transfer_in'],
    [-5, 'transfer_out'],
  ]);
});

test('a retry of a proposal clears what was emptied since the first try', async () => {
  const first = await propose({ syncId: 'first', note: 'Fragile', supplier: 'Mill' });
  // The same `syncId` finds the first proposal, which is still open to changes. The blank note and
  // the missing supplier must both become null, not keep their old texts.
  const { body } = await propose({ syncId: 'first', note: '' });
  expect(body).toMatchObject({ id: first.body.id, note: null, supplier: null });
});

test('lines of one product are added up', async () => {
  // Each line alone would fit into the stock of 19, but together they ask for 21.
  const items = [12, 9].map((qtyRequested) => ({ productId, qtyRequested }));
  const id = await approved({ items });
  expect((await step(id, 'send')).body).toMatchObject({
    shortages: [{ productId, productName: 'Rice', requested: 21, available: 19 }],
  });
  const less = await approved({
    items: [
      { productId, qtyRequested: 2 },
      { productId, qtyRequested: 3 },
    ],
  });
  await step(less, 'send');
  // Of the 4 pieces, the first line takes the 2 it asked for and the last line gets the other 2 of
  // its 3.
  const received = await step(less, 'receive', { items: [{ productId, qtyReceived: 4 }] });
  expect(received.body.items.map(({ qtyReceived }: { qtyReceived: number }) => qtyReceived)).toEqual([2, 2]);
});

test('a product that is deleted in transit does not keep the others from arriving', async () => {
  const [branchId] = device.branchIds;
  const [salt, oil] = await Promise.all(
    ['Salt', 'Oil'].map(async (name) => (await device.ask('POST', '/products', { name, stock: 9, branchId })).body.id),
  );
  const id = await approved({ items: [productId, salt, oil].map((productId) => ({ productId, qtyRequested: 5 })) });
  // Salt disappears before sending, so it never leaves. Oil disappears after it has left, so it is
  // marked only on receipt.
  await device.ask('DELETE', `/products/${salt}`);
  expect((await step(id, 'send')).body.items).toMatchObject([{}, { isDeleted: true }, {}]);
  await device.ask('DELETE', `/products/${oil}`);
  // No quantities are reported, so what was sent counts as fully arrived: Rice goes from 19 to 14
  // at the source, and 5 reach the destination.
  const { status, body } = await step(id, 'receive');
  expect([status, body.items.map((item: { isDeleted?: boolean }) => !!item.isDeleted)]).toEqual([
    200,
    [false, true, true],
  ]);
  expect(await held()).toEqual([14, 5]);

  const lost = await approved();
  await device.ask('DELETE', `/products/${productId}`);
  expect((await step(lost, 'send')).body.error).toBe('All products in this transfer were deleted. Cancel it.');
  // The refused send left the transfer approved, so it can still be cancelled.
  expect((await step(lost, 'cancel')).body.status).toBe('cancelled');
});

test('products that the destination does not sell are not sent there', async () => {
  const [main] = device.branchIds;
  const id = await approved();
  // Including the product at the main branch alone rules out the other one. The transfer was
  // approved before this, so sending has to check again.
  await device.ask('PUT', `/products/${productId}`, { branchOverrides: [{ branchId: main, mode: 'include' }] });
  expect((await propose()).body).toMatchObject({ disallowedItems: [{ productId, productName: 'Rice' }] });
  expect((await step(id, 'send')).status).toBe(409);
  // The refusal comes before any item is moved, so the source keeps all 19.
  expect((await held())[0]).toBe(19);
});

// Each case spoils one field of a valid proposal: a blank transporter, a branch that does not
// exist and an unknown product, which leaves no items.
test.each([
  [{ logisticsName: ' ' }, 'Logistics / Transporter is required.'],
  [{ toBranchId: 3 }, 'toBranchId not found for this tenant.'],
  [{ items: [{ productId: 999, qtyRequested: 1 }] }, 'No valid items in the request.'],
])('%j is refused', async (wrong, error) => {
  expect((await propose(wrong)).body).toEqual({ error });
});
