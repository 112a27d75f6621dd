/*
 * Checks the printed form from the grouped claims to the finished page, in all three paper sizes.
 * One set of groups serves both tests: it mixes a supplier with a claim that has none, and plain
 * text with typed markup.
 */
import { expect, test } from 'vitest';
import { badOrderFormGroups, type SupplierReturn } from '../../domain/catalog/supplierReturns.ts';
import { badOrderForm } from './badOrderForm.ts';
import { readPaper } from './testing.ts';

/**
 * A complete claim that each test row changes where it matters.
 */
const claim = (productName: string, changes: Partial<SupplierReturn> = {}) =>
  ({
    productName,
    supplierName: 'Brewery',
    type: 'bad_order',
    reason: 'damaged',
    quantity: 3,
    unitCost: '12.5',
    totalValue: null,
    notes: null,
    ...changes,
  }) as SupplierReturn;

/**
 * The bread has no cost, so its subtotal must be 0. The last claim has markup in each typed field,
 * and the cast lets an unknown reason past the type.
 */
const groups = badOrderFormGroups([
  claim('Soda'),
  claim('Bread', { supplierName: null, type: 'return', reason: 'other', unitCost: null }),
  claim('<img src=x>', { totalValue: '40.00', notes: '<b>torn</b>', reason: '<i>' as 'other' }),
]);

test('claims are grouped by supplier, and only suppliers have a line to sign', () => {
  // Lines with a time are left out, because the form prints the current one. The soda is worth 3 ×
  // 12.50 = 37.50, while the stored total of 40.00 wins over the multiplication, so the subtotal
  // is 77.50.
  expect(readPaper(badOrderForm(groups, 'Mini Mart', '000-1', '58mm')).filter((line) => !/\d:\d\d/.test(line))).toEqual(
    [
      'Mini Mart',
      'TIN: 000-1',
      '*BAD ORDER / RETURN',
      '*Supplier: Brewery',
      '*1. Soda',
      'BO / Damaged · Qty: 3',
      '*₱12.50 × 3 = ₱37.50',
      '*2. &lt;img src=x&gt;',
      'BO / &lt;i&gt; · Qty: 3',
      '*₱12.50 × 3 = ₱40.00',
      '↳ &lt;b&gt;torn&lt;/b&gt;',
      '*Subtotal: ₱77.50',
      '□ Replace &nbsp; □ Refund &nbsp; □ Credit &nbsp; Supplier Rep / Date / Signature',
      '*Supplier: —',
      '*1. Bread',
      'Rtn / Other · Qty: 3',
      '*Subtotal: ₱0.00',
      '*GRAND TOTAL: ₱77.50',
      'Prepared by:',
    ],
  );
});

// The pattern leaves out `<b>`, because the form uses that tag itself.
test.each(['58mm', '80mm', 'a4'] as const)('on %s typed text is escaped', (paper) => {
  const page = badOrderForm(groups, '<u>Mart', '<u>', paper);
  expect(page).not.toMatch(/<(img|i|u)\b/);
  expect(page).toContain('₱77.50');
});
