import type { ProductBranchOverride } from './availability.ts';

export const VAT_CLASSES = ['vatable', 'exempt', 'zero_rated'] as const;
export type VatClass = (typeof VAT_CLASSES)[number];

/** Sold by the piece (retail), or by the wholesale unit. */
export const PRICE_TYPES = ['piece', 'wholesale'] as const;
export type PriceType = (typeof PRICE_TYPES)[number];

export interface ProductRecord {
  id: number;
  /** Finds the product again on another device, where its id may differ. */
  syncId: string | null;
  name: string;
  description: string | null;
  pricePiece: number;
  /** For one wholesale unit of `packsPerUnit` pieces; 0 when the product is not sold wholesale. */
  priceWholesale: number;
  wholesaleUnit: string;
  packsPerUnit: number;
  /** Of a piece, on average over what is in stock. */
  costPrice: number;
  /** The cost that the prices were last decided for, when goods came. */
  pricedCost: number | null;
  /** In pieces, over all branches; may be a fraction or below zero. */
  stock: number;
  categoryId: number | null;
  categoryName: string | null;
  supplierId: number | null;
  supplierName: string | null;
  /** The photo itself, as a data URL. */
  imageUrl: string | null;
  /** A scan takes the price mode of the cart; the two lists below set their own. */
  barcodes: string[];
  retailBarcodes: string[];
  wholesaleBarcodes: string[];
  suppliers: unknown[];
  allowFraction: boolean;
  allowHalfPack: boolean;
  allowQuarterPack: boolean;
  active: boolean;
  createdAt: string;
  shelfLifeDays: number | null;
  lastReceivedAt: string | null;
  expiresAt: string | null;
  /** A bottle or crate that comes back for its deposit. */
  isContainerDeposit: boolean;
  depositPricePiece: number | null;
  depositPriceWholesale: number | null;
  /** Null to work it out from the sales. */
  reorderPoint: number | null;
  reorderTargetQty: number | null;
  vatClass: VatClass;
  branchOverrides: ProductBranchOverride[];
}

/** What became of a list of products since its last answer. */
export interface ProductChanges {
  /** To ask with the next time. */
  mark: string;
  /** New in the list, or changed. */
  products: ProductRecord[];
  /** Ids of those that the list has no longer. */
  gone: number[];
}

/** The list as it is now, in the order of the ids. */
export function withChanges(list: ProductRecord[], { products, gone }: ProductChanges): ProductRecord[] {
  if (products.length + gone.length === 0) return list;
  const byId = new Map(list.map((product) => [product.id, product]));
  for (const id of gone) byId.delete(id);
  for (const product of products) byId.set(product.id, product);
  return [...byId.values()].sort((a, b) => a.id - b.id);
}

/** New goods often come without one. */
export const hasNoPrice = (product: Pick<ProductRecord, 'pricePiece' | 'priceWholesale'>): boolean =>
  !isSellableInMode(product, 'piece') && !isSellableInMode(product, 'wholesale');

export function isSellableInMode(
  product: Pick<ProductRecord, 'pricePiece' | 'priceWholesale'>,
  mode: PriceType,
): boolean {
  return (mode === 'wholesale' ? product.priceWholesale : product.pricePiece) > 0;
}

/** Everything that a scan finds the product by, the barcodes that set a price too. */
export const allBarcodes = ({ barcodes, retailBarcodes, wholesaleBarcodes }: Barcodes): string[] => [
  ...barcodes,
  ...retailBarcodes,
  ...wholesaleBarcodes,
];
export type Barcodes = Pick<ProductRecord, 'barcodes' | 'retailBarcodes' | 'wholesaleBarcodes'>;
