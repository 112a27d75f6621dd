import { and, sql } from 'drizzle-orm';
import { cashFundsTable as t } from '../../database/schema/index.ts';
import type { CashFundAdjustment, EwalletOpening } from '../../domain/register/register.ts';
import { belongsToAccount, updateRow } from '../frame/changes.ts';
import { refuse } from '../frame/response.ts';
import type { Work } from '../frame/work.ts';
import type { StoredRegister } from './registerRecords.ts';

// A register keeps its entries in two lists, for cash and for e-money.

export const ENTRY_LISTS = ['adjustments', 'ewalletAdjustments'] as const;
export type EntryListName = (typeof ENTRY_LISTS)[number];

export const entriesOf = (register: StoredRegister): CashFundAdjustment[] =>
  ENTRY_LISTS.flatMap((list) => register[list] ?? []);

/**
 * Gives a new entry its time. The time identifies an entry within its register, so the next free millisecond is taken.
 */
export function newEntry<E extends Omit<CashFundAdjustment, 'time'>>(
  register: StoredRegister,
  entry: E,
  at = new Date(),
): E & { time: string } {
  const taken = new Set(entriesOf(register).map(({ time }) => time));
  const time = new Date(at);
  while (taken.has(time.toISOString())) time.setTime(time.getTime() + 1);
  return { ...entry, time: time.toISOString() };
}

export async function addEntry(
  work: Work,
  register: StoredRegister,
  list: EntryListName,
  entry: CashFundAdjustment,
  ewalletOpenings?: EwalletOpening[],
): Promise<StoredRegister> {
  return updateRegister(work, register, { [list]: [...(register[list] ?? []), entry], ewalletOpenings });
}

/** Replaces the stored entry that has the same time as `entry`. */
export function replaceEntry(
  work: Work,
  register: StoredRegister,
  list: EntryListName,
  entry: CashFundAdjustment,
): Promise<StoredRegister> {
  return updateRegister(work, register, {
    [list]: register[list]!.map((stored) => (stored.time === entry.time ? entry : stored)),
  });
}

export async function updateRegister(
  work: Work,
  register: StoredRegister,
  changes: Partial<StoredRegister>,
): Promise<StoredRegister> {
  return (await updateRow(work, t, register.id, changes)) ?? refuse(404, 'Fund not found');
}

/** Removes an entry from the register that has it, open or closed. Returns whether there was one. */
export async function removeEntry(work: Work, id: string): Promise<boolean> {
  for (const list of ENTRY_LISTS) {
    const holds = sql`instr(${t[list]}, ${id}) > 0`;
    for (const register of await work.db
      .select()
      .from(t)
      .where(and(belongsToAccount(work, t), holds))) {
      const kept = register[list]!.filter((entry) => entry.id !== id);
      if (kept.length === register[list]!.length) continue;
      await updateRegister(work, register, { [list]: kept });
      return true;
    }
  }
  return false;
}
