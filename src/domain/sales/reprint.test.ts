import { expect, test } from 'vitest';
import type { Order } from './orders.ts';
import { reprintReceipt } from './reprint.ts';

test('a copy tells again what was saved, as far as the sale still knows it', () => {
  const line = { productName: 'Rice', quantity: '2.5', unitPrice: 90, subtotal: 225, itemDiscPct: 10 };
  // 250 less 25 on the line, a gift of 40, 20 by a promotion; then 10 % off the 205 that were left.
  const order = {
    refNumber: '1',
    total: 184.5,
    discountPct: 10,
    discountTotal: 105.5,
    items: [line, { ...line, productName: 'Gift', quantity: '1', unitPrice: 0, subtotal: 0, itemDiscPct: 100 }],
    voidedAt: '2026-12-23T06:47:09.000Z',
    voidedByName: 'Ana Reyes',
    voidReason: null,
    createdAt: '2026-12-22T16:30:00.000Z',
  } as Order;
  const copy = reprintReceipt(order, { storeName: 'Mini Mart' }, new Date('2026-12-24T01:00:00Z'));
  expect(copy).toMatchObject({
    dateStr: 'Dec 23, 2026, 12:30 AM',
    items: [
      { qty: 2.5, unitPrice: 90, discNote: 'Disc: -10.0%' },
      { qty: 1, unitPrice: 0, discNote: 'Disc: -100.0%' },
    ],
    itemDiscSaved: 25,
    orderDiscount: 20.5,
    promoSaved: 60,
    voidStamp: { voidedAt: 'Dec 23, 2026, 2:47 PM', voidedByName: 'Ana Reyes' },
    reprintStamp: { reprintedAt: 'Dec 24, 2026, 9:00 AM' },
  });
});
