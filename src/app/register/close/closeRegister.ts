import type { ClosingReportForm } from '../../../domain/register/closingReport.ts';
import { closingSnapshot, type RegisterClose } from '../../../domain/register/closingSnapshot.ts';
import { closingReport } from '../../print/closingReport.ts';
import { printHtml } from '../../print/printHtml.ts';
import { ApiError, randomId } from '../../shell/api.ts';
import { toast } from '../../ui/index.ts';
import { closeCashFund, createClosingReport, getCashFund } from '../api.ts';

/** A report on its way to the shop's records. */
export interface Filing {
  report: ClosingReportForm;
  answer: Promise<unknown>;
}

/** Sends the report of a close, which has not ended the shift yet, and prints it when asked to. */
export function fileReport(close: RegisterClose, print: boolean): Filing {
  const htmlReport = closingReport(close);
  if (print)
    printHtml(htmlReport, () => toast('The closing report did not print. It is kept and can be printed later.'));
  const snapshot = closingSnapshot(close);
  const report = { syncId: nameOf(snapshot), cashFundId: close.register.id, snapshot, htmlReport };
  const answer = createClosingReport(report);
  // Whoever asks for the answer hears of it.
  answer.catch(() => {});
  return { report, answer };
}

export async function endShift({ register: { id }, count: { actualCash } }: RegisterClose): Promise<void> {
  try {
    await closeCashFund(id, actualCash);
  } catch (error) {
    if (!(await isClosedWith(id, actualCash))) throw error;
  }
}

let named = { text: '', syncId: '' };

/** The same close tried again after a lost answer is filed once. */
function nameOf(snapshot: object): string {
  const text = JSON.stringify(snapshot);
  if (named.text !== text) named = { text, syncId: randomId() };
  return named.syncId;
}

/** An answer may have been lost after the register was closed. */
async function isClosedWith(id: number, closeAmount: number): Promise<boolean> {
  const register = await getCashFund(id).catch(() => undefined);
  return register?.closeTime != null && register.closeAmount === closeAmount;
}

/** For closes that somebody else performs: whether one without an answer was done all the same. */
export async function isClosedAfterAll(id: number, error: unknown): Promise<boolean> {
  if (error instanceof ApiError) return false;
  return (await getCashFund(id).catch(() => undefined))?.closeTime != null;
}
