/** One cashier's shift on one device: the money it began with, what went in and out beside the sales, and its close. */
export interface CashFund {
  id: number;
  branchId: number;
  deviceId: string | null;
  userId: number;
  userName: string;
  /** The day it was opened, in the UTC calendar. */
  date: string;
  openAmount: number | null;
  openEwalletAmount: number | null;
  openTime: string | null;
  /** Null as well when nobody counted. */
  closeAmount: number | null;
  /** Null while the register is open. */
  closeTime: string | null;
  /** The entries of the cash drawer. */
  adjustments: CashFundAdjustment[];
  ewalletAdjustments: CashFundAdjustment[];
  /** The first account that it was opened with. */
  ewalletAccountSyncId: string | null;
  ewalletOpenings: EwalletOpening[];
}

/**
 * From when on sales, remittances and credit payments belong to a shift, to ask the server for them. Sales carry whole
 * seconds: one made right after the opening has a time before it.
 */
export function shiftStart({ openTime }: Pick<CashFund, 'openTime'>): string | undefined {
  return openTime === null ? undefined : new Date(Math.floor(Date.parse(openTime) / 1000) * 1000).toISOString();
}

/** An e-wallet account that a register holds; no other register can use it meanwhile. */
export interface EwalletOpening {
  /** An entry of the e-wallet accounts in the settings. */
  accountId: string;
  openAmount: number;
  openedAt: string | null;
}

/** Money that moved without a sale: a pay in or pay out unless `type` says otherwise. */
export interface CashFundAdjustment {
  /** When it was recorded, to the millisecond. Names the entry: no other of the register has the same. */
  time: string;
  /** Above zero for money that came in. */
  amount: number;
  type?: 'expense' | 'handoff';
  /** Of a prepaid load `reasonOfLoad`. */
  reason?: string;
  /** Of an expense; without one it is uncategorised. */
  category?: string;
  note?: string;
  /** "0" for goods without an invoice. */
  salesInvoiceNumber?: string;
  /** Who was paid. */
  recipient?: string;
  /** Only `false` marks an expense that is still to be completed. */
  confirmed?: boolean;
  referenceNumber?: string;
  ewalletAccountSyncId?: string | null;
  /** What the next shift takes over. */
  handoffBalance?: number;
  /** What the register had taken the handed-off account over with, and when. */
  openAmount?: number;
  openedAt?: string | null;
  /** The purchase order that an expense was turned into. */
  convertedToPoId?: number;
  convertedToPoNumber?: string;
  /** How many such orders were deleted again. */
  deletedOrders?: number;
  /** Made by the screen, or of the payment of a supplier that made the entry: what arrives again under it counts once. */
  id?: string;
  poPaymentLink?: boolean;
  /** Keeps the drawer right after money has moved elsewhere: changed or deleted by hand it would put it out. */
  isAutomatic?: boolean;
  /** What a cash sale that came back after the close was worth, whether or not cash was handed out. */
  cashSaleBack?: number;
}

/** What both entries of a prepaid load begin with; nothing else tells that they are one. */
const LOAD = '📱 Load ';
export const isPrepaidLoad = ({ reason }: CashFundAdjustment): boolean => reason?.startsWith(LOAD) === true;
export const reasonOfLoad = (phone: string): string => LOAD + phone.trim();
export const phoneOfLoad = ({ reason }: CashFundAdjustment): string => reason?.slice(LOAD.length).trim() ?? '';

/** What finding a register answers: who has it open, and since when. */
export interface ActiveRegisterSummary {
  id: number;
  userId: number;
  userName: string | null;
  branchId: number | null;
  openTime: string | null;
}

/** An open register as the administrator sees it. */
export interface OpenRegisterRow extends ActiveRegisterSummary {
  syncId: string;
  deviceId: string | null;
  /** Decimal text. */
  openAmount: string | null;
  closeTime: string | null;
  closeAmount: string | null;
  date: string;
  updatedAt: string;
}

/** An e-wallet account that a register holds, and whose. */
export interface HeldEwalletAccount {
  accountId: string;
  userName: string;
  deviceId: string | null;
}

