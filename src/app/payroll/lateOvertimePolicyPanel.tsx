/*
 * Edits the store's rules for what lateness and early clock-out cost and what overtime pays by
 * default. The loaded settings pass through policyOf, which fills in defaults, and PolicyForm
 * keeps the result as a draft until useSave hands it to saveSettings. The desk and phone layouts
 * are two views of that one draft, so hints and previews follow the typed values before anything
 * is saved. The preview lists get their minutes from deductedMinutes.
 */
import type { ReactNode } from 'react';
import { currencySymbol } from '../../domain/money.ts';
import { withoutRoundingNoise } from '../../domain/numbers.ts';
import { deductedMinutes } from '../../domain/payroll/deductedMinutes.ts';
import type { PosSettings } from '../../domain/store/settings.ts';
import { saveSettings, useSettings } from '../store/api.ts';
import {
  Button,
  Card,
  cx,
  type Draft,
  ErrorLine,
  Field,
  LeaveWarning,
  Loaded,
  look,
  NumericInput,
  useDraft,
  useIsMobileApp,
  useSave,
} from '../ui/index.ts';

/**
 * The part of the settings that this form edits. The keys are those of PosSettings, so the draft
 * needs no renaming on its way to saveSettings, and Multiplier can take a key as the name of its
 * field.
 */
type Policy = Pick<
  PosSettings,
  'lateMultiplier' | 'undertimeMultiplier' | 'attendanceGraceMinutes' | 'defaultOtMultiplier'
>;

/** The deductions for lateness and the premium for overtime. */
export function LateOvertimePolicyPanel() {
  // The hook inside the JSX below, useSettings, must run on every render. A return placed before
  // it would change the order of the hooks.
  const isMobile = useIsMobileApp();
  return (
    <Card title={isMobile ? 'Late & Overtime Policy' : 'Late, Undertime & Overtime Policy'}>
      <Loaded query={useSettings()} failed="Couldn't load the policy">
        {(settings) => <PolicyForm saved={policyOf(settings)} />}
      </Loaded>
    </Card>
  );
}

/** The policy in the settings. A deduction may be 0, but an overtime rate of 0 means the default. */
function policyOf(settings: PosSettings): Policy {
  // The two operators differ on purpose in how they treat 0. With ??, a stored lateMultiplier of 0
  // stays 0 and keeps the deduction off, while a missing one becomes 3. With ||, a stored overtime
  // rate of 0 becomes 1.3, just like a missing one.
  return {
    lateMultiplier: settings.lateMultiplier ?? 3,
    undertimeMultiplier: settings.undertimeMultiplier ?? 3,
    attendanceGraceMinutes: settings.attendanceGraceMinutes ?? 0,
    defaultOtMultiplier: settings.defaultOtMultiplier || 1.3,
  };
}

/**
 * Holds the draft above both layouts, so a switch between them keeps what was typed. The panel
 * builds a new `saved` object on each render, so an effect that depended on its identity would run
 * every time.
 */
function PolicyForm({ saved }: { saved: Policy }) {
  const form = useDraft(saved);
  // The button props may bring their own children, which then take the place of "Save Policy".
  // They are read again after the spread, because the children written in the JSX override those
  // from the spread.
  const { error, button } = useSave({ form, save: saveSettings });
  const isMobile = useIsMobileApp();
  return (
    <div className="space-y-4 border-t border-line p-4 phone:p-3">
      {isMobile ? <OnPhone form={form} /> : <OnDesk form={form} />}
      {(form.values.lateMultiplier > 0 || form.values.undertimeMultiplier > 0) && (
        <p className="max-w-4xl text-sm text-ink-2">
          A late or undertime multiplier of 1 deducts just the missed time, except on half days. Philippine labor rules
          restrict higher ones. Hourly staff already get no pay for minutes they miss. This deduction is taken on top of
          that. To pay them only for hours worked, save their schedules without times.
        </p>
      )}
      <p className="max-w-4xl text-sm text-ink-2">
        For work on a day off, approve all its hours as overtime. Otherwise it brings no premium, and monthly-paid staff
        get nothing for it.
      </p>
      {error && <ErrorLine>{error}</ErrorLine>}
      <Button kind="main" className="phone:w-full" {...button}>
        {button.children ?? 'Save Policy'}
      </Button>
      <LeaveWarning when={form.changed.length > 0} />
    </div>
  );
}

interface PartProps {
  form: Draft<Policy>;
}

/**
 * Shown in place of the worked example when a multiplier is 0, in both layouts. The example would
 * only say that 0 minutes are deducted.
 */
