import { expect, test } from 'vitest';
import type { PurchaseOrder } from '../../domain/purchasing/purchaseOrders.ts';
import { buildPurchaseOrderHtml58, buildPurchaseOrderHtml80, buildPurchaseOrderHtmlA4 } from './purchaseOrder.ts';
import { readPaper as read } from './testing.ts';

const order = (details: object = {}) =>
  ({
    poNumber: 'PO-261223-0001',
    status: 'ordered',
    supplier: '<b>Mill</b>',
    paymentStatus: 'not_paid',
    paymentSplits: [],
    items: [
      { productId: 1, productName: 'Cola', quantity: 3, unitCost: 100, orderMode: 'wholesale', packsPerUnit: 12 },
      { productId: 2, productName: 'Rice', quantity: 1, unitCost: 700, orderMode: 'retail' },
    ],
    receivedItems: null,
    discountAmount: 0,
    discountType: 'amount',
    extraCharges: [],
    totalCost: 1000,
    createdAt: '2026-12-23T02:00:00Z',
    ...details,
  }) as unknown as PurchaseOrder;

const builders = [buildPurchaseOrderHtml58, buildPurchaseOrderHtml80, buildPurchaseOrderHtmlA4];

test('typed text is escaped', () => {
  for (const build of builders) {
    const page = build(order({ notes: '<script>' }), '"Shop"', '<i>');
    expect(page).toContain('&lt;b&gt;Mill&lt;/b&gt;');
    expect(page).not.toMatch(/<script>|<i>/);
  }
});

const receivedItems = [{ productId: 1, orderMode: 'wholesale', receivedQty: 2, unitCost: 90 }];

test.each([
  ['the ordered goods', {}, ['300', '700'], '1000'],
  ['the received goods, even if more are expected', { receivedItems }, ['180', '0'], '180'],
  [
    'the ordered goods, if it was closed with their total',
    { status: 'received', receivedItems },
    ['300', '700'],
    '1000',
  ],
  [
    'the received goods, the discount and the charges',
    {
      status: 'received',
      receivedItems,
      totalCost: 212,
      discountType: 'percent',
      discountAmount: 10,
      extraCharges: [{ label: 'Freight', amount: 50 }],
    },
    ['180', '0', '180', '-18', '+50'],
    '212',
  ],
])('the printed rows of an order are %s, and add up to its total', (_, details, rows, total) => {
  for (const build of builders) {
    const text = read(build(order(details), 'Shop', '')).join('\n');
    const goods = text.slice(text.indexOf('Cola'), text.indexOf('Pay'));
    const amounts = [...goods.matchAll(/([-+]?)₱([\d.]+)$/gm)].map(([, sign = '', amount]) => sign + Number(amount));
    expect(amounts).toEqual([...rows, total]);
  }
});

test('58 mm paper shows ordered and received quantities', () => {
  const receivedItems = [{ productId: 1, receivedQty: 1, unitCost: 100 }];
  const lines = read(buildPurchaseOrderHtml58(order({ receivedItems, discountAmount: 5 }), 'Shop', ''));
  expect(lines).toEqual(
    expect.arrayContaining([
      '*Cola x12',
      '*Ord:3 case Rcv:1 case @₱100.00 ₱100.00',
      '*Ord:1 pcs Rcv:0 pcs @₱700.00 ₱0.00',
      'Subtotal: ₱100.00',
      'Discount: -₱5.00',
      '*TOTAL COST ₱95.00',
    ]),
  );
});

test('a product ordered in pieces and in cases has two lines with their units', () => {
  const [cases] = order().items;
  const items = [cases, { ...cases, orderMode: 'retail', quantity: 5, unitCost: 9 }];
  const receivedItems = [
    { productId: 1, orderMode: 'retail', receivedQty: 4, unitCost: 9 },
    { productId: 1, orderMode: 'wholesale', receivedQty: 2, unitCost: 100 },
  ];
  const closed = order({ items, receivedItems, status: 'received', totalCost: 236 });
  const pages = builders.map((build) => read(build(closed, 'Shop', '')).join('\n'));
  for (const page of pages) expect(page).toMatch(/Cola x12.*₱200\.00.*Cola.*₱36\.00/s);
});