/** What an e-wallet account was last handed over with, and who holds it now. */
export interface EwalletAccountStatus {
  accountId: string | null;
  handoffBalance: number | null;
  /** "expected" when nobody counted. */
  handoffSource: 'actual' | 'expected' | null;
  lastClosedAt: string | null;
  lastCashierName: string | null;
  heldBy: { userId: number; userName: string; openTime: string | null } | null;
}

type WalletSide = Pick<
  CashFund,
  'ewalletOpenings' | 'ewalletAccountSyncId' | 'openEwalletAmount' | 'openTime' | 'ewalletAdjustments'
>;

/** The e-wallet accounts that a register holds now. */
export function currentOpenings(register: WalletSide): EwalletOpening[] {
  const openings = entriesOf(register.ewalletOpenings).flatMap(({ accountId, openAmount, openedAt }) =>
    typeof accountId === 'string' && accountId.trim()
      ? [{ accountId: accountId.trim(), openAmount: Number(openAmount) || 0, openedAt: openedAt ?? null }]
      : [],
  );
  const primary = register.ewalletAccountSyncId?.trim();
  if (openings.length > 0 || !primary || handOffs(register).some((entry) => entry.ewalletAccountSyncId === primary)) {
    return openings;
  }
  return [{ accountId: primary, openAmount: register.openEwalletAmount ?? 0, openedAt: register.openTime }];
}

/** The account that e-money of a shift goes through: the one that was asked for, else its only one, else its first. */
export function accountInUse(register: WalletSide, asked: string | null): string | null {
  const held = currentOpenings(register).map(({ accountId }) => accountId);
  return held.find((id) => id === asked) ?? (held.length === 1 ? held[0]! : register.ewalletAccountSyncId);
}

/** All that a register ever took over, accounts included that it has handed off since. */
export function allOpenings(register: WalletSide): (EwalletOpening & { handedOffAt?: string })[] {
  const released = handOffs(register).map(({ ewalletAccountSyncId, openAmount, openedAt, time }) => ({
    accountId: ewalletAccountSyncId ?? '',
    openAmount: openAmount ?? 0,
    openedAt: openedAt ?? null,
    handedOffAt: time,
  }));
  return [...currentOpenings(register), ...released];
}

function handOffs({ ewalletAdjustments }: WalletSide): CashFundAdjustment[] {
  return entriesOf(ewalletAdjustments).filter((entry) => entry.type === 'handoff');
}

/** Passes over what is no entry: one bad register must not stop the others. */
const entriesOf = <T>(list: readonly T[]) => list.filter((entry) => entry instanceof Object);

/** Names an entry among those of all registers. */
export const keyOfEntry = ({ fundId, time }: { fundId: number; time: string }) => `${fundId} ${time}`;

/** An expense as the back office reads it, across registers. */
export interface RegisterExpenseRow
  extends Pick<
    CashFundAdjustment,
    | 'time'
    | 'note'
    | 'salesInvoiceNumber'
    | 'recipient'
    | 'referenceNumber'
    | 'convertedToPoId'
    | 'convertedToPoNumber'
    | 'poPaymentLink'
  > {
  fundId: number;
  cashierId: number | null;
  cashierName: string | null;
  category: string;
  /** Above zero. */
  amount: number;
  confirmed: boolean;
  paymentSource: 'cash' | 'ewallet';
}

export interface PayInOutRow {
  fundId: number;
  cashierId: number | null;
  cashierName: string | null;
  time: string;
  /** Below zero for money that went out. */
  amount: number;
  reason: string;
  /** The next shift went on with this money of an e-wallet account. */
  isHandoff: boolean;
  /** Nobody can change it. */
  isAutomatic: boolean;
  medium: 'cash' | 'ewallet';
}

export interface PrepaidLoadRow {
  fundId: number;
  cashierId: number | null;
  cashierName: string | null;
  deviceId: string | null;
  time: string;
  phone: string;
  /** What the customer paid, the fee included. */
  amount: number;
  paymentMethod: 'cash' | 'ewallet';
}

export interface ExpenseSummary {
  total: number;
  count: number;
  /** The largest first. */
  byCategory: { category: string; amount: number }[];
}
