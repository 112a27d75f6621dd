/*
 * Shows a loyalty tier in capitals, amber for gold and neutral for every other tier.
 */
import type { LoyaltyTier } from '../../domain/catalog/promotions.ts';
import { Badge } from '../ui/index.ts';

export function TierBadge({ tier, className }: { tier: LoyaltyTier; className?: string }) {
  return (
    <Badge tone={tier === 'gold' ? 'Amber' : 'Neutral'} className={className}>
      {tier.toUpperCase()}
    </Badge>
  );
}
