import { and, eq, inArray, isNull, or, sql } from 'drizzle-orm';
import { closingReportsTable as r, cashFundsTable as t } from '../../database/schema/index.ts';
import { toCentavos } from '../../domain/money.ts';
import type { StoredClose } from '../../domain/register/closingReport.ts';
import { allOpenings, currentOpenings, type EwalletAccountStatus } from '../../domain/register/register.ts';
import { belongsToAccount } from '../frame/changes.ts';
import type { Work } from '../frame/work.ts';
import { heldEwalletAccounts, registerRecord, type StoredRegister } from './registerRecords.ts';

/**
 * The balance with which the next shift takes over an e-wallet account, and who holds the account now. Shops without
 * named accounts have a single e-wallet: then `accountId` is null.
 */
export async function ewalletAccountStatus(
  work: Work,
  { accountId, deviceId }: { accountId: string | null; deviceId: string | null },
): Promise<EwalletAccountStatus> {
  const [last] = (await knownBalances(work, accountId)).sort((a, b) => Date.parse(b.at) - Date.parse(a.at));
  const holders = accountId ? await heldEwalletAccounts(work, { excludeDeviceId: deviceId }) : undefined;
  const holder = holders?.get(accountId ?? '');
  return {
    accountId,
    handoffBalance: last ? toCentavos(last.balance) / 100 : null,
    handoffSource: last?.source ?? null,
    lastClosedAt: last?.at ?? null,
    lastCashierName: last?.cashierName ?? null,
    heldBy: holder
      ? { userId: holder.userId, userName: holder.userName, openTime: holder.openTime?.toISOString() ?? null }
      : null,
  };
}

interface KnownBalance {
  balance: number;
  source: 'actual' | 'expected';
  at: string;
  cashierName: string;
}

/**
 * What the last shifts with this account left in it: at each hand-off, and at the close if they still held it. Forced
 * and override closes are left out.
 */
async function knownBalances(work: Work, accountId: string | null): Promise<KnownBalance[]> {
  const registers = await lastRegistersWith(work, accountId);
  const reports = await work.db
    .select({ registerId: r.cashFundId, snapshot: r.snapshot, closedAt: r.closedAt, userName: r.userName })
    .from(r)
    .where(and(belongsToAccount(work, r), inArray(r.cashFundId, [...registers.keys()])));
  const atClose = reports.flatMap(({ registerId, snapshot, closedAt, userName }): KnownBalance[] => {
    const register = registers.get(registerId);
    const heldIt =
      !accountId ||
      (register && currentOpenings(registerRecord(register)).some((held) => held.accountId === accountId));
    const { actual, expected } = walletFigures(snapshot, accountId);
    const known = { at: closedAt.toISOString(), cashierName: userName };
    if (!heldIt) return [];
    if (typeof actual === 'number') return [{ ...known, balance: actual, source: 'actual' }];
    return typeof expected === 'number' ? [{ ...known, balance: expected, source: 'expected' }] : [];
  });
  const atHandOff = [...registers.values()].flatMap(({ ewalletAdjustments, userName }) =>
    (ewalletAdjustments ?? []).flatMap((entry): KnownBalance[] =>
      accountId && entry.ewalletAccountSyncId === accountId && typeof entry.handoffBalance === 'number'
        ? [{ balance: entry.handoffBalance, source: 'actual', at: entry.time, cashierName: userName }]
        : [],
    ),
  );
  return [...atHandOff, ...atClose];
}

/** Whether a register has opened the e-wallet account after the given time, even if it is closed by now. */
export async function wasOpenedAfter(work: Work, accountId: string, time: string): Promise<boolean> {
  const registers = await lastRegistersWith(work, accountId);
  return [...registers.values()]
    .flatMap((register) => allOpenings(registerRecord(register)))
    .some((opening) => opening.accountId === accountId && (opening.openedAt ?? '') > time);
}

/** The last registers that have held the account, by id. */
async function lastRegistersWith(work: Work, accountId: string | null): Promise<Map<number, StoredRegister>> {
  const registers = await work.db
    .select()
    .from(t)
    .where(
      and(
        belongsToAccount(work, t),
        accountId
          ? or(
              eq(t.ewalletAccountSyncId, accountId),
              sql`instr(${t.ewalletOpenings}, ${accountId})`,
              sql`instr(${t.ewalletAdjustments}, ${accountId})`,
            )
          : isNull(t.ewalletAccountSyncId),
      ),
    )
    // In the order of the index, so that reading stops as soon as enough registers are found.
    .orderBy(sql`${t.closeTime} DESC NULLS FIRST`)
    .limit(20);
  return new Map(registers.map((register) => [register.id, register]));
}

function walletFigures(snapshot: StoredClose, accountId: string | null): { actual?: number | null; expected?: number } {
  if (!('expectedEwallet' in snapshot)) return {};
  const { ewalletAccounts = [], actualEwallet, expectedEwallet } = snapshot;
  const hasAccounts = ewalletAccounts.some((account) => account.accountId);
  if (!accountId || !hasAccounts) return { actual: actualEwallet, expected: expectedEwallet };
  return ewalletAccounts.find((account) => account.accountId === accountId) ?? { expected: 0 };
}
