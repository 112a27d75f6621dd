/*
 * Edits the loyalty settings: earning and redeeming points, the tiers and the bonuses. The
 * sections share one settings form, which the card passes down; they read its current values and
 * write single fields back with `set`. Examples are worked out from the values being typed, so
 * their effect can be seen before saving. Switching the program off hides the sections but leaves
 * their values in the form, and they are back when it is switched on again.
 */
import { useState } from 'react';
import { pointsFor } from '../../../domain/sales/loyalty.ts';
import { useCustomers } from '../../customers/api.ts';
import { TierBadge } from '../../customers/tierBadge.tsx';
import { Button, Checkbox, Field, FormCard, look, Notice, NumericInput } from '../../ui/index.ts';
import type { SettingsForm } from './settingsForm.ts';

export function LoyaltyProgram({ form }: { form: SettingsForm }) {
  const { values, set } = form;
  const [isExplained, setIsExplained] = useState(false);
  // The setting is the string 'true' or 'false', not a boolean. It must be compared, because the
  // string 'false' would count as true in a condition.
  const isOn = values.loyaltyEnabled === 'true';
  return (
    <FormCard
      name="Loyalty Program"
      beside={
        <Checkbox checked={isOn} onChange={(on) => set({ loyaltyEnabled: on ? 'true' : 'false' })} className="text-sm">
          {isOn ? 'Enabled' : 'Disabled'}
        </Checkbox>
      }
      help={
        <>
          Reward repeat customers. Earn points per sale, redeem points at checkout.
          <Button
            kind="link"
            className="mt-2 block"
            aria-expanded={isExplained}
            onClick={() => setIsExplained(!isExplained)}
          >
            {isExplained ? '▾ Hide how loyalty works' : '▸ Show how loyalty works'}
          </Button>
        </>
      }
    >
      <div className="space-y-4">
        {isExplained && <HowItWorks />}
        {isOn && (
          <>
            <NoCustomersYet />
            <Points form={form} />
            <TierLadder form={form} />
            <Bonuses form={form} />
          </>
        )}
      </div>
    </FormCard>
  );
}

/**
 * Fixed help text that doesn't depend on the form. It can be opened while the program is off, so
 * that it can be read before enabling.
 */
function HowItWorks() {
  const list = 'list-disc space-y-1 pl-5 text-ink-2';
  return (
    <div className="space-y-3 rounded-md bg-surface-2 p-4 text-sm">
      <h3 className="font-semibold">1. One-time setup</h3>
      <ul className={list}>
        <li>Switch this card to Enabled and save.</li>
        <li>Set how many points a sale earns, what a point is worth, and the tier ladder.</li>
        <li>Add your customers on the Customers page. Their points are saved there.</li>
      </ul>
      <h3 className="font-semibold">2. At checkout (Sell page)</h3>
      <ul className={list}>
        <li>Press “Loyalty Points” and find the customer by name or phone.</li>
        <li>To pay with points, enter them in the Redeem field below the customer. The total goes down right away.</li>
        <li>Points are earned when the sale is confirmed and are printed on the receipt.</li>
        <li>On a credit sale, the customer who owes gets the points.</li>
      </ul>
      <h3 className="font-semibold">3. Tiers (Phase 4)</h3>
      <ul className={list}>
        <li>Customers move from Bronze to Silver to Gold by their lifetime points.</li>
        <li>Redeeming points does not lower a customer's tier.</li>
        <li>Silver and Gold customers get their tier discount on every sale.</li>
        <li>The tier is shown on the Sell page, on the Customers page and on the receipt.</li>
      </ul>
    </div>
  );
}

function NoCustomersYet() {
  const { data, error } = useCustomers();
  // While the customers are loading there is neither data nor an error, and the notice stays
  // hidden. Otherwise it would flash up in a shop that does have customers.
  if (data ? data.length > 0 : !error) return null;
  return (
    <Notice tone="Amber">
      <span>
        <b className="font-semibold">⚠️ No customers yet.</b> Loyalty attaches to existing customer records. Add
        customers on the Customers page before this works at checkout.
      </span>
    </Notice>
  );
}

