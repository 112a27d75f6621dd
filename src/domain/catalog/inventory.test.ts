import { expect, test } from 'vitest';
import { findProducts, type InventoryFilter, indexProducts, inventoryValue } from './inventory.ts';
import { product } from './products.fixtures.ts';

const catalogue = indexProducts([
  product('Item 10', { stock: 0, barcodes: ['4800-AB'], categoryId: 1 }),
  product('item 2', { stock: 8, retailBarcodes: ['777'], categoryId: 1, supplierId: 5 }),
  product('Ítem 1', { stock: -1, description: 'Sweet and sour' }),
  product('5KG Premium Rice', { stock: 8.5 }),
]);
const all = ['5KG Premium Rice', 'Ítem 1', 'item 2', 'Item 10'];

test.each<[Partial<InventoryFilter>, string[]]>([
  [{}, all],
  [{ text: ' ' }, all],
  [{ text: 'rice 5kg' }, ['5KG Premium Rice']],
  [{ text: 'SOUR sweet' }, ['Ítem 1']],
  [{ text: 'item 1' }, ['Ítem 1', 'Item 10']],
  [{ text: 'rice 5 kg' }, ['5KG Premium Rice']],
  [{ text: 'item10', stock: 'zero' }, ['Item 10']],
  [{ text: '00-a' }, ['Item 10']],
  [{ text: '00-a ' }, []],
  [{ text: '777' }, ['item 2']],
  [{ stock: 'zero' }, ['Item 10']],
  [{ stock: 'negative' }, ['Ítem 1']],
  [{ stock: 'low' }, ['item 2', 'Item 10']],
  [{ categoryId: 1, supplierId: 5 }, ['item 2']],
])('%j finds %j', (filter, names) => {
  const found = findProducts(catalogue, { text: '', stock: 'all', ...filter }, ({ stock }) => stock);
  expect(found.map(({ name }) => name)).toEqual(names);
});

test('oversold products add nothing to the value of the stock', () => {
  const [sound, oversold] = [
    product('A', { stock: 5, costPrice: 10, pricePiece: 8 }),
    product('B', { stock: -3, costPrice: 99 }),
  ];
  expect(inventoryValue([sound, oversold, product('C')])).toEqual({
    cost: 50,
    retail: 40,
    probableProfit: 0,
    marginPct: -20,
    unitsInStock: 5,
    unitsOversold: 3,
    countedRows: 1,
  });
});
