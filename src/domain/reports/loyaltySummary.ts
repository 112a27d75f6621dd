import type { LoyaltyTier } from '../catalog/promotions.ts';

/** The points that customers have, and their changes in a period. */
export interface LoyaltySummary {
  outstandingPoints: number;
  period: {
    earned: number;
    redeemed: number;
    /** Redeemed points that came back with returned goods. */
    returned: number;
    bonus: number;
    expired: number;
    netChange: number;
    earnCount: number;
    redeemCount: number;
  };
  tierCounts: Record<LoyaltyTier, number>;
  topEarners: { id: number; name: string; lifetimePoints: number; pointsBalance: number; tier: LoyaltyTier }[];
}
