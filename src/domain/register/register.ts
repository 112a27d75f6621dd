/** One cashier's shift on one device: the opening money, the entries of its drawer and e-wallet, and the close. */
export interface CashFund {
  id: number;
  branchId: number;
  deviceId: string | null;
  userId: number;
  userName: string;
  /** The day of the opening, in UTC. */
  date: string;
  openAmount: number | null;
  openEwalletAmount: number | null;
  openTime: string | null;
  /** Null while open, and after a forced or override close. */
  closeAmount: number | null;
  /** Null while the register is open. */
  closeTime: string | null;
  /** The entries of the cash drawer. */
  adjustments: CashFundAdjustment[];
  ewalletAdjustments: CashFundAdjustment[];
  /** The first e-wallet account that the register was opened with. */
  ewalletAccountSyncId: string | null;
  ewalletOpenings: EwalletOpening[];
}

/**
 * The time from which sales, remittances and credit payments belong to a shift. It is rounded down to whole seconds, as
 * the times of sales are: a sale right after the opening could otherwise seem to be before it.
 */
export function shiftStart({ openTime }: Pick<CashFund, 'openTime'>): string | undefined {
  return openTime === null ? undefined : new Date(Math.floor(Date.parse(openTime) / 1000) * 1000).toISOString();
}

/**
 * An e-wallet account that a register holds. Two registers can hold the same account, for example if their devices had
 * not synced before the second one took it over.
 */
export interface EwalletOpening {
  /** The id of an e-wallet account in the settings. */
  accountId: string;
  openAmount: number;
  openedAt: string | null;
}

/** An entry for money that moved without a sale. Pay-ins, pay-outs and prepaid loads have no `type`. */
export interface CashFundAdjustment {
  /** When the entry was recorded, to the millisecond. It identifies the entry within its register. */
  time: string;
  /** Positive for money that came in. */
  amount: number;
  type?: 'expense' | 'handoff';
  /** For a prepaid load, this is `reasonOfLoad`. */
  reason?: string;
  /** Only for expenses. Without one the expense is uncategorised. */
  category?: string;
  note?: string;
  /** "0" for goods without an invoice. */
  salesInvoiceNumber?: string;
  /** The person or company that was paid. */
  recipient?: string;
  /** `false` marks an expense whose details are still missing. */
  confirmed?: boolean;
  referenceNumber?: string;
  ewalletAccountSyncId?: string | null;
  /** Only for hand-offs: the balance that was handed off. */
  handoffBalance?: number;
  /** Only for hand-offs: the balance with which the register had opened the account, and when. */
  openAmount?: number;
  openedAt?: string | null;
  /** The purchase order that an expense was turned into. */
  convertedToPoId?: number;
  convertedToPoNumber?: string;
  /** How many orders made from this expense were deleted again. */
  deletedOrders?: number;
  /**
   * The idempotency key: a retry with the same id adds no second entry. It comes from the screen, or from the payment
   * that created the entry.
   */
  id?: string;
  poPaymentLink?: boolean;
  /**
   * Marks an automatic entry, for example for a refund that another register paid. People can't change or delete it,
   * because it keeps the expected money right.
   */
  isAutomatic?: boolean;
  /** What was refunded or voided of a cash sale after the close, whether or not cash was paid out. */
  cashSaleBack?: number;
}

/** The text with which the reason of a prepaid load begins. A load has two entries with the same reason. */
const LOAD = '📱 Load ';
export const isPrepaidLoad = ({ reason }: CashFundAdjustment): boolean => reason?.startsWith(LOAD) === true;
export const reasonOfLoad = (phone: string): string => LOAD + phone.trim();
/** The phone number in the reason of a prepaid load, also if somebody has typed it without the text in front. */
export const phoneOfLoad = ({ reason }: Pick<CashFundAdjustment, 'reason'>): string =>
  reason?.replace(LOAD.trim(), '').trim() ?? '';

/** An open register: whose it is, and since when. */
export interface ActiveRegisterSummary {
  id: number;
  userId: number;
  userName: string | null;
  branchId: number | null;
  openTime: string | null;
}

/** An open register in the list for admins. */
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

/** An e-wallet account that a register holds, and the cashier of that register. */
export interface HeldEwalletAccount {
  accountId: string;
  userName: string;
  deviceId: string | null;
}

/** The last known hand-over balance of an e-wallet account, and the person who holds it now on another device. */
export interface EwalletAccountStatus {
  accountId: string | null;
  handoffBalance: number | null;
  /** "expected" is an estimate: nobody counted the account. */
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

/**
 * The e-wallet account that a shift uses: the requested one if the shift holds it, else its only account, else the
 * first one that it was opened with.
 */
export function accountInUse(register: WalletSide, asked: string | null): string | null {
  const held = currentOpenings(register).map(({ accountId }) => accountId);
  return held.find((id) => id === asked) ?? (held.length === 1 ? held[0]! : register.ewalletAccountSyncId);
}

/** All e-wallet accounts that a register has held, including those it has handed off. */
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

/** Skips invalid entries, because one damaged register must not stop the others. */
const entriesOf = <T>(list: readonly T[]) => list.filter((entry) => entry instanceof Object);

/** Identifies an entry among those of all registers. */
export const keyOfEntry = ({ fundId, time }: { fundId: number; time: string }) => `${fundId} ${time}`;

/** An expense in the lists of the back office, which cover several registers. */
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
  /** Always positive. */
  amount: number;
  confirmed: boolean;
  paymentSource: 'cash' | 'ewallet';
}

export interface PayInOutRow {
  fundId: number;
  cashierId: number | null;
  cashierName: string | null;
  time: string;
  /** Negative for money that went out. */
  amount: number;
  reason: string;
  /** Whether this is a hand-off: the next shift takes over this money of an e-wallet account. */
  isHandoff: boolean;
  /** Whether this is an automatic entry, which nobody can change. */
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