/** Formats amounts with the currency symbol that is typed in the form. */
const moneyOf = ({ values }: SettingsForm) => {
  // An empty symbol falls back to the peso sign, so the examples don't show bare numbers while the
  // symbol is being retyped. An amount of 2.5 becomes "₱2.50".
  const symbol = values.currencySymbol || '₱';
  return (amount: number) => symbol + amount.toFixed(2);
};

/**
 * The sale amount used in the examples for points and for tier discounts, so that both can be
 * compared.
 */
const SALE = 50;

/**
 * Sets the two rates and previews them. The points in the preview come from `pointsFor` in the
 * sales domain instead of a formula written again here.
 */
function Points({ form }: { form: SettingsForm }) {
  const { values, set } = form;
  // With a rate of 1 and a worth of 0.05, the preview says that 100 points are ₱5.00 off and that
  // the rebate is 1 × 0.05 × 100 = 5.00%. The percentage is computed from the rates alone, so it
  // doesn't reflect the rounding down of points on a single sale. If either value is 0, this part
  // of the preview is left out.
  const { loyaltyEarnPerDollar: rate, loyaltyRedeemValue: worth } = values;
  const symbol = values.currencySymbol || '₱';
  const money = moneyOf(form);
  return (
    <>
      <div className="grid grid-cols-2 gap-4 phone:grid-cols-1">
        <Field label={`Earn rate (points per ${symbol}1)`} hint={`Customer earns ⌊total × ${rate}⌋ points per sale.`}>
          <NumericInput value={rate} onChange={(loyaltyEarnPerDollar) => set({ loyaltyEarnPerDollar })} />
        </Field>
        <Field label={`Redeem value (${symbol} per point)`} hint={`1 point = ${money(worth)} off when redeemed.`}>
          <NumericInput value={worth} onChange={(loyaltyRedeemValue) => set({ loyaltyRedeemValue })} />
        </Field>
      </div>
      <p className="rounded-md bg-surface-2 px-3 py-2.5 text-sm">
        <b className="font-semibold">Preview:</b> {symbol}
        {SALE} sale → {pointsFor(SALE, rate)} points earned.
        {rate > 0 && worth > 0 && (
          <>
            {' '}
            100 points = {money(100 * worth)} off. Effective rebate: {(rate * worth * 100).toFixed(2)}% of every sale.
          </>
        )}
      </p>
    </>
  );
}

/**
 * Sets the threshold and the discount of both tiers in one grid, with an example below for each
 * tier that has a discount.
 */
function TierLadder({ form }: { form: SettingsForm }) {
  const { values, set } = form;
  const { loyaltyTierSilverDiscount: silver, loyaltyTierGoldDiscount: gold } = values;
  const money = moneyOf(form);
  // A discount of 5 gives 50 × 5 / 100, shown as "₱2.50 off". With a discount of 0 the function
  // returns false, for which React renders nothing.
  const example = (tier: string, discount: number) =>
    discount > 0 && (
      <p className={look.hint}>
        {values.currencySymbol || '₱'}
        {SALE} sale by a {tier} customer → {money((SALE * discount) / 100)} off
      </p>
    );
  return (
    <div className="space-y-2 border-t border-line pt-4">
      <h3 className="font-semibold">Tier ladder</h3>
      <p className="text-sm text-ink-2">
        Customers automatically promote to Silver / Gold once their lifetime points cross the threshold. Tier
        auto-discount applies to every sale that customer makes.
      </p>
      <div className="grid grid-cols-[4rem_1fr_1fr] items-center gap-x-3 gap-y-2">
        <span />
        <span className="text-right text-xs text-ink-2">Promote at (lifetime pts)</span>
        <span className="text-right text-xs text-ink-2">Auto-discount (%)</span>
        <Tier
          tier="silver"
          from={values.loyaltyTierSilverThreshold}
          usualFrom={100}
          onFrom={(loyaltyTierSilverThreshold) => set({ loyaltyTierSilverThreshold })}
          discount={silver}
          onDiscount={(loyaltyTierSilverDiscount) => set({ loyaltyTierSilverDiscount })}
        />
        <Tier
          tier="gold"
          from={values.loyaltyTierGoldThreshold}
          usualFrom={500}
          onFrom={(loyaltyTierGoldThreshold) => set({ loyaltyTierGoldThreshold })}
          discount={gold}
          onDiscount={(loyaltyTierGoldDiscount) => set({ loyaltyTierGoldDiscount })}
        />
      </div>
      {example('Silver', silver)}
      {example('Gold', gold)}
      <p className={look.hint}>
        Tiers auto-promote on every earn (lifetime is monotonic — no demotion on redeem). Tier auto-discount stacks with
        manual Disc % and Loyalty redeem at checkout.
      </p>
    </div>
  );
}

