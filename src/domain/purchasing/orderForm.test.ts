/*
 * Checks how an order passes through the editor: from a stored order to a draft, from the draft to
 * a request, and how its lines change when products are added or switched to cases. The fixtures
 * are partial objects cast to the full types, so they hold just what the tested functions read.
 */
import { expect, test } from 'vitest';
import type { ProductRecord } from '../catalog/products.ts';
import { BLANK_ORDER, purchaseOrderFormToPayload, purchaseOrderToForm } from './orderForm.ts';
import { addProducts, withOrderMode } from './orderItems.ts';
import type { PurchaseOrder, PurchaseOrderItem } from './purchaseOrders.ts';

const item = (productName: string) => ({ productName }) as PurchaseOrderItem;

test('an order is sent without empty fields, its lines sorted by name', () => {
  const items = ['Rice 10kg', 'rice 2kg', 'Äpfel'].map(item);
  // The round trip through JSON drops the keys that are undefined, as in a request body. The
  // expected order of the lines ignores case and compares 2 with 10 as numbers.
  expect(JSON.parse(JSON.stringify(purchaseOrderFormToPayload({ ...BLANK_ORDER, supplier: 'Mill', items })))).toEqual({
    supplier: 'Mill',
    paymentStatus: 'not_paid',
    items: ['Äpfel', 'rice 2kg', 'Rice 10kg'].map(item),
    discountType: 'amount',
    discountPropagateToCost: true,
    extraChargesPropagateToCost: true,
  });
  // The length of the list decides, not the amounts: even a split of 0 replaces the payment
  // status.
  const paymentSplits = [{ type: 'cash', amount: 0 }];
  expect(purchaseOrderFormToPayload({ ...BLANK_ORDER, paymentSplits })).toMatchObject({ paymentSplits });
  expect(purchaseOrderFormToPayload({ ...BLANK_ORDER, paymentSplits })).not.toHaveProperty('paymentStatus');
});

test('an unchanged order date is sent as it was stored', () => {
  const orderDate = '2026-03-05T00:00:00.000Z';
  // The missing delivery date becomes an empty text in the form. The order date survives being cut
  // to its day because it is stored as midnight UTC.
  const order = { ...BLANK_ORDER, orderDate, expectedDeliveryDate: null } as unknown as PurchaseOrder;
  expect(purchaseOrderFormToPayload(purchaseOrderToForm(order))).toMatchObject({ orderDate });
});

const soap = { id: 1, name: 'Soap', costPrice: 12, packsPerUnit: 24, wholesaleUnit: 'case' } as ProductRecord;

test('a product that is added again stays one line', () => {
  const lines = addProducts(addProducts([], [soap]), [soap, { ...soap, id: 2, packsPerUnit: 1 }]);
  expect(lines).toMatchObject([
    { productId: 1, quantity: 2, unitCost: 12, packsPerUnit: 24 },
    { productId: 2, quantity: 1 },
  ]);
  expect(lines[1]).not.toHaveProperty('packsPerUnit');
  // Both lines are for the same product with quantity 2. The added piece goes to the retail line,
  // not to the wholesale one.
  const both = [withOrderMode(lines[0]!, soap, 'wholesale'), lines[0]!];
  expect(addProducts(both, [soap]).map(({ quantity }) => quantity)).toEqual([2, 3]);
});

// 12 × 24 is 288, and 21.2004 × 24 is 508.8096, rounded to 508.81. Switching back takes the
// product's own cost again instead of dividing, so the fractions of a centavo return. The typed
// 300 matches neither known cost and stays.
test.each([
  ['the known cost is converted', 12, 12, 288, 12],
  ['the known cost is converted to whole centavos', 21.2004, 21.2004, 508.81, 21.2004],
  ['a typed cost stays', 12, 300, 300, 300],
])('%s if a line is switched to cases and back', (_, costPrice, unitCost, byCase, byPiece) => {
  const product = { ...soap, costPrice };
  const [line] = addProducts([], [product]);
  const wholesale = withOrderMode({ ...line!, unitCost }, product, 'wholesale');
  expect([wholesale.unitCost, withOrderMode(wholesale, product, 'retail').unitCost]).toEqual([byCase, byPiece]);
});
