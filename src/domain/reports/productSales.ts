/** The sales of a product in a period. A renamed product has a row for each name. */
export interface ProductSalesRow {
  productId: number | null;
  productName: string;
  category: string;
  /** In whole pieces, refunded ones included. */
  qtySold: number;
  refundedQty: number;
  revenue: number;
  cost: number;
  profit: number;
  marginPct: number;
}
