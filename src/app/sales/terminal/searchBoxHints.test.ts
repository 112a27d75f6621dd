import { expect, test } from 'vitest';
import type { ProductRecord } from '../../../domain/catalog/products.ts';
import { line } from '../../../domain/sales/pricing.fixtures.ts';
import { indexCatalogue } from './catalogue.ts';
import { hintIfNoSearch } from './searchBoxHints.ts';

const products = ['Soap', 'Pork', 'Soy Sauce 385ml', 'Kilometer Soda', 'Cola 1.5L'].map((name, at) => {
  return { id: at + 1, name, barcodes: [], retailBarcodes: [], wholesaleBarcodes: [] } as unknown as ProductRecord;
});
const cabbage = { ...products[0]!, id: 6, name: 'Cabbage', barcodes: ['12'] };
const catalogue = indexCatalogue([...products, cabbage]);
const inCart = (productId: number, qty: number) => ({
  ...line(productId, qty),
  name: products[productId - 1]!.name,
  allowFraction: productId === 2,
});
const [soap, pork, sauce] = [inCart(1, 1), inCart(2, 1), inCart(3, 1)];

const LOUD = '🔊 ';
const STAYS = ' …';
const answer = (text: string, endedBy: 'Enter' | 'scan', till: Partial<Parameters<typeof hintIfNoSearch>[2]>) => {
  const said = hintIfNoSearch(text, endedBy, { catalogue, ...till });
  return said && `${said.isHeard ? LOUD : ''}${said.says ?? 'nothing'}${said.staysOpen ? STAYS : ''}`;
};

const howMany = (change: string) => `${LOUD}Add the product, then ${change}. Or type its full name.${STAYS}`;

test.each([
  // While the cart is empty.
  ['3', {}, howMany('press Enter, 3, Enter')],
  ['12X', {}, howMany('press Enter, 12, Enter')],
  ['3', { isByFinger: true }, howMany('change its quantity')],
  ...['555', '0.25', '500', 'kg', 'soap'].map((text) => [text, {}] as const),
  // Quantities, weights and amounts of cash that were typed after a product was added.
  ['3', { line: soap }, `${LOUD}For 3 × Soap, press Enter, 3, Enter.`],
  ['3x', { line: soap, isByFinger: true }, `${LOUD}For 3 × Soap, change its quantity.`],
  ['50', { line: soap }, `${LOUD}For 50 × Soap, press Enter, 50, Enter. For cash, press F10 first.`],
  ['0.62', { line: pork }, `${LOUD}For 0.62 × Pork, press Enter, 0.62, Enter.`],
  [
    '0.62',
    { line: pork, isWeightTyped: true },
    `${LOUD}For another pack, add Pork again first. To correct 1, press Enter, 0.62, Enter.`,
  ],
  ...['100', '150', '990', '1000', '4800'].map(
    (text) =>
      [
        text,
        { line: soap },
        `${LOUD}For cash, press F10 and type ${text}. For a product, type its full name.${STAYS}`,
      ] as const,
  ),
  ['pcs', { line: soap }, 'nothing'],
  ['kilo', { line: soap }, 'Not in the cart: "kilo"'],
  ['kilo', { line: soap, isDone: true }, 'nothing'],
  ...['0.62', '555', '1020', '4870', '3*', 'soap'].map((text) => [text, { line: soap }] as const),
] as const)('Enter shows a hint if the text is not a search: %j with %j', (text, till, expected = undefined) => {
  expect(answer(text, 'Enter', till)).toBe(expected);
});

test.each([
  ['3', soap, `${LOUD}1 × Soap in the cart. For 3, press Enter, 3, Enter.`],
  ['3x', inCart(1, 2), `${LOUD}2 × Soap in the cart. For 4, press Enter, 4, Enter.`],
  ['3', sauce, `${LOUD}1 × Soy Sauce 385ml in the cart. For 3, press Enter, 3, Enter.`],
  ['0.25', pork, `${LOUD}Not in the cart: "0.25". Type the weight of Pork.`],
  ['3', pork, `${LOUD}Not in the cart: "3". Type the weight of Pork.`],
  [
    '0.5',
    { ...soap, priceType: 'wholesale', allowHalfPack: true },
    `${LOUD}1 × Soap in the cart. For 0.5, press Enter, 0.5, Enter.`,
  ],
  ['0.25', soap, 'Not in the cart: "0.25"'],
  // "12" is the barcode of Cabbage, but may also be meant as a quantity.
  ['12', soap, `${LOUD}Not in the cart: "12". For 12 × Soap, press Enter, 12, Enter.`],
  ['kilo', soap, 'Not in the cart: "kilo"'],
  ['100', soap, 'Not in the cart: "100"'],
  ['soap', pork, 'Not in the cart: "soap"'],
  ['3*soap', pork, 'Not in the cart: "3*soap"'],
  ...['', '3*', '1', '1x', '48000', 'soa', '3*so', 'kg', 'soep'].map((text) => [text, soap] as const),
  ['1.5', inCart(5, 1)],
  ['kilo', inCart(4, 1)],
] as const)(
  'a scan shows a hint if the text it replaced needs one: %j before %o',
  (text, line, expected = undefined) => {
    expect(answer(text, 'scan', { line })).toBe(expected);
  },
);
