import { EMPTY_PRODUCT_FORM } from './productForm.ts';
import type { ProductRecord } from './products.ts';

export const product = (name: string, details: Partial<ProductRecord> = {}): ProductRecord => ({
  ...EMPTY_PRODUCT_FORM,
  id: 1,
  syncId: null,
  pricedCost: null,
  name,
  categoryName: null,
  supplierName: null,
  createdAt: '',
  lastReceivedAt: null,
  imageUrl: null,
  ...details,
});
