/*
 * Turns reorder suggestions into draft purchase orders, one per supplier. `groupBySupplier`
 * collects the suggestions, and `suggestedOrder` then maps one group to the contents of an order
 * in pieces.
 */
import type { ReorderSuggestion } from '../catalog/productReports.ts';
import type { OrderDraft } from './orderForm.ts';

export interface SupplierGroup {
  /**
   * Null is a group key of its own, so suggestions without a supplier end up together.
   */
  supplierId: number | null;
  supplierName: string;
  suggestions: ReorderSuggestion[];
}

/** Groups reorder suggestions by supplier, the largest group first. */
export function groupBySupplier(suggestions: readonly ReorderSuggestion[]): SupplierGroup[] {
  const groups = new Map<number | null, SupplierGroup>();
  for (const suggestion of suggestions) {
    const { supplierId, supplierName } = suggestion;
    // The first suggestion of a supplier decides the name of the group.
    const group = groups.get(supplierId) ?? {
      supplierId,
      supplierName: supplierName || 'No supplier assigned',
      suggestions: [],
    };
    groups.set(supplierId, group);
    group.suggestions.push(suggestion);
  }
  // The sort is stable: groups of equal size stay in the order of their first suggestion.
  return [...groups.values()].sort((a, b) => b.suggestions.length - a.suggestions.length);
}

/** The contents of a new order for a group of suggestions. */
export const suggestedOrder = ({ supplierName, suggestions }: SupplierGroup): Partial<OrderDraft> => ({
  supplier: supplierName,
  items: suggestions.map(({ id, name, suggestedQty, costPrice }) => ({
    productId: id,
    productName: name,
    quantity: suggestedQty,
    unitCost: costPrice ?? 0,
    orderMode: 'retail',
  })),
  notes: 'Created from Reorder Suggestions',
});
