import type { ProductBranchOverride } from './availability.ts';

export const VAT_CLASSES = ['vatable', 'exempt', 'zero_rated'] as const;
export type VatClass = (typeof VAT_CLASSES)[number];

/** The two prices of a product: by the piece (retail), or by the wholesale unit. */
export const PRICE_TYPES = ['piece', 'wholesale'] as const;
export type PriceType = (typeof PRICE_TYPES)[number];

export interface ProductRecord {
  id: number;
  /** Identifies the product on all devices. */
  syncId: string | null;
  name: string;
  description: string | null;
  pricePiece: number;
  /** The price of one wholesale unit of `packsPerUnit` pieces. 0 if the product is not sold wholesale. */
  priceWholesale: number;
  wholesaleUnit: string;
  packsPerUnit: number;
  /** The average cost of a piece in stock. */
  costPrice: number;
  /** The highest cost of a piece for which somebody set or kept the current prices at a delivery. Null if unknown. */
  pricedCost: number | null;
  /**
   * The stock in pieces, perhaps with decimals or negative. The API sends that of the whole shop, goods in transit
   * included. Inventory may replace it with that of one branch.
   */
  stock: number;
  categoryId: number | null;
  categoryName: string | null;
  supplierId: number | null;
  supplierName: string | null;
  /** The photo as a data URL, or a link to it. */
  imageUrl: string | null;
  /**
   * Barcodes that sell the product in the price mode of the cart. `retailBarcodes` sell it retail, and
   * `wholesaleBarcodes` wholesale.
   */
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
  /** Whether this is a bottle or crate with a deposit. */
  isContainerDeposit: boolean;
  depositPricePiece: number | null;
  depositPriceWholesale: number | null;
  /** The stock at which to reorder. Null to compute it from the sales. */
  reorderPoint: number | null;
  reorderTargetQty: number | null;
  vatClass: VatClass;
  branchOverrides: ProductBranchOverride[];
}

/** The changes of the product list since an earlier request. */
export interface ProductChanges {
  /** Identifies the current state of the list. The next request sends it to get what has changed since. */
  mark: string;
  /** New and changed products. */
  products: ProductRecord[];
  /** The ids of products that are no longer in the list. */
  gone: number[];
}

/** Applies changes to a list of products. The result is sorted by id. */
export function applyProductChanges(list: ProductRecord[], { products, gone }: ProductChanges): ProductRecord[] {
  if (products.length + gone.length === 0) return list;
  const byId = new Map(list.map((product) => [product.id, product]));
  for (const id of gone) byId.delete(id);
  for (const product of products) byId.set(product.id, product);
  return [...byId.values()].sort((a, b) => a.id - b.id);
}

/** Whether a product has neither a retail nor a wholesale price. */
export const hasNoPrice = (product: Pick<ProductRecord, 'pricePiece' | 'priceWholesale'>): boolean =>
  !isSellableInMode(product, 'piece') && !isSellableInMode(product, 'wholesale');

export function isSellableInMode(
  product: Pick<ProductRecord, 'pricePiece' | 'priceWholesale'>,
  mode: PriceType,
): boolean {
  return (mode === 'wholesale' ? product.priceWholesale : product.pricePiece) > 0;
}

/** All barcodes of a product, including those that set the price type. */
export const allBarcodes = ({ barcodes, retailBarcodes, wholesaleBarcodes }: Barcodes): string[] => [
  ...barcodes,
  ...retailBarcodes,
  ...wholesaleBarcodes,
];
export type Barcodes = Pick<ProductRecord, 'barcodes' | 'retailBarcodes' | 'wholesaleBarcodes'>;
