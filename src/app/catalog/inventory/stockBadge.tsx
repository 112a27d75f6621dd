import { stockState, stockText } from '../../../domain/catalog/stockSummary.ts';
import { Badge } from '../../ui/index.ts';

const tones = { healthy: 'Good', low: 'Amber', out: 'Danger', oversold: 'Danger' } as const;

/** Shows the stock of a product. The colour says whether it is low. */
export function StockBadge({ stock }: { stock: number }) {
  return <Badge tone={tones[stockState(stock)]}>{stockText(stock)}</Badge>;
}
