import { and, count, isNull, sum } from 'drizzle-orm';
import { ordersTable as o } from '../../database/schema/index.ts';
import type { ZReportContext } from '../../domain/register/zReading.ts';
import { notOpenOrder } from '../frame/branchScope.ts';
import { ofAccount } from '../frame/changes.ts';
import { longRead } from '../frame/longRead.ts';
import { Router } from '../frame/router.ts';
import { numCast } from '../frame/sql.ts';
import { nextZNumber } from '../register/zReadings.ts';

/** What the owner wants to know of the whole shop. */
export const dashboard = Router();

/** All that was ever sold, in every branch; the reading of a register states it. */
dashboard.get('/zreport-context', longRead, async (req, res) => {
  const sold = await req.db
    .select({
      grandTotal: sum(numCast(o.total)),
      lifetimeOrderCount: count(),
      lifetimeRefunds: sum(numCast(o.refundedTotal)),
    })
    .from(o)
    .where(and(ofAccount(req, o), notOpenOrder(o.status), isNull(o.voidedAt)))
    .get();
  res.json<ZReportContext>({
    grandTotal: Number(sold?.grandTotal ?? 0),
    lifetimeOrderCount: sold?.lifetimeOrderCount ?? 0,
    lifetimeRefunds: Number(sold?.lifetimeRefunds ?? 0),
    zCounter: await nextZNumber(req),
  });
});
