/*
 * Sums up loyalty points in three separate reads: balances by tier, movements of the period by
 * type, and the customers with the most lifetime points. Only the movements depend on the period;
 * the balances, tier counts and top earners are as they stand now.
 */
import { and, count, desc, gte, sum } from 'drizzle-orm';
import { customersTable as c, loyaltyLedgerTable as t } from '../../database/schema/index.ts';
import type { LoyaltySummary } from '../../domain/reports/loyaltySummary.ts';
import { belongsToAccount } from '../frame/changes.ts';
import { isDuring, type Period } from '../frame/localDays.ts';
import type { Work } from '../frame/work.ts';

/** Sums up the points of all customers. They don't belong to a branch. */
export async function loyaltySummary(work: Work, period: Period): Promise<LoyaltySummary> {
  // The sum of a tier arrives as text or null, so it goes through `Number` before it is added up
  // below.
  const tiers = await work.db
    .select({ tier: c.loyaltyTier, customers: count(), points: sum(c.loyaltyPointsBalance) })
    .from(c)
    .where(belongsToAccount(work, c))
    .groupBy(c.loyaltyTier);
  const movements = await work.db
    .select({ type: t.type, points: sum(t.points), count: count() })
    .from(t)
    .where(and(belongsToAccount(work, t), isDuring(t.createdAt, period)))
    .groupBy(t.type);
  // A type without movements in the period has no row and counts as 0. The sign is dropped after
  // summing, so redemptions that add up to -120 are given as 120.
  const moved = (type: (typeof movements)[number]['type']) => {
    const found = movements.find((movement) => movement.type === type);
    return { points: Math.abs(Number(found?.points ?? 0)), count: found?.count ?? 0 };
  };
  const [earned, redeemed, expired] = [moved('earn'), moved('redeem'), moved('expire').points];
  const returned = moved('return').points;
  const bonus = moved('bonus').points + moved('referral').points;
  // Customers of a tier other than the three named below appear in no count, though their points
  // are still part of `outstandingPoints`.
  const inTier = (tier: string) => tiers.find((each) => each.tier === tier)?.customers ?? 0;
  // Since the amounts carry no sign, the net change subtracts what was redeemed or expired: 500
  // earned, 50 bonus and 20 returned, less 200 redeemed and 30 expired, make 340.
  return {
    outstandingPoints: tiers.reduce((total, { points }) => total + Number(points ?? 0), 0),
    period: {
      earned: earned.points,
      redeemed: redeemed.points,
      returned,
      bonus,
      expired,
      netChange: earned.points + bonus + returned - redeemed.points - expired,
      earnCount: earned.count,
      redeemCount: redeemed.count,
    },
    tierCounts: { bronze: inTier('bronze'), silver: inTier('silver'), gold: inTier('gold') },
    topEarners: await work.db
      .select({
        id: c.id,
        name: c.name,
        lifetimePoints: c.loyaltyLifetimePoints,
        pointsBalance: c.loyaltyPointsBalance,
        tier: c.loyaltyTier,
      })
      .from(c)
      .where(and(belongsToAccount(work, c), gte(c.loyaltyLifetimePoints, 1)))
      .orderBy(desc(c.loyaltyLifetimePoints))
      .limit(5),
  };
}
