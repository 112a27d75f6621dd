/** The sales of a product in a period. A renamed product may have several rows. */
export interface ProductSalesRow {
  productId: number | null;
  productName: string;
  category: string;
  /** The number of single pieces, cut to a whole number. It includes refunded pieces. */
  qtySold: number;
  refundedQty: number;
  revenue: number;
  cost: number;
  profit: number;
  marginPct: number;
}
