/*
 * Holds the editable copy of the store settings and shows the cards that change it. One draft,
 * `form`, is shared by these cards and stored by the save bar; a second one, `accounts`, belongs
 * to the e-wallet card. `cardOfSetting` turns its lists around, so that `vatRate` leads to 'VAT &
 * Receipt'. A new setting should be added there by hand: the type is partial, so the compiler
 * accepts a missing key, though it rejects a misspelt one.
 */
import type { PosSettings } from '../../../domain/store/settings.ts';
import { LeaveWarning, SaveBar, useDraft } from '../../ui/index.ts';
import { getSettings, saveSettings, useIsPhilippine } from '../api.ts';
import { BirCompliance } from './birCompliance.tsx';
import { accountsById, EwalletAccounts } from './ewalletAccounts.tsx';
import { ExpenseCategories } from './expenseCategories.tsx';
import { KnownDevices } from './knownDevices.tsx';
import { LoyaltyProgram } from './loyaltyProgram.tsx';
import { Currency, VatAndReceipt } from './pricesAndReceipts.tsx';
import { SellScreenLayout } from './sellScreenLayout.tsx';
import { PrepaidLoadCharges, RemittanceFee } from './serviceFees.tsx';
import { Approvals, ScheduleLock, ThirteenthMonthPay } from './staffRules.tsx';
import { StoreInformation } from './storeInformation.tsx';
import { StoreLogo } from './storeLogo.tsx';

/** The cards that "Save Settings" saves, and the e-wallet accounts, which have their own button. */
export function StoreSettings({ settings }: { settings: PosSettings }) {
  const form = useDraft(settings, cardOfSetting);
  // A separate draft keeps account edits out of "Save Settings". In the check that follows,
  // `useIsPhilippine()` must stay on the left of `&&`: it is a hook, and on the right it would be
  // skipped in some renders. Setting the draft while rendering doesn't loop, because the template
  // is then 'bir_nonvat' and the condition is false.
  const accounts = useDraft(accountsById(settings));
  // With `DEPLOYMENT_REGION=ph` on the store server, nobody can choose the standard receipt any more.
  if (useIsPhilippine() && form.values.receiptTemplate === 'orvek') form.set({ receiptTemplate: 'bir_nonvat' });
  // The settings are fetched again at the moment of saving, so the changes are worked out against
  // what the server holds now and not against what was loaded with the page. If the fetch fails,
  // `saveSettings` is not called and the error reaches the save bar.
  const save = async () => saveSettings(form.changesOf((values) => values, await getSettings()));
  // The order here is the order on the page. With only an account changed, the separate
  // `LeaveWarning` is active; once a setting has changed too, it steps back for the one in the
  // save bar.
  return (
    <>
      <StoreInformation form={form} />
      <RemittanceFee form={form} />
      <PrepaidLoadCharges form={form} />
      <ScheduleLock form={form} />
      <Approvals form={form} />
      <ThirteenthMonthPay form={form} />
      <EwalletAccounts form={accounts} />
      <KnownDevices form={form} />
      <ExpenseCategories form={form} />
      <Currency form={form} />
      <LoyaltyProgram form={form} />
      <StoreLogo form={form} />
      <SellScreenLayout />
      <VatAndReceipt form={form} />
      <BirCompliance form={form} />
      <SaveBar act="Save Settings" form={form} save={save} className="settings-save-btn" />
      {/* The save bar has its own warning, so show this one only if just the accounts have changed. */}
      <LeaveWarning when={accounts.changed.length > 0 && form.changed.length === 0} />
    </>
  );
}

/** The cards of the settings, for the list of unsaved changes. */
const cardOfSetting: Partial<Record<keyof PosSettings, string>> = Object.fromEntries(
  Object.entries({
    'Store Information': ['storeName', 'storeAddress', 'storeContact', 'storeTin', 'customerDisplayMessage'],
    'Remittance Service Fee': ['remitFeeLow', 'remitFeeMid', 'remitFeePerK'],
    'Prepaid Load Service Charges': ['prepaidLoadBreakpoint', 'prepaidLoadFeeLow', 'prepaidLoadFeeHigh'],
    'Schedule Lock': ['scheduleLockEnabled'],
    Approvals: ['requireApprovalForRefund', 'requireApprovalForVoid', 'requireApprovalForWholesale'],
    '13th Month Pay': ['thirteenthMonthPayEnabled', 'thirteenthMonthPayoutMonth', 'thirteenthMonthPayoutDay'],
    'Device Names': ['knownDevices'],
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
