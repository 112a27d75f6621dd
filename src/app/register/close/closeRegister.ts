import { formatMoney, toCentavos } from '../../../domain/money.ts';
import { closingSnapshot, type RegisterClose } from '../../../domain/register/closingSnapshot.ts';
import type { CashFund } from '../../../domain/register/register.ts';
import { type Shift, tallyRegister } from '../../../domain/register/tally.ts';
import { closingReport } from '../../print/closingReport.ts';
import { printHtml } from '../../print/printHtml.ts';
import { ApiError } from '../../shell/api.ts';
import { refresh } from '../../shell/queries.ts';
import { toast } from '../../ui/index.ts';
import { closeCashFund, getCashFund } from '../api.ts';
import { readShift } from '../shift.ts';

/** Closes a shift, stores its report, and prints it if `print` is set. */
export async function endShift(shift: Shift, close: RegisterClose, print: boolean): Promise<void> {
  const closeAmount = close.count.actualCash;
  const htmlReport = closingReport(close);
  const report = { snapshot: closingSnapshot(close), htmlReport };
  await closeIfUnchanged(shift, closeAmount, (state) =>
    closeCashFund(shift.register.id, { closeAmount, report, state }),
  );
  if (print)
    printHtml(htmlReport, () => toast('The closing report did not print. It is saved and can be printed later.'));
}

/**
 * Closes a register, unless its figures or entries have changed since the count. Then the dialog stays open and shows
 * the new ones.
 */
export async function closeIfUnchanged(
  counted: Shift,
  closeAmount: number,
  close: (state?: string) => Promise<unknown>,
): Promise<void> {
  const { id } = counted.register;
  for (let triesLeft = 3; ; triesLeft--) {
    const now = await readShift(id);
    if (isClosedWith(closeAmount, now.register)) return;
    const told = changeOf(counted, { ...counted, ...now });
    if (told) {
      await refresh('cashFund');
      throw new Error(told);
    }
    try {
      // The state may change while the figures stay the same, so the last try sends none.
      await close(triesLeft > 0 ? now.state : undefined);
      return;
    } catch (error) {
      if (await isClosedAfterAll(id, closeAmount, error)) return;
      if (!(error instanceof ApiError && Object(error.data).isChanged)) throw error;
    }
  }
}

function changeOf(counted: Shift, now: Shift): string | undefined {
  const [before, after] = [tallyRegister(counted), tallyRegister(now)];
  if (JSON.stringify(before) === JSON.stringify(after)) return;
  const [was, is] = [before.expectedCash, after.expectedCash];
  const figures =
    toCentavos(was) === toCentavos(is)
      ? 'the totals or entries are different now'
      : `the drawer should hold ${formatMoney(is)} now, not ${formatMoney(was)}`;
  return `Something changed after your count: ${figures}. Check your count, then close.`;
}

/** Whether a close without an answer is known to have succeeded. An override has no `closeAmount`. */
export async function isClosedAfterAll(id: number, closeAmount: number | null, error: unknown): Promise<boolean> {
  if (error instanceof ApiError) return false;
  const register = await getCashFund(id).catch(() => undefined);
  return register !== undefined && isClosedWith(closeAmount, register);
}

const isClosedWith = (amount: number | null, { closeTime, closeAmount }: CashFund): boolean =>
  closeTime !== null && closeAmount === amount;
