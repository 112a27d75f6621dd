import { readNumber } from '../../domain/numbers.ts';
import { pictures } from '../../domain/pictures.ts';
import type { EwalletAccount, KnownDevice, PosSettingsForm, ReceiptTemplate } from '../../domain/store/settings.ts';
import { newSyncId } from '../frame/changes.ts';
import { type FieldReader, isImage, isNumeric, oneOf, optionalText, readFields, textField } from '../frame/fields.ts';
import type { Body } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';

/** Reads settings from a request, as they are stored. `check` refuses a receipt template that can't be chosen here. */
export function readSettingsForm(body: Body, check: (template: ReceiptTemplate) => void) {
  const receiptTemplate = (value: unknown, key: string) => {
    const template = fields.receiptTemplate(value, key);
    check(template);
    return template;
  };
  return readFields(body, { ...fields, receiptTemplate });
}

const fields = {
  storeName: textField,
  storeAddress: textField,
  storeContact: textField,
  storeTin: textField,
  paperWidth: oneOf('58', '80'),
  vatType: oneOf('inclusive', 'exclusive'),
  vatRate: amount(100),
  remitFeeLow: amount(),
  remitFeeMid: amount(),
  remitFeePerK: amount(),
  prepaidLoadFeeLow: amount(),
  prepaidLoadFeeHigh: amount(),
  prepaidLoadBreakpoint: amount(),
  expenseCategories,
  ewalletAccounts,
  customLogoBase64: (value: unknown) => image(value, 'Logo file', 'Logo'),
  currencySymbol: textField,
  customerDisplayMessage: textField,
  loyaltyEnabled: (value: unknown) => (String(value) === 'true' ? 'true' : 'false'),
  loyaltyEarnPerDollar: rate(),
  loyaltyRedeemValue: rate(),
  loyaltyTierSilverThreshold: points,
  loyaltyTierSilverDiscount: rate(100),
  loyaltyTierGoldThreshold: points,
  loyaltyTierGoldDiscount: rate(100),
  loyaltyBirthdayBonusPoints: points,
  loyaltyExpiryMonths: points,
  loyaltyReferralBonusPoints: points,
  receiptTemplate: oneOf('orvek', 'bir_vat', 'bir_nonvat'),
  birBusinessName: invoiceText(120),
  birOwnerName: invoiceText(120),
  birAddress: invoiceText(240),
  birTin: invoiceText(32),
  birVendorAccred: invoiceText(64),
  lateMultiplier: multiplier,
  undertimeMultiplier: multiplier,
  defaultOtMultiplier: (value: unknown, key: string) => String(Number(between(0, 5, value, key).toFixed(3))),
  attendanceGraceMinutes: whole(0, 120),
  reorderDefaultLeadTimeDays: whole(0, 365),
  reorderBufferDays: whole(0, 365),
  leaveAccrualDaysPerYear: whole(0, 90),
  leaveAccrualMinServiceMonths: whole(0, 120),
  knownDevices,
  scheduleLockEnabled: Boolean,
  requireApprovalForRefund: Boolean,
  requireApprovalForVoid: Boolean,
  requireApprovalForWholesale: Boolean,
  thirteenthMonthPayEnabled: Boolean,
  thirteenthMonthPayoutMonth: whole(1, 12),
  thirteenthMonthPayoutDay: whole(1, 31),
} as const satisfies Record<keyof PosSettingsForm, FieldReader>;

function amount(max?: number) {
  return (value: unknown, key: string): string =>
    String(notNegative(isNumeric(value) ? Number(value) : undefined, key, max));
}

/** Makes a reader for a number of the loyalty programme. "5 points" is read as 5. */
function rate(max?: number) {
  return (value: unknown, key: string): string => String(notNegative(readNumber(String(value)), key, max));
}

function points(value: unknown, key: string): number {
  return Math.floor(notNegative(readNumber(String(value)), key));
}

function notNegative(number: number | undefined, key: string, max = Number.POSITIVE_INFINITY): number {
  const isFine = number !== undefined && number >= 0 && number <= max;
  return isFine
    ? number
    : refuse(400, `${key} must be a non-negative number${Number.isFinite(max) ? ` ≤ ${max}` : ''}.`);
}

function multiplier(value: unknown, key: string): number {
  return Number(between(0, 20, value, key).toFixed(2));
}

function whole(min: number, max: number) {
  return (value: unknown, key: string): number => between(min, max, value, key, 'a whole number');
}

/** Reads a number within limits. An empty field is 0. */
function between(min: number, max: number, value: unknown, key: string, kind = 'a number'): number {
  const number = typeof value === 'object' && value !== null ? Number.NaN : Number(value);
  const isFine = number >= min && number <= max && (kind === 'a number' || Number.isInteger(number));
  return isFine ? number : refuse(400, `${key} must be ${kind} between ${min} and ${max}.`);
}

function invoiceText(maxLength: number) {
  return (value: unknown, key: string): string | null =>
    value === null || value === '' ? null : textField(value, key).trim().slice(0, maxLength);
}

/** Reads the names of expense categories, without repeats in another letter case. */
function expenseCategories(value: unknown): string[] {
  if (!Array.isArray(value)) refuse(400, 'expenseCategories must be an array of strings.');
  const names = new Map<string, string>();
  for (const entry of value) {
    const name = optionalText(entry);
    if (name && !names.has(name.toLowerCase())) names.set(name.toLowerCase(), name);
  }
  return names.size > 0 ? [...names.values()] : refuse(400, 'At least one expense category is required.');
}

/** Reads the e-wallet accounts. Each one keeps its id, because registers and sales refer to it. */
function ewalletAccounts(value: unknown): EwalletAccount[] {
  if (!Array.isArray(value)) refuse(400, 'ewalletAccounts must be an array.');
  return value.flatMap((entry) => {
    const { id, label, provider, last4, phoneNumber, active, qrCodeBase64 } = Object(entry);
    const name = optionalText(label);
    if (!name) return [];
    const what = `QR image for "${name}"`;
    return {
      id: optionalText(id) ?? newSyncId(),
      label: name.slice(0, 60),
      provider: (optionalText(provider) ?? '').slice(0, 40),
      last4: (optionalText(last4) ?? '').replace(/\D/g, '').slice(0, 4),
      phoneNumber: (optionalText(phoneNumber) ?? '').slice(0, 20),
      active: active !== false,
      qrCodeBase64: image(qrCodeBase64, what, what),
    };
  });
}

function knownDevices(value: unknown): KnownDevice[] {
  if (!Array.isArray(value)) refuse(400, 'knownDevices must be an array.');
  const devices = new Map<string, KnownDevice>();
  for (const entry of value) {
    const id = optionalText(Object(entry).id);
    const name = optionalText(Object(entry).name);
    if (id && name && !devices.has(id)) devices.set(id, { id, name: name.slice(0, 80) });
  }
  return [...devices.values()];
}

function image(value: unknown, file: string, what: string): string {
  const url = typeof value === 'string' ? value : '';
  if (url.length > pictures.logo.limit) {
    refuse(400, `${file} is too large. Maximum size is 500KB. Please use a smaller image.`);
  }
  return url === '' || isImage(url) ? url : refuse(400, `${what} must be a PNG, JPEG, or WebP image.`);
}
