import { randomId } from '../../../domain/randomId.ts';
import type { RegisterCloseTally } from '../../../domain/register/tally.ts';
import {
  computeReading,
  currentReading,
  NO_Z_NUMBER,
  Z_NUMBER_PLACEHOLDER,
  type ZReadingRequest,
} from '../../../domain/register/zReading.ts';
import type { PosSettings } from '../../../domain/store/settings.ts';
import { printHtml } from '../../print/printHtml.ts';
import { salesReading } from '../../print/salesReading.ts';
import { fetchDeviceTaxRegistration } from '../../store/api.ts';
import { toast } from '../../ui/index.ts';
import { createZReading, fetchZReportContext } from '../api.ts';
import type { FullShift } from '../shift.ts';

interface ReadingSource {
  shift: FullShift;
  tally: RegisterCloseTally;
  cashierName: string;
  settings?: PosSettings;
}

/** Prints an X-reading: the figures of the shift so far. Nothing is stored. */
export async function printXReading(source: ReadingSource): Promise<void> {
  print((await makeReading('X', source)).htmlReport);
}

/**
 * Stores a Z-reading and prints it with its number. Throws if it gets no totals of all time. Those of an offline phone
 * may lack sales. If the shift's last Z-reading still holds, prints it instead.
 */
export async function takeZReading(source: ReadingSource): Promise<void> {
  const { reading, htmlReport, hasTotals } = await makeReading('Z', source);
  const taken = currentReading(source.shift, reading);
  if (taken) return print(taken.htmlReport);
  if (!hasTotals) {
    throw new Error("Couldn't load the shop's sales to date, so the Z-reading was not saved. Press Z-Report again.");
  }
  const { id: cashFundId, openTime: openedAt } = source.shift.register;
  const request = { ...reading, syncId: randomId(), cashFundId, openedAt, htmlReport };
  try {
    await storeAndPrintZReading(request);
  } catch (error) {
    // Print it without a number, so that the cashier has a paper.
    print(htmlReport.replaceAll(Z_NUMBER_PLACEHOLDER, NO_Z_NUMBER));
    throw new UnstoredReading(request, error);
  }
}

/** Whether a shop that issues invoices has no up-to-date Z-reading for the sales of a shift. */
export function lacksZReading(
  shift: FullShift,
  tally: RegisterCloseTally,
  settings?: Pick<PosSettings, 'receiptTemplate'>,
): boolean {
  if (!settings || settings.receiptTemplate === 'orvek') return false;
  // Older servers do not send the last reading.
  if (shift.lastReading === undefined || shift.orders.length === 0) return false;
  return !currentReading(shift, computeReading(tally, shift.orders));
}

export async function storeAndPrintZReading(request: ZReadingRequest): Promise<void> {
  print((await createZReading(request)).htmlReport);
}

export class UnstoredReading extends Error {
  constructor(
    readonly request: ZReadingRequest,
    override readonly cause: unknown,
  ) {
    super('The Z-reading was not saved.');
  }
}

async function makeReading(kind: 'X' | 'Z', { shift, tally, cashierName, settings }: ReadingSource) {
  const [context, registration] = await Promise.all([
    fetchZReportContext().catch(() => undefined),
    fetchDeviceTaxRegistration().catch(() => undefined),
  ]);
  const reading = computeReading(tally, shift.orders, context, shift.takenBackOfEarlier);
  const { openTime } = shift.register;
  return {
    reading,
    hasTotals: context !== undefined,
    htmlReport: salesReading({
      kind,
      reading,
      openTime,
      cashierName,
      settings,
      min: registration?.active ? registration.birMin : null,
    }),
  };
}

const print = (html: string) => printHtml(html, () => toast('The reading did not print.'));