const DEDUCTION_OFF = { late: 'Late deduction is OFF.', early: 'Undertime deduction is OFF.' };
const NO_GRACE = 'No grace — deductions start on minute 1.';

/**
 * The wide layout. Its hints put 10 minutes through deductedMinutes with the drafted multiplier
 * and grace. By the formula in the text, a multiplier of 3 and a grace of 4 give (10 − 4) × 3 = 18
 * minutes.
 */
function OnDesk({ form }: PartProps) {
  const { lateMultiplier: late, undertimeMultiplier: early, attendanceGraceMinutes: grace } = form.values;
  // The overtime preview multiplies a base of 100 by this rate and fixes two decimals. A rate of
  // 1.1 therefore shows as 110.00, where the bare product would be 110.00000000000001.
  const overtime = form.values.defaultOtMultiplier;
  const symbol = currencySymbol();
  return (
    <>
      <p className="max-w-4xl text-sm text-ink-2">
        Deduction formula: <code>max(0, minutes late or early − grace) × multiplier</code> — applied per attendance day
        on the staff's <b className="font-semibold">Payroll</b> total. Late (clock-in) and undertime (early clock-out)
        now have independent multipliers. Set either to 0 to disable that one. Half-day detection (any scheduled segment
        not attended at all on a multi-segment day, or under half a single-segment day's scheduled minutes) applies
        independently and isn't affected by grace.
      </p>
      <div className="grid grid-cols-3 gap-4 max-two:grid-cols-1">
        <Field
          label="Late Multiplier (0–20, decimals OK)"
          hint={
            late === 0
              ? DEDUCTION_OFF.late
              : `Currently: ${late}× lateness. Example: 10 min late = ${deductedMinutes(10, late, grace)} min deducted.`
          }
        >
          <Multiplier form={form} name="lateMultiplier" most={20} />
        </Field>
        <Field
          label="Undertime Multiplier (0–20, decimals OK)"
          hint={
            early === 0
              ? DEDUCTION_OFF.early
              : `Currently: ${early}× early clock-out. Example: 10 min early = ${deductedMinutes(10, early, grace)} min deducted.`
          }
        >
          <Multiplier form={form} name="undertimeMultiplier" most={20} />
        </Field>
        <Field
          label="Grace Period (minutes, 0–120)"
          hint={grace === 0 ? NO_GRACE : `First ${grace} min of lateness or early clock-out is forgiven, no deduction.`}
        >
          <Multiplier form={form} name="attendanceGraceMinutes" most={120} />
        </Field>
      </div>
      <div className="grid grid-cols-2 gap-4 max-two:grid-cols-1">
        <Preview title="Preview (late, with grace)">
          {EXAMPLES.map((minutes) => (
            <li key={minutes}>
              {lengthOf(minutes)} late → {deductedMinutes(minutes, late, grace)} min deducted
            </li>
          ))}
        </Preview>
        <Preview title="Preview (undertime, with grace)">
          {EXAMPLES.map((minutes) => (
            <li key={minutes}>
              {lengthOf(minutes)} early → {deductedMinutes(minutes, early, grace)} min deducted
            </li>
          ))}
        </Preview>
        <Field
          label="Default Overtime Multiplier"
          hint="Approved OT pay = hours × hourly × this. 1.0 = regular pay, 1.3 = +30% premium (PH ordinary OT), 1.5 = +50%, etc. Per-request override on an individual OT request wins when set."
        >
          <Multiplier form={form} name="defaultOtMultiplier" most={5} />
        </Field>
        <Preview title={`Preview (per OT hour, at ${symbol}100/h base)`}>
          <li>1.0× → {symbol}100 / OT hour (no premium)</li>
          <li>1.3× → {symbol}130 / OT hour</li>
          <li>1.5× → {symbol}150 / OT hour</li>
          <li className="font-semibold text-ink">
            Currently: {symbol}
            {(100 * overtime).toFixed(2)} / OT hour
          </li>
        </Preview>
      </div>
    </>
  );
}

/**
 * The narrow layout of the same draft, with the same limits on its inputs as the wide one. Fixed
 * tiles for common overtime rates replace the text preview.
 */
function OnPhone({ form }: PartProps) {
  const { lateMultiplier: late, undertimeMultiplier: early, attendanceGraceMinutes: grace } = form.values;
  const overtime = form.values.defaultOtMultiplier;
  const symbol = currencySymbol();
  // A plain function that returns elements. As a component defined in here it would be a new type
  // on each render, and React would remount its list each time. It reads `grace` from the outer
  // scope, so both previews share it. With a multiplier of 2 and a grace of 5, the formula gives
  // 0, 20, 50 and 110 minutes for the four examples.
  const preview = (title: string, how: string, multiplier: number) => (
    <Preview title={title}>
      {EXAMPLES.map((minutes) => (
        <li key={minutes} className="flex justify-between gap-3">
          <span>
            {lengthOf(minutes)} {how}
          </span>
          <span>{deductedMinutes(minutes, multiplier, grace)} min deducted</span>
        </li>
      ))}
    </Preview>
  );
  // A tile at the end is marked as current when its rate lies less than 0.05 from the drafted one:
  // 1.32 marks the tile for 1.3, and 1.4 marks none. Taking off 1e-9 keeps a rate exactly 0.05
  // away, such as 1.35, unmarked however the subtraction rounds. The styles hang on aria-current,
  // so the look and what a screen reader says cannot differ.
  return (
    <>
      <p className="text-sm text-ink-2">Controls deductions and OT pay rates for all staff.</p>
      <h3 className="font-semibold">Late &amp; undertime deduction</h3>
      <Field
        label="Late multiplier"
        hint={late === 0 ? DEDUCTION_OFF.late : `10 min late = ${withoutRoundingNoise(10 * late)} min deducted`}
      >
        <Multiplier form={form} name="lateMultiplier" most={20} />
      </Field>
      <Field
        label="Undertime multiplier"
        hint={
          early === 0
            ? DEDUCTION_OFF.early
            : `10 min early clock-out = ${withoutRoundingNoise(10 * early)} min deducted`
        }
      >
        <Multiplier form={form} name="undertimeMultiplier" most={20} />
      </Field>
      <Field
        label="Grace period (minutes)"
        hint={
          grace === 0 ? NO_GRACE : `First ${grace} min of lateness or early clock-out is forgiven, applies to both.`
        }
      >
        <Multiplier form={form} name="attendanceGraceMinutes" most={120} />
      </Field>
      {preview('Late preview', 'late', late)}
      {preview('Undertime preview', 'early', early)}
      <h3 className="font-semibold">Overtime pay</h3>
      <Field
        label="Default multiplier"
        hint={`At ${symbol}100/h base = ${symbol}${(100 * overtime).toFixed(0)} per OT hour`}
      >
        <Multiplier form={form} name="defaultOtMultiplier" most={5} />
      </Field>
      <ul className="grid grid-cols-3 gap-2 text-center">
        {REFERENCES.map(([multiplier, meaning]) => (
          <li
            key={multiplier}
            aria-current={Math.abs(multiplier - overtime) < 0.05 - 1e-9}
            className="rounded-md border border-line p-2 aria-[current=true]:border-accent aria-[current=true]:bg-accent-soft"
          >
            <span className="money block text-xs text-ink-2">{multiplier.toFixed(1)}×</span>
            <b className="money block font-semibold">
              {symbol}
              {100 * multiplier}
            </b>
            <span className="block text-xs text-ink-3">{meaning}</span>
          </li>
        ))}
      </ul>
    </>
  );
}

/**
 * Minutes that the previews run through. They also serve as React keys, so each may occur once.
 * The constants down here are read only while a layout renders, when the module has already run to
 * its end.
 */
const EXAMPLES = [5, 15, 30, 60];
/**
 * Only 60 is written as an hour. An added 90 would read "90 min".
 */
const lengthOf = (minutes: number) => (minutes === 60 ? '1 hr' : `${minutes} min`);

/**
 * The rate is also the React key of its tile, so it must be unique. The label keeps one decimal,
 * so 1.25 would be labelled 1.3×. The amount is printed unrounded, so 1.1 would show its rounding
 * noise.
 */
const REFERENCES: readonly [number, string][] = [
  [1, 'no premium'],
  [1.3, 'PH ordinary'],
  [1.5, '+50% rest day'],
];

/**
 * Binds one numeric input to one key of the draft. It serves the grace minutes too, which are the
 * one value here without decimals. Only the changed key is passed to form.set, and `most` is the
 * highest value for the input.
 */
function Multiplier({ form, name, most }: PartProps & { name: keyof Policy; most: number }) {
  return (
    <NumericInput
      allowDecimal={name !== 'attendanceGraceMinutes'}
      most={most}
      value={form.values[name]}
      onChange={(value) => form.set({ [name]: value })}
    />
  );
}

/**
 * The children go straight into the list, so they have to be li elements.
 */
function Preview({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div className="rounded-md bg-surface-2 px-4 py-3">
      <h3 className={cx(look.label, 'mb-1')}>{title}</h3>
      <ul className="money space-y-0.5 text-sm text-ink-2">{children}</ul>
    </div>
  );
}
