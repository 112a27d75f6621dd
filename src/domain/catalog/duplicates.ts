import type { ProductRecord } from './products.ts';

/** Products that share a name, whatever its capitals. */
export interface DuplicateGroup {
  key: string;
  label: string;
  products: ProductRecord[];
}

/** The largest group first. */
export function groupDuplicateProducts(products: readonly ProductRecord[]): DuplicateGroup[] {
  const groups = new Map<string, DuplicateGroup>();
  for (const product of products) {
    const key = product.name.trim().toLowerCase();
    const group = groups.get(key) ?? { key, label: product.name, products: [] };
    groups.set(key, group);
    group.products.push(product);
  }
  return [...groups.values()]
    .filter(({ key, products }) => key && products.length > 1)
    .sort((one, other) => other.products.length - one.products.length || one.label.localeCompare(other.label));
}

/** The one with the most stock, of these the oldest. */
export function pickDuplicateToKeep({ products }: DuplicateGroup): ProductRecord {
  const [first] = [...products].sort(
    (one, other) => other.stock - one.stock || madeAt(one) - madeAt(other) || one.id - other.id,
  );
  return first!;
}

const madeAt = ({ createdAt }: ProductRecord): number => Date.parse(createdAt) || Number.MAX_SAFE_INTEGER;
