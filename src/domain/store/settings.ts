/** What the owner has set for the whole business. */
export interface PosSettings {
  id: number;
  storeName: string;
  storeAddress: string;
  storeContact: string;
  storeTin: string;
  /** Millimetres, "58" or "80". */
  paperWidth: string;
  /** Whether prices hold the VAT already, or it comes on top. */
  vatType: VatType;
  vatRate: number;
  remitFeeLow: number;
  remitFeeMid: number;
  remitFeePerK: number;
  prepaidLoadFeeLow: number;
  prepaidLoadFeeHigh: number;
  prepaidLoadBreakpoint: number;
  expenseCategories: string[];
  customLogoBase64: string;
  currencySymbol: string;
  customerDisplayMessage: string;
  loyaltyEnabled: 'true' | 'false';
  loyaltyEarnPerDollar: number;
  /** Money for one point. */
  loyaltyRedeemValue: number;
  /** Thresholds are points earned over a lifetime, discounts are per cent. */
  loyaltyTierSilverThreshold: number;
  loyaltyTierSilverDiscount: number;
  loyaltyTierGoldThreshold: number;
  loyaltyTierGoldDiscount: number;
  loyaltyBirthdayBonusPoints: number;
  loyaltyExpiryMonths: number;
  loyaltyReferralBonusPoints: number;
  receiptTemplate: ReceiptTemplate;
  birBusinessName: string | null;
  birOwnerName: string | null;
  birAddress: string | null;
  birTin: string | null;
  birMin: string | null;
  birPtuNumber: string | null;
  birSerial: string | null;
  birVendorAccred: string | null;
  birValidUntil: string | null;
  birReceiptCounter: number;
  lateMultiplier: number;
  undertimeMultiplier: number;
  defaultOtMultiplier: number;
  attendanceGraceMinutes: number;
  reorderDefaultLeadTimeDays: number;
  reorderBufferDays: number;
  leaveAccrualDaysPerYear: number;
  leaveAccrualMinServiceMonths: number;
  ewalletAccounts: EwalletAccount[];
  knownDevices: KnownDevice[];
  scheduleLockEnabled: boolean;
  requireApprovalForRefund: boolean;
  requireApprovalForVoid: boolean;
  requireApprovalForWholesale: boolean;
  thirteenthMonthPayEnabled: boolean;
  thirteenthMonthPayoutMonth: number;
  thirteenthMonthPayoutDay: number;
}

/** What people set. The registration of the account's first invoice terminal nobody edits any more. */
export type PosSettingsForm = Omit<
  PosSettings,
  'id' | 'birMin' | 'birPtuNumber' | 'birSerial' | 'birValidUntil' | 'birReceiptCounter'
>;

/** What a shop spends on, until its owner names it otherwise. */
export const EXPENSE_CATEGORIES = ['Utilities', 'Inventory', 'Supplies', 'Repairs', 'Transport', 'Other'];

export type VatType = 'inclusive' | 'exclusive';

/** The standard receipt, or a registered sales invoice. */
export type ReceiptTemplate = 'orvek' | 'bir_vat' | 'bir_nonvat';

export interface EwalletAccount {
  id: string;
  label: string;
  provider: string;
  last4: string;
  phoneNumber: string;
  active: boolean;
  qrCodeBase64: string;
}

/** "Counter ··4821 (GCash)" */
export function ewalletAccountLabel({ label, last4, provider }: EwalletAccount): string {
  return `${label}${last4 && ` ··${last4}`}${provider && ` (${provider})`}`;
}

export interface KnownDevice {
  id: string;
  name: string;
}

/** What a device is called until somebody names it. */
export const newDeviceName = (id: string): string => `Device ${id.slice(0, 8).toUpperCase()}`;
