import { CalendarDays } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import {
  type ChosenPeriod,
  type Days,
  formatPickerDateLabel,
  type PeriodName,
  periodDays,
  periodLabels,
  shortDayLabel,
} from '../../domain/period.ts';
import { Button } from './button.tsx';
import { Segments } from './choices.tsx';
import { useChosenInView } from './chosenInView.ts';
import { cx, look } from './classes.ts';
import { DateSheet } from './dateSheet.tsx';
import { Dialog } from './dialog.tsx';
import { DateInput, Field, useLabelledButton } from './fields.tsx';
import { useToday } from './now.ts';
import { useIsMobileApp } from './phone.ts';

/** A period as it is offered: by its name, or with a label of the screen's own. */
type PeriodOption<Name extends string> = (Name & PeriodName) | { value: Name; label: string; title?: string };

/**
 * The period that every figure of a page hangs on. Its two dates follow while "Custom" is chosen.
 *
 *     const [chosen, setChosen] = useState<ChosenPeriod>({ period: 'today', from: '', to: '' });
 *     const { from, to } = usePeriodDays(chosen);
 *     <Period options={['today', 'week', 'month', 'custom']} chosen={chosen} onChange={setChosen} />
 */
export function Period<Name extends string = PeriodName>({
  options,
  chosen,
  onChange,
  sheet,
  joint,
  before,
  className,
}: {
  options: readonly PeriodOption<Name>[];
  chosen: ChosenPeriod<Name>;
  onChange: (chosen: ChosenPeriod<Name>) => void;
  /** On the phone "Custom" asks for both days at once, in a sheet, and then reads them. */
  sheet?: boolean;
  /** Between the two dates. */
  joint?: string;
  /** What else all figures hang on, as the branch: first in the same row. */
  before?: ReactNode;
  className?: string;
}) {
  const inSheet = useIsMobileApp() && sheet;
  const [asking, setAsking] = useState<Name>();
  const { period, from, to } = chosen;
  const isCustom = period === 'custom';
  const parts = options.map((option) => {
    const part = typeof option === 'string' ? { value: option, label: periodLabels[option] } : option;
    const isRange = inSheet && isCustom && part.value === period && from && to;
    return isRange ? { ...part, label: `${shortDayLabel(from)} – ${shortDayLabel(to)}` } : part;
  });
  const row = useChosenInView(`${period} ${from} ${to}`);

  return (
    <div className={cx(look.periodBar, className)}>
      <div ref={row} className={look.periodRow}>
        {before}
        <Segments
          period
          label="Period"
          options={parts}
          chosen={period}
          onChange={(next) => (inSheet && next === 'custom' ? setAsking(next) : onChange({ ...chosen, period: next }))}
          className="phone:w-max"
        />
      </div>
      {isCustom && !inSheet && (
        <DateRange days={chosen} joint={joint} onChange={(days) => onChange({ ...chosen, ...days })} />
      )}
      {asking && (
        <RangeDialog
          days={chosen}
          onApply={(days) => onChange({ period: asking, ...days })}
          onClose={() => setAsking(undefined)}
        />
      )}
    </div>
  );
}

function RangeDialog({ days, onApply, onClose }: { days: Days; onApply: (days: Days) => void; onClose: () => void }) {
  const [{ from, to }, setDays] = useState(days);
  return (
    <Dialog
      title="Custom date range"
      onClose={onClose}
      foot={
        <>
          <Button size="large" onClick={onClose}>
            Cancel
          </Button>
          <Button
            kind="main"
            size="large"
            obstacle={!(from && to) && 'Choose both dates'}
            onClick={() => {
              onApply({ from, to });
              onClose();
            }}
          >
            Apply
          </Button>
        </>
      }
    >
      <div className="grid grid-cols-2 gap-3">
        <Field label="From">
          <MobileDatePicker value={from} onChange={(from) => setDays({ from, to })} />
        </Field>
        <Field label="To">
          <MobileDatePicker value={to} onChange={(to) => setDays({ from, to })} />
        </Field>
      </div>
    </Dialog>
  );
}

/** The days of a chosen period, also on a page that stays open over midnight. */
export function usePeriodDays(chosen: ChosenPeriod): Days {
  useToday();
  return periodDays(chosen.period, chosen);
}

/** For a list that begins with today's rows: both days are today, also after midnight, until somebody picks others. */
export function useTodayOrPicked(): [days: Days, pick: (days: Days) => void] {
  const today = useToday();
  const [picked, setPicked] = useState<Days>();
  const pick = (days: Days) => setPicked(days.from === today && days.to === today ? undefined : days);
  return [picked ?? { from: today, to: today }, pick];
}

/**
 * Two days of a list that has dates but no period: `<DateRange named days={days} onChange={setDays} />`.
 * An empty one leaves its side open.
 */
export function DateRange({
  days,
  onChange,
  named,
  joint = '–',
  className,
}: {
  days: Days;
  onChange: (days: Days) => void;
  /** "From" and "To" stand before the dates, in place of the sign between them. */
  named?: boolean;
  joint?: string;
  className?: string;
}) {
  const { from, to } = days;
  const end = (label: string, value: string, change: (day: string) => void) => (
    <span className={look.dateRangeEnd}>
      {named && (
        <span aria-hidden="true" className="text-sm font-medium text-ink-2 phone:hidden">
          {label}
        </span>
      )}
      <MobileDatePicker label={label} named={named} value={value} onChange={change} />
    </span>
  );
  return (
    <div className={cx(look.dateRange, className)}>
      {end('From', from, (from) => onChange({ from, to }))}
      {!named && <span className="text-ink-2">{joint}</span>}
      {end('To', to, (to) => onChange({ from, to }))}
    </div>
  );
}

/**
 * One day, "2026-12-23" or "": typed on wide screens, on the phone picked from a calendar.
 *
 *     <Field label="Birthday"><MobileDatePicker value={birthday} onChange={setBirthday} /></Field>
 */
export function MobileDatePicker({
  value,
  onChange,
  min,
  max,
  label,
  named,
  className,
}: {
  value: string;
  onChange: (day: string) => void;
  /** The first and the last day that can be chosen. */
  min?: string;
  max?: string;
  /** Where no `Field` around it says what the date is. */
  label?: string;
  /** The phone's button shows the label in place of its sign. */
  named?: boolean;
  className?: string;
}) {
  const isPhone = useIsMobileApp();
  const dayId = useId();
  const labelled = useLabelledButton(dayId);
  const [open, setOpen] = useState(false);
  const ink = !value && 'text-ink-3!';
  if (!isPhone) {
    return (
      <DateInput
        aria-label={label}
        value={value}
        min={min}
        // Else a year may have six digits.
        max={max ?? '9999-12-31'}
        onChange={onChange}
        className={cx(look.dateField, !labelled.id && 'w-36!', ink, className)}
      />
    );
  }
  const day = value ? formatPickerDateLabel(value) : 'Pick date';
  return (
    <>
      <button
        {...labelled}
        type="button"
        aria-haspopup="dialog"
        aria-label={label && `${label}: ${day}`}
        className={cx(look.field, look.dateButton, ink, className)}
        onClick={() => setOpen(true)}
      >
        {named ? (
          <span className="text-xs text-ink-3">{label}</span>
        ) : (
          <CalendarDays className="size-4.5 shrink-0 text-ink-3" aria-hidden="true" />
        )}
        <span id={dayId}>{day}</span>
      </button>
      {open && <DateSheet {...{ value, min, max }} onPick={onChange} onClose={() => setOpen(false)} />}
    </>
  );
}
