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
import { DateInput } from './dateInput.tsx';
import { DateSheet } from './dateSheet.tsx';
import { Dialog } from './dialog.tsx';
import { Field, useLabelledButton } from './fields.tsx';
import { useToday } from './now.ts';
import { useIsMobileApp } from './phone.ts';

/** An offered period: its name, or a value with the screen's own label. */
type PeriodOption<Name extends string> = (Name & PeriodName) | { value: Name; label: string; title?: string };

/**
 * Chooses the period of the figures on a page. While "Custom" is chosen, it also shows two date fields.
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
  /** On the phone "Custom" asks for both days in a dialog, and its button then shows them. */
  sheet?: boolean;
  /** The sign between the two dates. */
  joint?: string;
  /** Another filter, such as the branch. It comes first in the same row. */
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
 * Two date fields for a list without a `Period`: `<DateRange named days={days} onChange={setDays} />`.
 * An empty date means no limit on that side.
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
  /** The first and the last day to pick. A typed date may be outside of them. */
  min?: string;
  max?: string;
  /** Names the date if there is no `Field` around it. */
  label?: string;
  /** The phone's button shows the label in place of the calendar icon. */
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
        // Without a last day, a year could have six digits.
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
