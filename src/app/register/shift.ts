import { type QueryKey, useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { type DrawerSide, drawerBalance, overdrawRefusal } from '../../domain/register/drawer.ts';
import { type CashFund, shiftStart } from '../../domain/register/register.ts';
import { type Shift, tallyRegister } from '../../domain/register/tally.ts';
import type { Order } from '../../domain/sales/orders.ts';
import { listCreditEntries } from '../customers/api.ts';
import { listOrders } from '../sales/api.ts';
import { getDeviceId } from '../shell/api.ts';
import { queryClient } from '../shell/queries.ts';
import { useSettings } from '../store/api.ts';
import { fetchCurrentCashFund, listRemittances } from './api.ts';
import { cashFundQueryKey, useRegisterGate } from './gate.ts';

/**
 * A register with its sales, remittances and credit payments. They are read each time that a part of the screen begins
 * to use this, never while selling.
 */
/** With all that the shop knows of its sales. */
export interface OwnShift extends Shift {
  orders: readonly Order[];
}

export function useShift(register: CashFund | null | undefined) {
  const { data: settings } = useSettings();
  const asked = shiftLists(register);
  const orders = useQuery(asked.orders);
  const remittances = useQuery(asked.remittances);
  const ledger = useQuery(asked.ledger);
  const lists = [orders, remittances, ledger];
  const accounts = settings?.ewalletAccounts;
  const shift = useMemo<OwnShift | null>(
    () =>
      register
        ? {
            register,
            orders: orders.data ?? [],
            remittances: remittances.data ?? [],
            ledger: ledger.data ?? [],
            accounts: accounts ?? [],
          }
        : null,
    [register, orders.data, remittances.data, ledger.data, accounts],
  );
  return {
    shift,
    /** Whether there are figures at all, if only those from before. */
    isKnown: lists.every(({ data }) => data !== undefined),
    /** Whether all of it is as new as this part of the screen. */
    isFresh: lists.every(({ isFetchedAfterMount, isSuccess }) => isFetchedAfterMount && isSuccess),
    isAnswered: lists.every(({ isFetched }) => isFetched),
    error: lists.find(({ isError }) => isError)?.error,
    readAgain: () => Promise.all(lists.filter(({ isError }) => isError).map(({ refetch }) => refetch())),
  };
}

function shiftLists(register?: CashFund | null) {
  const from = register ? shiftStart(register) : undefined;
  const deviceId = register?.deviceId ?? undefined;
  const shift = { from, deviceId, cashierId: register?.userId };
  const enabled = register != null;
  return {
    orders: { queryKey: ['shift', 'orders', shift] as const, queryFn: () => listOrders(shift), enabled },
    remittances: {
      queryKey: ['/api/remittance', { from, deviceId }] as const,
      queryFn: () => listRemittances({ from, deviceId }),
      enabled,
    },
    ledger: { queryKey: ['shift', 'ledger', shift] as const, queryFn: () => listCreditEntries(shift), enabled },
  };
}

/**
 * Refuses to take more out of the own register than it should hold, by figures read for it:
 * `await refuseOverdraw(500, 'cash')` before a pay-out is sent.
 */
export async function refuseOverdraw(amount: number, side: DrawerSide): Promise<void> {
  const deviceId = getDeviceId();
  const register = await queryClient.fetchQuery({
    queryKey: cashFundQueryKey(deviceId),
    queryFn: () => fetchCurrentCashFund(deviceId),
  });
  if (!register) return;
  const asked = shiftLists(register);
  const [orders, remittances, ledger] = await Promise.all([
    newest(asked.orders),
    newest(asked.remittances),
    newest(asked.ledger),
  ]);
  const tally = tallyRegister({ register, orders, remittances, ledger, accounts: [] });
  const refusal = overdrawRefusal(tally, amount, side);
  if (refusal) throw new Error(refusal);
}

/** Without an answer the last one counts. */
function newest<Row>(list: { queryKey: QueryKey; queryFn: () => Promise<Row[]> }): Promise<Row[]> {
  return queryClient.fetchQuery(list).catch(() => queryClient.getQueryData<Row[]>(list.queryKey) ?? []);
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
  const balance = useMemo(() => (shift ? drawerBalance(shift) : { expectedCash: 0, expectedEwallet: 0 }), [shift]);
  return { fund, open: fund !== null, ready: !isLoading && (fund === null || isAnswered), ...balance };
}
