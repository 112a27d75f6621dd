import { expect, test } from 'vitest';
import { indexPromotions } from '../catalog/promotions.ts';
import type { Order, StoredSale } from './orders.ts';
import { line, settings } from './pricing.fixtures.ts';
import { calcTotals } from './pricing.ts';
import { saleReceipt } from './receipt.ts';
import { reprintReceipt } from './reprint.ts';
import { orderRequest } from './sale.ts';

test('a reprint shows the savings as far as they are stored', () => {
  const line = { productName: 'Rice', quantity: '2.5', unitPrice: 90, subtotal: 225, itemDiscPct: 10 };
  // 250 less 25 on the line, a gift of 40, 20 by a promotion; then 10 % off the 225 that were left.
  const order = {
    refNumber: '1',
    total: 202.5,
    discountPct: 10,
    discountTotal: 107.5,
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
    orderDiscount: 22.5,
    promoSaved: 60,
    voidStamp: { voidedAt: 'Dec 23, 2026, 2:47 PM', voidedByName: 'Ana Reyes' },
    reprintStamp: { reprintedAt: 'Dec 24, 2026, 9:00 AM' },
  });
});

test('the savings of a loyalty member are the same on receipt and reprint, and both add up', () => {
  const terms = {
    promotions: indexPromotions([]),
    orderDiscPct: 10,
    tier: 'gold',
    redeemPoints: 500,
    settings,
  } as const;
  const totals = calcTotals([line(1, 4), line(2, 2)], terms);
  const payment = { method: 'cash', cashReceived: 200, ewalletProvider: '', ewalletRef: '', split: {} } as const;
  const sale = orderRequest({ totals, payment, priceMode: 'piece' });
  const order = { ...sale, createdAt: '2026-12-22T16:30:00.000Z' } as unknown as Order & StoredSale;
  const papers = [saleReceipt({ order, totals }, undefined), reprintReceipt(order)];
  for (const { subtotal = 0, discountTotal = 0, total, ...paper } of papers) {
    expect(subtotal - discountTotal).toBeCloseTo(total, 2);
    // 5 for the points, and 5 % of the 175 that were left.
    expect(paper.promoSaved).toBeCloseTo(13.75);
    expect(paper.orderDiscount).toBeCloseTo(20);
  }
});
