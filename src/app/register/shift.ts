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

/** With all that the shop knows of its sales. */
export interface OwnShift extends Shift, Partial<ShiftReadings> {
  orders: readonly Order[];
}

/**
 * A register with its sales, remittances and credit payments. They are read each time that a part of the screen begins
 * to use this, never while selling.
 */
export function useShift(register: CashFund | null | undefined) {
  const { data: settings } = useSettings();
  const takings = useQuery({ ...takingsOf(register?.id ?? 0), enabled: register != null });
  const { data = nothing, isFetched, isFetchedAfterMount, isSuccess, error, refetch } = takings;
  const accounts = settings?.ewalletAccounts;
  const shift = useMemo<OwnShift | null>(
    () => (register ? { ...data, register, accounts: accounts ?? [] } : null),
    [register, data, accounts],
  );
  return {
    shift,
    /** Whether there are figures at all, if only those from before. */
    isKnown: takings.data !== undefined,
    /** Whether all of it is as new as this part of the screen. */
    isFresh: isFetchedAfterMount && isSuccess,
    isAnswered: isFetched,
    error,
    readAgain: refetch,
  };
}

const nothing: ShiftTakings = { orders: [], remittances: [], ledger: [] };

const takingsOf = (id: number) => ({ queryKey: ['shift', id] as const, queryFn: () => getTakings(id) });

/** A register as it is this very moment. Whoever uses it on the screen sees the same. */
export const readShift = (id: number) => queryClient.fetchQuery(takingsOf(id));

/**
 * Refuses to take more out of the own register than it should hold, by figures read for it:
 * `await refuseOverdraw({ amount: 500, side: 'cash' })` before a pay-out is sent.
 */
export async function refuseOverdraw(taken: Parameters<typeof overdrawRefusal>[1]): Promise<void> {
  const deviceId = getDeviceId();
  const register = await queryClient.fetchQuery({
    queryKey: cashFundQueryKey(deviceId),
    queryFn: () => fetchCurrentCashFund(deviceId),
  });
  if (!register) return;
  // Without an answer the last one counts.
  const takings = await readShift(register.id).catch(
    () => queryClient.getQueryData<ShiftTakings>(takingsOf(register.id).queryKey) ?? nothing,
  );
  const refusal = overdrawRefusal(tallyRegister({ ...takings, register, accounts: [] }), taken);
  if (refusal) throw new Error(refusal);
}

/** For screens beside the till that pay out of its drawer. */
export interface DrawerBalance {
  /** The own open register on this device. */
  fund: CashFund | null;
  open: boolean;
  /** Until then the balances are not to be relied on. */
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
