/** What one product brought in a period; one that was renamed has a row for each name. */
export interface ProductSalesRow {
  productId: number | null;
  productName: string;
  category: string;
  /** Whole pieces, refunded ones included. */
  qtySold: number;
  refundedQty: number;
  revenue: number;
  cost: number;
  profit: number;
  marginPct: number;
}
