/*
 * Cards for the rules that concern staff: the schedule lock, the approvals and the 13th month pay.
 * Their switches are drawn by `Rule`, which reports a tap to the card, and the card writes it to
 * the shared settings draft. The new value then comes back through `values` and changes what is
 * shown. Nothing is enforced here; these cards only edit the settings.
 */
import { Checkbox, Field, FormCard, NumericInput } from '../../ui/index.ts';
import type { SettingsForm } from './settingsForm.ts';

/**
 * The ON or OFF line describes the draft, so it changes with the tap, before the settings are
 * saved.
 */
export function ScheduleLock({ form: { values, set } }: { form: SettingsForm }) {
  return (
    <FormCard
      name="Schedule Lock"
      help="When enabled, staff can only use the POS within their scheduled hours ± 1-hour grace. Admin is always exempt. Staff with any approved attendance request for the day (OT, shift swap, schedule change, offset) are also exempt. Staff without a schedule are blocked."
    >
      <Rule on={values.scheduleLockEnabled} onChange={(scheduleLockEnabled) => set({ scheduleLockEnabled })}>
        {values.scheduleLockEnabled
          ? 'Schedule lock is ON — staff outside schedule are blocked'
          : 'Schedule lock is OFF — staff can use POS any time'}
      </Rule>
    </FormCard>
  );
}

/**
 * The three switches are independent: each one sets only its own key, so refunds can need approval
 * while voids don't.
 */
export function Approvals({ form: { values, set } }: { form: SettingsForm }) {
  return (
    <FormCard
      name="Approvals"
      help="Require a manager or admin to sign in with their own credentials before a cashier can complete these actions. Approving your own action doesn't count — it must be a different person (or any admin)."
    >
      <Rule
        on={values.requireApprovalForRefund}
        onChange={(requireApprovalForRefund) => set({ requireApprovalForRefund })}
      >
        Refund requires approval
      </Rule>
      <Rule on={values.requireApprovalForVoid} onChange={(requireApprovalForVoid) => set({ requireApprovalForVoid })}>
        Void requires approval
      </Rule>
      <Rule
        on={values.requireApprovalForWholesale}
        onChange={(requireApprovalForWholesale) => set({ requireApprovalForWholesale })}
      >
        Wholesale pricing requires approval
      </Rule>
    </FormCard>
  );
}

export function ThirteenthMonthPay({ form: { values, set } }: { form: SettingsForm }) {
  // Decides both the wording of the switch and whether the date fields exist. Switching off sets
  // only the flag, so the month and day stay in the draft and are back when it is switched on
  // again.
  const isOn = values.thirteenthMonthPayEnabled;
  // A month of 0 is replaced by 12 and a day of 0 by 24, which gives December 24, the date named
  // in the help text. Other numbers are kept: 6 stays 6. The defaults stand twice per field, in
  // `empty` and after `||`, and must be changed together.
  return (
    <FormCard
      name="13th Month Pay"
      help="Philippine statutory requirement (PD 851): each eligible employee's total basic salary earned in a year, divided by 12, paid on or before December 24. When enabled, a new panel appears under Attendance → Payroll to preview and finalize each year's payout."
    >
      <Rule on={isOn} onChange={(thirteenthMonthPayEnabled) => set({ thirteenthMonthPayEnabled })}>
        {isOn ? '13th Month Pay is ON' : '13th Month Pay is OFF'}
      </Rule>
      {isOn && (
        <div className="mt-2 grid grid-cols-3 gap-3 phone:grid-cols-2">
          <Field label="Payout month">
            <NumericInput
              allowDecimal={false}
              empty={12}
              value={values.thirteenthMonthPayoutMonth}
              onChange={(month) => set({ thirteenthMonthPayoutMonth: month || 12 })}
            />
          </Field>
          <Field label="Payout day">
            <NumericInput
              allowDecimal={false}
              empty={24}
              value={values.thirteenthMonthPayoutDay}
              onChange={(day) => set({ thirteenthMonthPayoutDay: day || 24 })}
            />
          </Field>
        </div>
      )}
    </FormCard>
  );
}

/** A rule that can be switched on or off by a tap anywhere on its line. */
function Rule({ on, onChange, children }: { on: boolean; onChange: (on: boolean) => void; children: string }) {
  // Holds no state: the box shows `on`, so a caller that ignores `onChange` would leave it
  // unchanged. The row is taller on phones to give a larger target for the finger.
  return (
    <Checkbox checked={on} onChange={onChange} className="min-h-10 gap-3! font-medium phone:min-h-12">
      {children}
    </Checkbox>
  );
}
