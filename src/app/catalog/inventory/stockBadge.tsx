import { stockState, stockText } from '../../../domain/catalog/stockSummary.ts';
import { Badge } from '../../ui/index.ts';

const tones = { healthy: 'Good', low: 'Amber', out: 'Danger', oversold: 'Danger' } as const;

/** How much there is; its colour says whether that is little. */
export function StockBadge({ stock }: { stock: number }) {
  return <Badge tone={tones[stockState(stock)]}>{stockText(stock)}</Badge>;
}
