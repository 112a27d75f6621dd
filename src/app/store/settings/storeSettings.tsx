import type { PosSettings } from '../../../domain/store/settings.ts';
import { SaveBar, useDraft } from '../../ui/index.ts';
import { saveSettings } from '../api.ts';
import { StoreInformation } from './storeInformation.tsx';

/** The cards that "Save Settings" saves. */
export function StoreSettings({ settings }: { settings: PosSettings }) {
  const form = useDraft(settings, cardOfSetting);
  return (
    <>
      <StoreInformation form={form} />
      <SaveBar act="Save Settings" form={form} save={saveSettings} className="settings-save-btn" />
    </>
  );
}

/** Where each setting is found, for the line that tells what is not saved yet. */
const cardOfSetting: Partial<Record<keyof PosSettings, string>> = Object.fromEntries(
  Object.entries({
    'Store Information': ['storeName', 'storeAddress', 'storeContact', 'storeTin', 'customerDisplayMessage'],
    'Remittance Service Fee': ['remitFeeLow', 'remitFeeMid', 'remitFeePerK'],
    'Prepaid Load Service Charges': ['prepaidLoadBreakpoint', 'prepaidLoadFeeLow', 'prepaidLoadFeeHigh'],
    'Schedule Lock': ['scheduleLockEnabled'],
    Approvals: ['requireApprovalForRefund', 'requireApprovalForVoid', 'requireApprovalForWholesale'],
    '13th Month Pay': ['thirteenthMonthPayEnabled', 'thirteenthMonthPayoutMonth', 'thirteenthMonthPayoutDay'],
    Devices: ['knownDevices'],
    'Expense Categories': ['expenseCategories'],
    Currency: ['currencySymbol'],
    'Loyalty Program': [
      'loyaltyEnabled',
      'loyaltyEarnPerDollar',
      'loyaltyRedeemValue',
      'loyaltyTierSilverThreshold',
      'loyaltyTierSilverDiscount',
      'loyaltyTierGoldThreshold',
      'loyaltyTierGoldDiscount',
      'loyaltyBirthdayBonusPoints',
      'loyaltyExpiryMonths',
      'loyaltyReferralBonusPoints',
    ],
    'Store Logo': ['customLogoBase64'],
    'VAT & Receipt': ['vatType', 'vatRate', 'paperWidth'],
    'BIR Compliance': ['receiptTemplate', 'birBusinessName', 'birOwnerName', 'birAddress', 'birTin', 'birVendorAccred'],
  } satisfies Record<string, (keyof PosSettings)[]>).flatMap(([card, keys]) => keys.map((key) => [key, card])),
);
