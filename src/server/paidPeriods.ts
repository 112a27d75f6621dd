import { describeError } from '../api/frame/response.ts';
import type { Work } from '../api/frame/work.ts';
import { needsKeptPay, storeKeptPay } from '../api/payroll/keptPay.ts';
import { payrollPaymentsTable as t } from '../database/schema/index.ts';

const TEN_MINUTES = 600_000;

/**
 * Stores the final pay of paid periods ("kept pay"), so that later changes of hours leave it alone. Checks every ten
 * minutes until the returned function is called.
 */
export function watchPaidPeriods(openWork: () => Work): () => void {
  const report = (error: unknown) => console.error('[payroll] what was paid is not noted yet:', describeError(error));
  const keep = async () => {
    try {
      const due = { orvekAccountId: t.orvekAccountId, userId: t.userId };
      const people = await openWork().db.selectDistinct(due).from(t).where(needsKeptPay());
      for (const { orvekAccountId, userId } of people) {
        const work = Object.assign(openWork(), { orvekAccountId });
        // One person's bad record must not stop the others, who may work for other businesses.
        await work.transaction((inner) => storeKeptPay(inner, userId)).catch(report);
      }
    } catch (error) {
      report(error);
    }
  };
  void keep();
  const timer = setInterval(keep, TEN_MINUTES).unref();
  return () => clearInterval(timer);
}
