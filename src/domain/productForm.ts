import type { ProductRecord } from './products.ts';

export const WHOLESALE_UNITS = ['unit', 'box', 'tie', 'pack', 'case', 'dozen'] as const;

/** What a person says about a product; the server adds the rest. */
export interface ProductForm
  extends Omit<
    ProductRecord,
    'id' | 'syncId' | 'categoryName' | 'supplierName' | 'createdAt' | 'lastReceivedAt' | 'imageUrl'
  > {
  /** Left out of a new product until somebody picks a photo. */
  imageUrl?: string | null;
}
