/*
 * Two cards for the fees charged on remittances and on prepaid load. They only edit the amounts in
 * the shared settings draft; no fee is calculated here. The formulas appear as help text, so a
 * change in how fees are worked out needs a change of wording here too.
 */
import { Field, FormCard, NumericInput } from '../../ui/index.ts';
import type { SettingsForm } from './settingsForm.ts';

/**
 * By the formula in the help text, ₱2,300 costs 2 × PerK + Low, ₱2,600 costs 2 × PerK + Mid, and
 * ₱2,000 costs just 2 × PerK.
 */
export function RemittanceFee({ form: { values, set } }: { form: SettingsForm }) {
  return (
    <FormCard
      name="Remittance Service Fee"
      help="Fee formula: floor(amount ÷ 1000) × PerK + tier — where tier is Low if remainder ≤ 500, else Mid, or ₱0 if no remainder."
    >
      <div className={threeFields}>
        <Field label="Fee (≤ ₱500 rem)">
          <NumericInput money value={values.remitFeeLow} onChange={(remitFeeLow) => set({ remitFeeLow })} />
        </Field>
        <Field label="Fee (> ₱500 rem)">
          <NumericInput money value={values.remitFeeMid} onChange={(remitFeeMid) => set({ remitFeeMid })} />
        </Field>
        <Field label="Fee per ₱1,000">
          <NumericInput money value={values.remitFeePerK} onChange={(remitFeePerK) => set({ remitFeePerK })} />
        </Field>
      </div>
    </FormCard>
  );
}

export function PrepaidLoadCharges({ form: { values, set } }: { form: SettingsForm }) {
  const { prepaidLoadBreakpoint: breakpoint, prepaidLoadFeeLow: low, prepaidLoadFeeHigh: high } = values;
  // The help text is built from the draft, so it follows the typing before anything is saved. With
  // 100, 5 and 10 it reads ≤ ₱100 charge ₱5, above ₱100 charge ₱10; a load of exactly ₱100 belongs
  // to the lower tier.
  return (
    <FormCard
      name="Prepaid Load Service Charges"
      help={`Two-tier markup applied when selling mobile load (Globe, Smart, etc.). Loads ≤ ₱${breakpoint} charge ₱${low} on top; loads above ₱${breakpoint} charge ₱${high}.`}
    >
      <div className={threeFields}>
        <Field label="Breakpoint">
          <NumericInput money value={breakpoint} onChange={(prepaidLoadBreakpoint) => set({ prepaidLoadBreakpoint })} />
        </Field>
        <Field label="Fee at or below">
          <NumericInput money value={low} onChange={(prepaidLoadFeeLow) => set({ prepaidLoadFeeLow })} />
        </Field>
        <Field label="Fee above">
          <NumericInput money value={high} onChange={(prepaidLoadFeeHigh) => set({ prepaidLoadFeeHigh })} />
        </Field>
      </div>
    </FormCard>
  );
}

const threeFields = 'grid grid-cols-3 items-end gap-3 phone:gap-2';
