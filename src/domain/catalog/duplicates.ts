import { barcodeKey } from './barcodes.ts';
import type { ProductImportRow } from './productCsv.ts';
import { allBarcodes, type ProductRecord } from './products.ts';

/** Products with the same name, regardless of upper and lower case. */
export interface DuplicateGroup {
  key: string;
  label: string;
  products: ProductRecord[];
}

/** The groups of products with the same name, the largest first. */
export function groupDuplicateProducts(products: readonly ProductRecord[]): DuplicateGroup[] {
  const groups = new Map<string, DuplicateGroup>();
  for (const product of products) {
    const key = nameKey(product.name);
    const group = groups.get(key) ?? { key, label: product.name, products: [] };
    groups.set(key, group);
    group.products.push(product);
  }
  return [...groups.values()]
    .filter(({ key, products }) => key && products.length > 1)
    .sort((one, other) => other.products.length - one.products.length || one.label.localeCompare(other.label));
}

const nameKey = (name: string): string => name.trim().toLowerCase();

/** How many names in an import list already exist in the shop. */
export function countKnownNames(rows: readonly ProductImportRow[], products: readonly ProductRecord[]): number {
  const known = new Set(products.map(({ name }) => nameKey(name)));
  const names = new Set(rows.map(({ data }) => nameKey(data.name)));
  return [...names].filter((name) => known.has(name)).length;
}

/** Whether an import list has a name more than once. */
export function hasRepeatedNames(rows: readonly ProductImportRow[]): boolean {
  const names = rows.flatMap(({ data }) => nameKey(data.name) || []);
  return new Set(names).size < names.length;
}

/** The duplicate with the most stock, or the oldest of several with the same stock. */
export function pickDuplicateToKeep({ products }: DuplicateGroup): ProductRecord {
  const [first] = [...products].sort(
    (one, other) => other.stock - one.stock || madeAt(one) - madeAt(other) || one.id - other.id,
  );
  return first!;
}

export const differsInStock = ({ products }: DuplicateGroup): boolean =>
  products.some(({ stock }) => stock !== products[0]?.stock);

export const differsInPrice = ({ products }: DuplicateGroup): boolean =>
  new Set(products.map(({ pricePiece, priceWholesale }) => `${pricePiece} ${priceWholesale}`)).size > 1;

/**
 * "Marker (barcode 4809999999999)": the barcodes that are lost if only one product of a group is kept. Empty if there
 * are none.
 */
export function lostBarcodes({ label, products }: DuplicateGroup, kept: ProductRecord): string {
  const copies = products.filter((product) => product !== kept);
  const barcodes = new Map(copies.flatMap(allBarcodes).map((code) => [barcodeKey(`${code}`), code]));
  for (const code of ['', ...allBarcodes(kept)]) barcodes.delete(barcodeKey(`${code}`));
  if (barcodes.size === 0) return '';
  return `${label.trim()} (${barcodes.size > 1 ? 'barcodes' : 'barcode'} ${[...barcodes.values()].join(', ')})`;
}

const madeAt = ({ createdAt }: ProductRecord): number => Date.parse(createdAt) || Number.MAX_SAFE_INTEGER;
