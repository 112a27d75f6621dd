import { useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { overdrawRefusal } from '../../domain/register/drawer.ts';
import type { CashFund } from '../../domain/register/register.ts';
import { type Shift, type ShiftTakings, tallyRegister } from '../../domain/register/tally.ts';
import type { ShiftReadings } from '../../domain/register/zReading.ts';
import type { Order } from '../../domain/sales/orders.ts';
import { getDeviceId } from '../shell/api.ts';
import { queryClient } from '../shell/queries.ts';
import { useSettings } from '../store/api.ts';
import { fetchCurrentCashFund, getTakings } from './api.ts';
import { cashFundQueryKey, useRegisterGate } from './gate.ts';

/** A shift with the full records of its sales, but without their lines: `items` is empty. */
export interface FullShift extends Shift, Partial<ShiftReadings> {
  orders: readonly Order[];
}

/**
 * A register with its sales, remittances and credit payments. They are read when a component mounts, but not again
 * after each sale.
 */
export function useShift(register: CashFund | null | undefined) {
  const { data: settings } = useSettings();
  const takings = useQuery({ ...takingsOf(register?.id ?? 0), enabled: register != null });
  const { data = nothing, isFetched, isFetchedAfterMount, isSuccess, error, refetch } = takings;
  const accounts = settings?.ewalletAccounts;
  const shift = useMemo<FullShift | null>(
    () => (register ? { ...data, register, accounts: accounts ?? [] } : null),
    [register, data, accounts],
  );
  return {
    shift,
    /** Whether there are any figures, even cached ones. */
    isKnown: takings.data !== undefined,
    /** Whether the figures were read after this component was mounted. */
    isFresh: isFetchedAfterMount && isSuccess,
    isAnswered: isFetched,
    error,
    readAgain: refetch,
  };
}

const nothing: ShiftTakings = { orders: [], remittances: [], ledger: [] };

const takingsOf = (id: number) => ({ queryKey: ['shift', id] as const, queryFn: () => getTakings(id) });

/** Reads the current state of a register. Components that show it are updated, too. */
export const readShift = (id: number) => queryClient.fetchQuery(takingsOf(id));

/**
 * Throws if more is taken out of the own register than it should hold. It reads the current figures first:
 * `await refuseOverdraw({ amount: 500, side: 'cash' })` before a pay-out is sent.
 */
export async function refuseOverdraw(taken: Parameters<typeof overdrawRefusal>[1]): Promise<void> {
  const deviceId = getDeviceId();
  const register = await queryClient.fetchQuery({
    queryKey: cashFundQueryKey(deviceId),
    queryFn: () => fetchCurrentCashFund(deviceId),
  });
  if (!register) return;
  // Without an answer, use the cached figures.
  const takings = await readShift(register.id).catch(
    () => queryClient.getQueryData<ShiftTakings>(takingsOf(register.id).queryKey) ?? nothing,
  );
  const refusal = overdrawRefusal(tallyRegister({ ...takings, register, accounts: [] }), taken);
  if (refusal) throw new Error(refusal);
}

/** The balance of the drawer, for screens other than the till that pay money out of it. */
export interface DrawerBalance {
  /** The own open register on this device. Null without one. */
  fund: CashFund | null;
  open: boolean;
  /** Whether the balances are loaded. Do not use them before that. */
  ready: boolean;
  expectedCash: number;
  expectedEwallet: number;
}

export function useDrawerBalance(): DrawerBalance {
  const { ownFund: fund, isLoading } = useRegisterGate();
  const { shift, isAnswered } = useShift(fund);
  const { expectedCash = 0, expectedEwallet = 0 } =
    useMemo(() => (shift ? tallyRegister(shift) : undefined), [shift]) ?? {};
  return {
    fund,
    open: fund !== null,
    ready: !isLoading && (fund === null || isAnswered),
    expectedCash,
    expectedEwallet,
  };
}