/**
 * One row of the tier grid. It returns a fragment and not an element of its own, because its three
 * parts must be direct children of the three-column grid to line up below the headings.
 */
function Tier({
  tier,
  from,
  usualFrom,
  onFrom,
  discount,
  onDiscount,
}: {
  tier: 'silver' | 'gold';
  from: number;
  /**
   * Passed on as the `empty` value of the threshold input: 100 points for silver and 500 for gold.
   * The discount input has no such value, but is given a limit of 100, as it is a percentage.
   */
  usualFrom: number;
  onFrom: (points: number) => void;
  discount: number;
  onDiscount: (percent: number) => void;
}) {
  return (
    <>
      <TierBadge tier={tier} className="justify-self-start" />
      <NumericInput
        aria-label={`${tier.toUpperCase()}: Promote at (lifetime pts)`}
        allowDecimal={false}
        empty={usualFrom}
        value={from}
        onChange={onFrom}
      />
      <NumericInput
        aria-label={`${tier.toUpperCase()}: Auto-discount (%)`}
        most={100}
        value={discount}
        onChange={onDiscount}
      />
    </>
  );
}

/**
 * Sets three extras that work independently of each other. All are whole numbers, and 0 turns an
 * extra off.
 */
function Bonuses({ form: { values, set } }: { form: SettingsForm }) {
  // The short names serve the hints, which change with the value: an expiry of 12 reads "Points
  // expire 12 months after they were earned", while 0 says that they never expire. The long names
  // are still needed for `set`, because they are the keys of the settings.
  const {
    loyaltyBirthdayBonusPoints: birthday,
    loyaltyExpiryMonths: expiry,
    loyaltyReferralBonusPoints: referral,
  } = values;
  return (
    <div className="space-y-3 border-t border-line pt-4">
      <h3 className="font-semibold">Birthday &amp; Expiry</h3>
      <div className="grid grid-cols-2 gap-4 phone:grid-cols-1">
        <Field
          label="🎂 Birthday bonus (points)"
          hint={
            birthday > 0
              ? "Credited once per year on the first sale during the customer's birthday month."
              : '0 = no birthday bonus.'
          }
        >
          <NumericInput
            allowDecimal={false}
            value={birthday}
            onChange={(loyaltyBirthdayBonusPoints) => set({ loyaltyBirthdayBonusPoints })}
          />
        </Field>
        <Field
          label="⏳ Point expiry (months)"
          hint={
            expiry > 0
              ? `Points expire ${expiry} months after they were earned. Expiry runs on the customer's next sale.`
              : '0 = points never expire.'
          }
        >
          <NumericInput
            allowDecimal={false}
            value={expiry}
            onChange={(loyaltyExpiryMonths) => set({ loyaltyExpiryMonths })}
          />
        </Field>
        <Field
          label="👥 Referral bonus (points, BOTH sides)"
          hint={
            referral > 0
              ? `Both the referrer AND the new customer get ${referral} points on the new customer's first sale.`
              : '0 = no referral bonus.'
          }
        >
          <NumericInput
            allowDecimal={false}
            value={referral}
            onChange={(loyaltyReferralBonusPoints) => set({ loyaltyReferralBonusPoints })}
          />
        </Field>
      </div>
    </div>
  );
}
