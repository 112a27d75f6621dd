import { and, sql } from 'drizzle-orm';
import { cashFundsTable as t } from '../../database/schema/index.ts';
import type { CashFundAdjustment, EwalletOpening } from '../../domain/register/register.ts';
import { belongsToAccount, updateRow } from '../frame/changes.ts';
import { refuse } from '../frame/response.ts';
import type { Work } from '../frame/work.ts';
import type { StoredFund } from './fundRecords.ts';

// A register keeps its entries in two lists, for cash and for e-money.

export const SIDES = ['adjustments', 'ewalletAdjustments'] as const;
export type Side = (typeof SIDES)[number];

export const entriesOf = (fund: StoredFund): CashFundAdjustment[] => SIDES.flatMap((side) => fund[side] ?? []);

/**
 * Gives a new entry its time. The time identifies an entry within its register, so the next free millisecond is taken.
 */
export function newEntry<E extends Omit<CashFundAdjustment, 'time'>>(
  fund: StoredFund,
  entry: E,
  at = new Date(),
): E & { time: string } {
  const taken = new Set(entriesOf(fund).map(({ time }) => time));
  const time = new Date(at);
  while (taken.has(time.toISOString())) time.setTime(time.getTime() + 1);
  return { ...entry, time: time.toISOString() };
}

export async function addEntry(
  work: Work,
  fund: StoredFund,
  side: Side,
  entry: CashFundAdjustment,
  ewalletOpenings?: EwalletOpening[],
): Promise<StoredFund> {
  return changeFund(work, fund, { [side]: [...(fund[side] ?? []), entry], ewalletOpenings });
}

/** Replaces the stored entry that has the same time as `entry`. */
export function replaceEntry(work: Work, fund: StoredFund, side: Side, entry: CashFundAdjustment): Promise<StoredFund> {
  return changeFund(work, fund, { [side]: fund[side]!.map((stored) => (stored.time === entry.time ? entry : stored)) });
}

export async function changeFund(work: Work, fund: StoredFund, changes: Partial<StoredFund>): Promise<StoredFund> {
  return (await updateRow(work, t, fund.id, changes)) ?? refuse(404, 'Fund not found');
}

/** Removes an entry from the register that has it, open or closed. Returns whether there was one. */
export async function removeEntry(work: Work, id: string): Promise<boolean> {
  for (const side of SIDES) {
    const holds = sql`instr(${t[side]}, ${id}) > 0`;
    for (const fund of await work.db
      .select()
      .from(t)
      .where(and(belongsToAccount(work, t), holds))) {
      const kept = fund[side]!.filter((entry) => entry.id !== id);
      if (kept.length === fund[side]!.length) continue;
      await changeFund(work, fund, { [side]: kept });
      return true;
    }
  }
  return false;
}
