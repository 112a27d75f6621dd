/** The settings of the business. */
export interface PosSettings {
  id: number;
  storeName: string;
  storeAddress: string;
  storeContact: string;
  storeTin: string;
  /** The width of the receipt paper in millimetres, "58" or "80". */
  paperWidth: string;
  /** Whether prices include VAT. With "exclusive", the VAT is computed on top of them, but customers don't pay it. */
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
  /** How much one point is worth when redeemed. */
  loyaltyRedeemValue: number;
  /** Thresholds are lifetime points, discounts are per cent. */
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

/**
 * The settings that people can edit. They don't include the tax registration that older versions stored for the whole
 * shop: a device takes it over, and people edit it under Devices.
 */
export type PosSettingsForm = Omit<
  PosSettings,
  'id' | 'birMin' | 'birPtuNumber' | 'birSerial' | 'birValidUntil' | 'birReceiptCounter'
>;

/** The expense categories of a new shop. */
export const DEFAULT_EXPENSE_CATEGORIES = ['Utilities', 'Inventory', 'Supplies', 'Repairs', 'Transport', 'Other'];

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

/** The name of a device until somebody gives it another name. */
export const newDeviceName = (id: string): string => `Device ${id.slice(0, 8).toUpperCase()}`;
